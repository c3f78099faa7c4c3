/*
 * Draws a button for each question with a sign for each listed player, and the speed points below.
 * Everything is derived from `couples` and `game` through `players`, where index 0 is the host and
 * index 1 the competitor; `sign`, `spoken` and `missed` rely on that order. `missed` finds the
 * reason why an answer is lacking or doesn't count, and `look` turns answer and reason into icon,
 * colour class and words. The preview opened by `review` is built from the same pieces, so both
 * tell the same story.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import {
  answersOf,
  type ChallengeAnswer,
  type ChallengeQuestions,
  isOver,
  OutcomeCode,
  outcomeOf,
  winnerOf,
} from '../../../shared/learning/challenges'
import { readQuiz, readResponse, withNames } from '../../../shared/questions/quizzes'
import type { ChallengeCoupleInfo } from '../../../shared/records'
import { GameType } from '../../../shared/records/codes'
import { decimal, isolated, labelled, text } from '../../../shared/texts'
import { userId } from '../../core/session'
import { QuestionPreview } from '../../games/browsing/preview'
import { pointsFor } from '../../games/playing/points'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/signs/icons'
import { fill } from '../../widgets/tell'

/** The answers of the players to each question of a challenge. A tap on one shows the question. */
@customElement('app-challenge-answers')
export class ChallengeAnswersView extends LitElement {
  /** One couple (host and competitor) for each opponent. */
  @property({ attribute: false }) couples!: readonly ChallengeCoupleInfo[]
  @property({ attribute: false }) game!: ChallengeQuestions

  /** The players with their answers to each question. */
  private get players() {
    const [first] = this.couples
    if (!first) return []
    const { competitorId = '', competitorName = '', hostId = '', hostName = '' } = first
    const host = {
      name: isolated(hostName),
      answers: this.game.answers ?? answersOf(first, hostId),
    }
    // With several opponents, or before the challenge is over, only the host is listed. The
    // legend, the second signs and the names beside the points depend on `players[1]`, so they
    // disappear as well.
    if (this.couples.length > 1 || !isOver(first)) return [host]
    return [host, { name: isolated(competitorName), answers: answersOf(first, competitorId) }]
  }

  protected override render() {
    const { game, players } = this
    // Time counts in whole seconds, rounded down: 3900 ms is passed on as 3. Wrong answers add 0.
    // `missed` plays no part here, so a right answer earns its speed points even if the opponent
    // was quicker.
    const points = players.map(({ answers }) =>
      [...answers.values()].reduce(
        (sum, { right, time }) =>
          sum + (right ? pointsFor(GameType.choice, true, Math.floor(time / 1000)) : 0),
        0,
      ),
    )
    return html`<h2>${text('answersOf')}</h2>
      ${players[1] ? html`<p class="legend"><span>▲ ${players[0]?.name}</span><span>▼ ${players[1].name}</span></p>` : nothing}
      <ol>
        ${game.quizzes.map(
          ({ id }, index) => html`<li>
            <button aria-label=${this.spoken(id, index)} @click=${() => this.review(index)}>
              ${this.sign(id, 0)}
              <span class="number">${index + 1}</span>
              ${players[1] ? this.sign(id, 1) : nothing}
            </button>
          </li>`,
        )}
      </ol>
      <dl>
        <dt>${text('speedPoints')}</dt>
        ${players.map(({ name }, index) => html`<dd>${players[1] ? html`<span>${name}</span>` : nothing}<b>${points[index]}</b></dd>`)}
      </dl>`
  }

  /**
   * Answers are keyed by the id as a string; a lookup with the number itself would find nothing.
   */
  private sign(id: number, player: number) {
    return sign(this.players[player]?.answers.get(String(id)), this.missed(id, player))
  }

  /** How each player answered a question. The signs only differ by their place. */
  private spoken(id: number, index: number) {
    // A name is only spoken when there are two players to tell apart.
    const results = this.players.map(({ answers, name }, player) => {
      const { said } = look(answers.get(String(id)), this.missed(id, player))
      return this.players[1] ? labelled(name, said) : said
    })
    return labelled(`${text('question')} ${index + 1}`, results.join(', '))
  }

  /** Why a player hasn't answered a question, or why a right answer doesn't count. */
  private missed(id: number, player: number) {
    const { players } = this
    // Both answers are needed, since whether a right one counts depends on the other.
    const given = players.map(({ answers }) => answers.get(String(id)))
    const own = given[player]
    if (own) {
      // A right answer counts only if `winnerOf` names this player's own side. A wrong one is
      // never called beaten, so it gets no reason.
      const isBeaten =
        own.right && winnerOf(given[0], given[1]) !== (player ? 'competitor' : 'host')
      // `1 - player` is the other player: 0 gives 1, and 1 gives 0.
      return isBeaten ? text('quickerOpponent', players[1 - player]!.name) : undefined
    }
    // Who creates a challenge plays it alone.
    const host = player === 1 ? players[0] : undefined
    // From here on the player has no answer, and the order of the checks decides the reason. A
    // host, or anyone in a challenge that ran out of time, gets `timeUp`. Missing scores mean
    // `surrender`.
    const { code, scores } = outcomeOf(this.couples[0]!)
    if (!host || code === OutcomeCode.outOfTime) return text('timeUp')
    if (!scores) return text('surrender')
    // For example, a competitor without an answer in a challenge with scores reads that the host
    // was quicker if the host was right, and otherwise that the time was up.
    return given[0]?.right ? text('quickerOpponent', host.name) : text('timeUp')
  }

