/*
 * Shows a challenge in every state, from waiting for a player to the final score, and offers what
 * fits that state. While the panel is open, it follows the challenge: it sends results that were
 * kept on the device, asks the service for the current state and swaps in new couples, which
 * render again. The functions at the end open it, after loading the questions if the learner has
 * already played. A single couple has full functions; with several opponents there are no buttons,
 * only a common board.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { type ChallengeRun, isPlayed } from '../../../shared/learning/challenge-run'
import {
  type ChallengeQuestions,
  isOver,
  OutcomeCode,
  opponentOf,
  outcomeOf,
  readGame,
} from '../../../shared/learning/challenges'
import { ChallengeCoupleInfo, type ChallengeGame, Profile } from '../../../shared/records'
import { decimal, isolated, labelled, text } from '../../../shared/texts'
import { type AppEvents, on } from '../../core/events'
import { panels } from '../../core/panels'
import { userId } from '../../core/session'
import { attempt, ui, withLoading } from '../../core/ui'
import {
  isHeldBack,
  keptRuns,
  loadCouple,
  loadGame,
  rejectChallenge,
  renew,
  sendPlayed,
} from '../../data/challenges/challenges'
import { ownProfile, personOf } from '../../data/people/people'
import { network } from '../../device/network'
import { sharing } from '../../device/share'
import { publicUrl } from '../../device/store'
import { levelOf } from '../../widgets/people/standing'
import '../../widgets/controls/button'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/signs/icons'
import { noteChange } from '../../widgets/controls/double-tap'
import { dialogStack } from '../../widgets/dialogs/dialog-stack'
import { stillHere } from '../../widgets/dialogs/still-here'
import { fill } from '../../widgets/tell'
import { accept, challenge, summaryOf } from './begin'
import './answers'
import { board, type Player } from './versus'

/** Shows the result or the current state of a challenge, with buttons for what to do next. */
@customElement('app-challenge-result')
export class ChallengeResult extends Dialog {
  /** One couple (host and competitor) for each opponent. */
  @property({ attribute: false }) couples: readonly ChallengeCoupleInfo[] = []
  /** The questions; undefined if the learner hasn't played yet. */
  @property({ attribute: false }) game?: ChallengeQuestions
  /**
   * Stays undefined for several opponents and when the profile can't be loaded. The level and the
   * chat button are then left out.
   */
  @state() private opponent?: Profile
  /** The number of questions and the time for each, if the learner hasn't played yet. */
  @state() private summary = ''
  /** Why the result still has to be sent to the service. */
  @state() private waits?: 'resultWaits' | 'challengeWaits'
  /**
   * Makes the play button look busy from the tap until the game begins.
   */
  @state() private isStarting = false

  protected override look = 'page' as const

  /**
   * Runs before rendering, so the new heading is part of the same update. One open couple is
   * enough for the heading of a running challenge.
   */
  protected override willUpdate() {
    this.heading = text(this.couples.every(isOver) ? 'challengeResult' : 'challenge')
  }

  /**
   * Opens the dialog first and loads afterwards, so the learner sees at once what is already
   * known. The listeners hang on the dialog's signal and end with it. The returned promise is that
   * of the base class.
   */
  override show() {
    const closed = super.show()
    const follow = () => {
      void this.loadOpponent()
      // The order matters: `renew` does nothing while `waits` is set, and `followSending` brings
      // that up to date.
      void this.followSending()
        .then(() => this.renew())
        .catch(console.warn)
      this.loadQuestions().catch(console.warn)
    }
    follow()
    on('OnlineAgainEvent', follow, this.signal)
    // The other player may be playing right now.
    on('NoticeEvent', follow, this.signal)
    const take = (sent: AppEvents['ChallengesSentEvent']) => {
      // A challenge made on the device is found again by the time of its last update. If this one
      // was among those sent, the couples from the service take its place; otherwise the present
      // ones stay.
      this.couples = sent.get(this.couples[0]?.lastUpdate ?? 0) ?? this.couples
      follow()
    }
    on('ChallengesSentEvent', take, this.signal)
    return closed
  }

  private async followSending() {
    const follow = async () => {
      // The start time of a kept run links it to the couples shown here, which carry the same time
      // as `lastUpdate`.
      const isShown = (run: ChallengeRun) => run.since === this.couples[0]?.lastUpdate
      const kept = (await keptRuns()).find(run => isPlayed(run) && isShown(run))
      // Becomes undefined again if no played run is kept, which removes the notice.
      this.waits = kept && (isHeldBack(kept) ? 'challengeWaits' : 'resultWaits')
    }
    // Offline, the notice should be there without waiting for the attempt to send. The second look
    // afterwards shows whether the result has gone out.
    if (!network.isOnline) await follow()
    await sendPlayed()
    await follow()
  }

  /** Shows what became of the challenge meanwhile, perhaps on another device of the learner. */
  private async renew() {
    const { couple, signal } = this
    // A couple without an id isn't known to the service yet. While the learner's own result is
    // still waiting, the state there would be older than the one shown.
    if (!couple?.id || this.waits) return
    const current = await renew(couple, signal)
    // The panel may have been closed during the request.
    if (signal.aborted) return
    // The challenge no longer exists, so there is nothing left to show.
    if (!current) return this.hide()
    // Loads the questions once the learner has played, for instance on another device. Before that
    // they must stay out of `game`, because `content` shows the answers as soon as it has quizzes.
    if (!this.game && !isToPlay(current)) {
      this.game = readGame((await loadGame(current.gameId!))?.dataJson ?? '')
    }
    // Without an answer, what was asked later may have brought news.
    if (current !== couple) this.couples = [current]
  }

  /** Undefined for a challenge with several opponents, which is shown as a whole. */
  private get couple() {
    return this.couples.length === 1 ? this.couples[0] : undefined
  }

  private async loadOpponent() {
    // A profile that comes with the couple saves a request. Only without one is the person looked
    // up by id, and a failure there just leaves the level and the chat out.
    const { couple } = this
    if (!couple) return
    this.opponent = couple.opponentProfile
    const { id } = opponentOf(couple, userId())
    this.opponent ??= await personOf(id).catch(() => undefined)
  }

  /** Loads the questions in advance, so that the learner can also play without a network. */
  private async loadQuestions() {
    const { couple } = this
    if (!couple?.gameId || !isToPlay(couple)) return
    const game = await loadGame(couple.gameId)
    if (!game) return
    const { numberQuestion: questions = 0, timePerQuestion: seconds } = game
    // Only the summary is kept here. The loaded questions aren't put into `game`, which would
    // reveal the answers before play.
    this.summary = summaryOf({ questions, seconds })
  }

  protected override content() {
    return html`${this.board()}
      ${this.waits ? html`<p class="waits"><app-icon name=${this.waits === 'resultWaits' ? 'offline' : 'clock'}></app-icon>${text(this.waits)}</p>` : nothing}
      ${
        this.game?.quizzes.length
          ? html`<app-challenge-answers .couples=${this.couples} .game=${this.game}></app-challenge-answers>`
          : nothing
      }`
  }

  private board() {
    const { couple, couples } = this
    // All couples of a challenge have the same host, so the first one is enough. The empty couple
    // keeps the board from failing when there is none.
    const [{ hostId = '', hostName = '' } = ChallengeCoupleInfo.create()] = couples
    const host = { people: [[hostId, hostName]] as const, note: this.levelOf(hostId) }
    const others = couples.map(one => [one.competitorId ?? '', one.competitorName ?? ''] as const)
    if (couple && isOver(couple)) return this.ended(couple, host, { people: others })
    // In an open challenge the host has already played. If that is the learner, the others are to
    // play.
    const turn = text(hostId === userId() ? 'theirTurn' : 'yourTurn')
    const right = this.rightShare
    // While the challenge is open, only the host has a score. With 7 of 10 right, the left side
    // gets 70 percent. The right side gets 0 for one opponent and no value for several.
    return html`<section class="board">
      ${couple ? html`<h2>${turn}</h2>` : nothing}
      <app-versus
        .left=${{ ...host, percent: right ? (right.count * 100) / right.total : 0 }}
        .right=${{ people: others, note: this.levelOf(couple?.competitorId), percent: couple && 0 }}
        ><app-icon name="challenge"></app-icon
      ></app-versus>
      ${right ? html`<p class="known">${text('rightOf', right.count, right.total)}</p>` : nothing}
      ${this.summary ? html`<p>${labelled(text('challengeInfo'), this.summary)}</p>` : nothing}
    </section>`
  }

  /** How many questions the learner has answered right. There is no score before the others have played. */
  private get rightShare() {
    // Unanswered questions count in the total, as this is the number of quizzes and not of
    // answers.
    const { game } = this
    if (!game?.quizzes.length) return undefined
    const count = [...game.answers.values()].filter(({ right }) => right).length
    return { count, total: game.quizzes.length }
  }