  private review(index: number) {
    const { game, players } = this
    const states = game.quizzes.flatMap(quiz => {
      const question = readQuiz(quiz)
      if (!question) return []
      const given = players.map(({ answers, name }, player) => ({
        name,
        answer: answers.get(String(quiz.id)),
        missed: this.missed(quiz.id, player),
      }))
      // Pairs the index of a choice with a label of name and time. Players without an answer add
      // no pair, and two who took the same choice add one each.
      const chosen = given.flatMap(({ answer, name }) =>
        answer ? [[answer.index, `${name} ${seconds(answer.time)}`] as const] : [],
      )
      // -1 takes the last entry: the competitor if two players are listed, otherwise the only one.
      // Anybody but the competitor gets the host's answer.
      const { answer: own, missed } = given.at(this.couples[0]?.competitorId === userId() ? -1 : 0)!
      // Without an answer, `right` is false and `response` stays undefined.
      const first = { right: own?.right === true, response: own && readResponse(question, own) }
      // The choices themselves carry the names of who took them.
      const others = question.kind === 'choice' ? given.filter(({ answer }) => !answer) : given
      const about = others.map(answerOf)
      return {
        question: withNames(question, chosen),
        points: 0,
        first,
        about,
        missed: missed && look(own, missed).said,
      }
    })
    // `about` and `missed` are taken from `states` in the same order, so that one index fits all
    // three. Nothing here waits for the preview to close.
    void fill(new QuestionPreview(), {
      states,
      index,
      about: states.map(({ about }) => about),
      missed: states.map(({ missed }) => missed),
    }).show()
  }

  static override styles = [
    controls,
    css`
      :host {
        display: block;
      }
      h2 {
        margin-block: var(--space-5) var(--space-2);
        font-size: var(--text-m);
      }
      .legend {
        display: flex;
        overflow-wrap: anywhere;
        gap: var(--space-4);
        margin-block: 0 var(--space-2);
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      ol {
        display: grid;
        grid-template-columns: repeat(5, minmax(0, 1fr));
        gap: var(--space-2);
        margin-block: 0;
        padding: 0;
        list-style: none;
      }
      li button {
        display: grid;
        justify-items: center;
        gap: 2px;
        width: 100%;
        min-height: var(--touch);
        padding: var(--space-2) 0;
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
        text-align: center;
      }
      .number {
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      .sign {
        line-height: 0;
      }
      .right {
        color: var(--color-right-text);
      }
      .wrong {
        color: var(--color-wrong-text);
      }
      .none {
        color: var(--color-control);
      }
      @container (min-width: 62rem) {
        :host {
          display: flex;
          flex-direction: column;
        }
        h2 {
          margin-top: 0;
          font-size: var(--text-l);
        }
        ol {
          flex: 1 1 auto;
          grid-auto-rows: minmax(var(--touch), 12rem);
          gap: var(--space-3);
        }
        li button {
          align-content: center;
          height: 100%;
        }
      }
      /* Each player's points stand below the name. */
      dl {
        display: grid;
        grid-template-columns: 1fr;
        grid-auto-columns: minmax(auto, 7.5rem);
        grid-auto-flow: column;
        align-items: end;
        gap: var(--space-4);
        margin-block: var(--space-4) 0;
        font-variant-numeric: tabular-nums;
        line-height: var(--line-tight);
        overflow-wrap: anywhere;
      }
      dt,
      dd span {
        color: var(--color-text-soft);
      }
      /* The names make room for its words. */
      dt {
        overflow-wrap: normal;
      }
      /* With large text on a phone, it has a line of its own. */
      @container (max-width: 14rem) {
        dl {
          display: flex;
          flex-wrap: wrap;
          justify-content: end;
        }
        dt {
          flex: 1 0 100%;
        }
      }
      dd {
        display: grid;
        margin: 0;
        text-align: end;
      }
      dd span {
        font-size: var(--text-s);
      }
    `,
  ]
}

/**
 * Takes milliseconds: 4250 is formatted from 4.25.
 */
const seconds = (ms: number) => `${decimal(ms / 1000, 2)} s`

/**
 * Both `answer` and `missed` are present when a right answer was beaten.
 */
interface Given {
  readonly name: string
  readonly answer?: ChallengeAnswer
  /** Why there is no answer, or why a right one doesn't count. */
  readonly missed?: string
}

/** What a player wrote or said, how quickly, and whether that was right. */
const answerOf = ({ name, answer, missed }: Given) => {
  // The player's own words come first; the reason takes their place only if there is no answer.
  // With neither, the name stands alone, without the label form.
  const words = answer ? answer.text : missed
  return html`<p class="player">
    ${sign(answer, missed)}
    <span><b>${words ? text('label', name) : name}</b> ${words}</span>
    ${answer ? html`<small>${seconds(answer.time)}</small>` : nothing}
  </p>`
}

/** Only what counts in the score is green. */
function look(answer: ChallengeAnswer | undefined, missed = '') {
  // The order matters. Without an answer, the reason is all there is to say.
  if (!answer) return { icon: 'clock', name: 'none', said: missed } as const
  // A wrong answer looks the same whatever `missed` holds.
  if (!answer.right) return { icon: 'wrong', name: 'wrong', said: text('incorrect') } as const
  // A beaten right answer keeps the icon for right but takes the neutral colour, and its reason
  // follows in brackets.
  return missed
    ? ({ icon: 'right', name: 'none', said: `${text('correct')} (${missed})` } as const)
    : ({ icon: 'right', name: 'right', said: text('correct') } as const)
}

/**
 * Icon and colour say nothing to a screen reader, so the words go into the label.
 */
function sign(answer: ChallengeAnswer | undefined, missed?: string) {
  const { icon, name, said } = look(answer, missed)
  return html`<span class=${`sign ${name}`} role="img" aria-label=${said}><app-icon name=${icon}></app-icon></span>`
}

declare global {
  interface HTMLElementTagNameMap {
    'app-challenge-answers': ChallengeAnswersView
  }
}