  private ended(couple: ChallengeCoupleInfo, host: Player, competitor: Player) {
    const { code, crown, scores, times, winner } = outcomeOf(couple)
    // Compares two facts: whether the host won and whether the learner is the host. If both are
    // true or both are false, the learner won. A competitor who beats the host gives false ===
    // false, hence "youWin". Without a winner there is no heading.
    const won =
      winner && text((winner === 'host') === (couple.hostId === userId()) ? 'youWin' : 'youLose')
    const total = this.game?.quizzes.length
    // Builds the notes and the bar for one side. The time is in milliseconds, so 12500 is printed
    // as 12.5 s, unless `said` replaces it. The level is left out if it is unknown. With 8 of 10
    // right the bar gets 80; without scores or questions there is no percentage.
    const side = (player: 'host' | 'competitor', said = '') => ({
      hasCrown: crown === player,
      note: [
        this.levelOf(couple[`${player}Id`]),
        said || labelled(text('time'), `${decimal(times[player] / 1000, 2, 0)} s`),
      ]
        .filter(Boolean)
        .join('\n'),
      percent: scores && total && (scores[player] * 100) / total,
    })
    // Explains why the competitor has no regular result: the time ran out, or there are no scores
    // because the competitor gave up. With scores it is empty and the time is shown. It is passed
    // for the competitor's side only.
    const missed = code === OutcomeCode.outOfTime ? text('timeUp') : scores ? '' : text('surrender')
    return html`<section class="board">
      ${won ? html`<h2>${won}</h2>` : nothing}
      <app-versus
        .left=${{ ...host, ...side('host') }}
        .right=${{ ...competitor, ...side('competitor', missed) }}
        ><span class="score">${scores ? `${scores.host} : ${scores.competitor}` : '– : –'}</span></app-versus
      >
    </section>`
  }

  private levelOf(id = '') {
    // The learner's own profile is at hand; any other id is taken to be the one opponent. The call
    // below goes to the imported function and not to this method.
    const profile = id === userId() ? ownProfile() : this.opponent
    return profile ? levelOf(profile) : ''
  }

  protected override footer() {
    // Only a single couple has buttons. In an open challenge the host can just chat, while the
    // competitor can reject or play; a finished one offers chat, sharing and a rematch. Lit calls
    // the listeners with this element as `this`, so the methods can be passed as they are.
    const { couple } = this
    if (!couple) return nothing
    if (!isOver(couple)) {
      if (couple.hostId === userId()) return this.chat()
      return html`<app-button class="reject" look="secondary" @click=${this.reject}>${text('reject')}</app-button>
        <app-button icon="play" .state=${this.isStarting ? 'busy' : 'idle'} @click=${this.play}
          >${text('play')}</app-button
        >`
    }
    return html`${this.chat()}
      <app-button look="secondary" icon="share" @click=${this.share}>${text('share')}</app-button>
      <app-button icon="replay" @click=${this.rematch}>${text('rematch')}</app-button>`
  }

  private chat() {
    const { opponent } = this
    if (!opponent) return nothing
    return html`<app-button look="secondary" icon="comment" @click=${() => panels.chat(opponent)}>${text('chat')}</app-button>`
  }

  /** The panel stays until the game begins, so that a second tap hits nothing below it. */
  private async play() {
    this.isStarting = true
    const { signal } = this
    // Asks for the current state first, because the challenge may have ended or disappeared since
    // the panel was opened, perhaps on another device.
    const current = await withLoading(() => renew(this.couple!))
    if (signal.aborted) return
    // Three outcomes: an open challenge is played, a finished one is replaced by a new panel with
    // its result, and one that is gone just closes this panel.
    if (current && !isOver(current)) await accept(current)
    else {
      this.hide()
      if (current) await attempt(() => openResult(current))
    }
    this.isStarting = false
  }

  private async reject() {
    // The panel closes only if the attempt succeeded; otherwise the learner can try again.
    if (await attempt(() => rejectChallenge(this.couple!))) this.hide()
  }

  private async rematch() {
    const { signal } = this
    const { id, name } = opponentOf(this.couple!, userId())
    // If the request fails, the id and name from the couple are enough to go on. That differs from
    // an answer without a person, which means that the opponent is gone and ends in the message
    // below.
    const unknown = () => Profile.create({ userId: id, userName: name })
    const opponent = this.opponent ?? (await withLoading(() => personOf(id).catch(unknown)))
    if (signal.aborted) return
    if (!opponent) return ui.toast(text('personGone'))
    // The new challenge starts without old panels above it.
    dialogStack.closeAll()
    await challenge([opponent])
  }

  private async share() {
    const { hostName, competitorName } = this.couple!
    const { scores } = outcomeOf(this.couple!)
    const [host, competitor] = [hostName, competitorName].map(name => isolated(name))
    // Gives a line such as "A 7 : 5 B". Without scores it is empty and the next line drops it, so
    // that only the general words are shared. The board's section goes along as the element to
    // share.
    const result = scores && `${host} ${scores.host} : ${scores.competitor} ${competitor}`
    const words = [text('challengeShareText'), result].filter(Boolean).join('\n')
    const shared = { title: text('challenge'), text: words, url: publicUrl() }
    await sharing.shareOrCopy(shared, this.renderRoot.querySelector('section'))
  }

  /**
   * The answers and the board are stacked on a narrow screen and stand side by side from 62rem on.
   * Without answers the board is the only child and takes both columns; the notice about waiting
   * does so too.
   */
  static override styles = [
    Dialog.styles,
    board,
    css`
      /* The board takes the height that is left. */
      .content {
        display: flex;
        flex-direction: column;
      }
      .content > * {
        flex: none;
        width: 100%;
      }
      .content > .board {
        display: flex;
        flex: 1 0 auto;
        flex-direction: column;
        justify-content: center;
        gap: var(--space-5);
        max-height: 42rem;
        padding: var(--space-5) var(--space-4);
        text-align: center;
      }
      .board > * {
        margin: 0;
      }
      .board h2 {
        flex: none;
        padding: 0;
        color: #feab35;
        font-size: var(--text-2xl);
        line-height: var(--line-tight);
      }
      .board h2::first-letter {
        text-transform: uppercase;
      }
      .board p {
        color: var(--color-on-dark-soft);
        font-size: var(--text-s);
      }
      .board .known {
        color: inherit;
        font-size: var(--text-2xl);
        font-weight: var(--weight-bold);
        line-height: var(--line-tight);
      }
      .board app-icon {
        width: 1.6em;
        height: 1.6em;
        color: var(--color-on-dark-soft);
      }
      app-versus {
        font-size: min(1.75rem, 8vw);
      }
      .score {
        font-size: min(var(--text-3xl), 10vw);
        font-weight: var(--weight-bold);
        font-variant-numeric: tabular-nums;
        white-space: nowrap;
      }
      .reject {
        --color-action: var(--color-wrong-text);
      }
      /* The board beside the answers. */
      @container (min-width: 62rem) {
        dialog {
          --page-width: 68rem;
        }
        .page .content {
          display: grid;
          grid-template: minmax(0, 1fr) / repeat(2, minmax(0, 1fr));
          gap: 0 var(--column-gap);
          padding-inline: max(var(--side), (100% - 68rem) / 2);
        }
        .content > .board {
          max-height: none;
        }
        .content > .board:only-child,
        .waits {
          grid-column: 1 / -1;
        }
      }
      .waits {
        display: flex;
        align-items: center;
        gap: var(--space-3);
        margin-block: var(--space-4) 0;
        color: var(--color-text-soft);
      }
    `,
  ]
}

/** Shows the state of a challenge. `game` must only be given if the learner has already played. */
export function showResult(couples: readonly ChallengeCoupleInfo[], game?: ChallengeGame) {
  // The properties are set before `show`, whose first steps already read the couples. Nobody waits
  // for the panel to close.
  void fill(new ChallengeResult(), { couples, game: readGame(game?.dataJson ?? '') }).show()
}

/**
 * True if the challenge is still open and the learner is the competitor, the one who hasn't played
 * yet. It decides whether questions may be loaded into the panel.
 */
const isToPlay = (couple: ChallengeCoupleInfo) => !isOver(couple) && couple.hostId !== userId()

/** Shows a challenge that is stored at the service. */
export async function openResult(couple: ChallengeCoupleInfo) {
  noteChange()
  // Taken before the request, so that the check afterwards can tell whether the learner has moved
  // on. In that case no panel pops up.
  const isHere = stillHere()
  // Without a game the panel opens as not yet played, and the answers stay hidden.
  const game = isToPlay(couple) ? undefined : await loadGame(couple.gameId!)
  if (isHere()) showResult([couple], game)
}

/** Opens the challenge that a notice is about. */
export async function openCouple(id: string) {
  const isHere = stillHere()
  const couple = await loadCouple(id)
  // Checked before both outcomes, so that neither a panel nor the message appears in a place the
  // learner has left. `openResult` makes its own check for the second request.
  if (!isHere()) return
  if (couple) await openResult(couple)
  else ui.toast(text('challengeGone'))
}

/**
 * Types the tag for DOM calls such as `querySelector`.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-challenge-result': ChallengeResult
  }
}
