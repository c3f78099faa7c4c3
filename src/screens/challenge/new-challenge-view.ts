/*
 * Renders the screen on which a challenge is put together: a board with the players and settings,
 * a search, and tiles for the proposed opponent and for friends or other learners. The data come
 * in as properties from outside, while the choice, the selected list, the search text and the
 * options are kept here. Typing filters the friends at once and asks for a wider search only when
 * no friend matches. The view loads nothing itself; it tells its wishes, and at the end `start`
 * carries the opponents and the options.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { plainLetters } from '../../../shared/basics/accents'
import { mostOpponents, mostQuestions } from '../../../shared/learning/challenges'
import { Profile } from '../../../shared/records'
import { capital, labelled, text } from '../../../shared/texts'
import type { Listing } from '../../data/sync/listing'
import { cardScreen, View } from '../../frame/view'
import '../../widgets/controls/button'
import '../../widgets/controls/icon-button'
import '../../widgets/layout/list-item'
import '../../widgets/layout/listing'
import '../../widgets/layout/message'
import { levelOf } from '../../widgets/people/standing'
import '../../widgets/controls/search'
import type { Search } from '../../widgets/controls/search'
import '../../widgets/controls/segments'
import type { Segments } from '../../widgets/controls/segments'
import '../../widgets/controls/select'
import type { Select } from '../../widgets/controls/select'
import { tell } from '../../widgets/tell'
import { needsAccount } from '../people/needs-account'
import { noFriends } from '../people/no-friends'
import { type ChallengeOptions, usualOptions } from './begin'
import './opponent'
import { board } from './versus'
import '../../widgets/people/portrait'
import '../../widgets/signs/icons'

const fewestQuestions = 10
/**
 * Both ends are included, hence the `+ 1`: if `mostQuestions` were 30, the length would be 21 and
 * the values 10 to 30.
 */
const questionCounts = Array.from(
  { length: mostQuestions - fewestQuestions + 1 },
  (_, index) => fewestQuestions + index,
)
/**
 * Nine steps of five seconds, from 20 + 5 × 0 = 20 to 20 + 5 × 8 = 60. The choice without a limit
 * is added in `settings`.
 */
const secondChoices = Array.from({ length: 9 }, (_, index) => 20 + 5 * index)

/** The last chosen time per question, kept for the next challenge. */
let lastSeconds = usualOptions.seconds

/** The pause after the last key before the search starts. */
const typingPauseMs = 500

/** Proposes a random opponent. The learner can also choose friends or search for others. */
@customElement('app-new-challenge')
export class NewChallengeView extends View {
  /**
   * What the view can ask for. `find` comes from the search box's own type, because the view sends
   * the same request when it starts a search by itself.
   */
  declare readonly tells: View['tells'] &
    Search['tells'] & {
      'add-friends': undefined
      'next-random': undefined
      'show-challenges': undefined
      start: { opponents: readonly Profile[]; options: ChallengeOptions }
    }

  /**
   * Undefined until a logged-in learner's data are there. Until then `content` shows the request
   * for an account and `footer` shows nothing.
   */
  @property({ attribute: false }) friends?: Listing<Profile>
  /**
   * Has no initial value, so it must be set together with `friends`. `content` and `hasHits` read
   * it without a check as soon as there are friends to show.
   */
  @property({ attribute: false }) others!: Listing<Profile>
  /** Whether the last search found anybody. `others` also has those who were chosen before. */
  @property({ type: Boolean }) hasFound = true
  /** The number of challenges that the learner hasn't played yet. */
  @property({ type: Number }) received = 0
  /**
   * An empty profile, so that the board can read its fields before the real one is set.
   */
  @property({ attribute: false }) own = Profile.create()
  /** The proposed opponent, if one was found. */
  @property({ attribute: false }) random?: Profile
  /**
   * While true, the board says that an opponent is being looked for, and the button for another
   * proposal is disabled.
   */
  @property({ type: Boolean }) searching = false
  /** Whether the last request for an opponent failed. */
  @property({ type: Boolean }) unreachable = false
  /** The chosen opponents. If empty, the proposed one is used. */
  @property({ attribute: false }) chosen: readonly Profile[] = []

  /** The list that the learner has selected. */
  @state() private list?: 'friends' | 'others'
  @state() private showsOptions = false
  /**
   * A copy, so that `usualOptions` stays as it is. Only the seconds carry over from the last
   * challenge; the number of questions starts at the usual value again.
   */
  @state() private options: ChallengeOptions = { ...usualOptions, seconds: lastSeconds }
  /** The search text. It filters the list of friends while the learner types. */
  @state() private words = ''
  /** Whether the others are the results of a search. They are shown until the search text is empty. */
  @state() private hasSearched = false
  /**
   * The pending search. Each new input cancels it, and so does a search that the box reports
   * itself, or the same words would be searched twice.
   */
  private typing?: ReturnType<typeof setTimeout>

  protected override content() {
    if (!this.friends) {
      return needsAccount('challenge')
    }
    // The tabs, the tiles and the messages below all follow `showsOthers` and not `list`, because
    // a search can show the others while the learner's own selection is still the friends. The
    // proposal is placed above the first row of the listing. An empty listing has no first row, so
    // the proposal then gets a grid of its own.
    const listing = this.showsOthers ? this.others : this.friends
    return html`<div class="columns">
      ${this.board()}
      <div class="choice">
        ${this.lobby()}
        <app-segments
          label=${text('selectOpponent')}
          .options=${[['friends', text('friends')], ['others', text('otherPlayers')]]}
          .value=${this.showsOthers ? 'others' : 'friends'}
          @change=${(event: Event) => {
            this.list = (event.target as Segments<'friends' | 'others'>).value!
            this.hasSearched = this.list === 'others' && this.words !== ''
            if (this.hasSearched) tell(this, 'find', this.words)
          }}
        ></app-segments>
        <app-search
          placeholder=${text('searchOpponentsHint')}
          @input=${(event: Event) => this.type((event.target as Search).value.trim())}
          @find=${({ detail: words }: CustomEvent<string>) => {
            clearTimeout(this.typing)
            this.hasSearched = words !== ''
          }}
        ></app-search>
        <div class="title"><h2>${text('opponent')}</h2>${this.everybody()}</div>
        ${listing.items.length ? nothing : html`<div class="alone">${this.proposal()}</div>`}
        <app-listing .listing=${listing} .row=${(person: Profile, above?: Profile) => html`${above ? nothing : this.proposal()}${this.tile(person)}`}>
          ${
            this.showsOthers
              ? html`<app-empty icon="friends" text=${text('noDataFound')}></app-empty>`
              : noFriends(() => tell(this, 'add-friends'))
          }
        </app-listing>
        ${
          this.hasHits
            ? nothing
            : html`<app-empty icon="friends" text=${text('noDataFound')}></app-empty>`
        }
      </div>
    </div>`
  }

  /** False if the list only has people who were chosen before. */
  private get hasHits() {
    const { friends, others, showsOthers } = this
    // An empty list counts as having hits, because the listing then shows its own message and a
    // second one would appear below it. The same holds for the friends in the next line. So the
    // extra message is for a list with people in it of whom none matches the search.
    if (showsOthers) return this.hasFound || !others.items.length
    return !friends?.items.length || friends.items.some(friend => this.isFound(friend))
  }

  /** Learners without friends see the others first. */
  private get showsOthers() {
    const { friends, hasSearched, list } = this
    // `hasMore` must be exactly false. While it is still unknown whether friends will come, an
    // empty list doesn't yet mean that there are none, and the screen would jump to the others too
    // early.
    const isAlone = friends?.hasMore === false && !friends.items.length
    // A search comes first, then the learner's own selection, and only then the default. Once the
    // search text is cleared, the selected list is back.
    return hasSearched || (list ?? (isAlone ? 'others' : 'friends')) === 'others'
  }

  /** Filters the friends. If none matches, searches all learners and shows the results. */
  private type(words: string) {
    this.words = words
    clearTimeout(this.typing)
    // True if any friend matches, and only while the friends are shown. Typing "an" with a friend
    // called "Hanna" keeps the friends and searches nothing; going on to "anx" matches nobody and
    // starts the wider search.
    const isFriend = !this.showsOthers && this.friends?.items.some(friend => this.isFound(friend))
    // Empty text needs no search unless the results of an earlier one are still shown. In that
    // case `find` runs with no words, which ends the search and brings the strangers back.
    if (isFriend || (!words && !this.hasSearched)) return
    const find = () => {
      // Set only when the pause is over, so that the list doesn't switch to the others while the
      // learner is still typing.
      this.hasSearched = words !== ''
      tell(this, 'find', words)
    }
    // Only real words wait for the pause. Clearing the text takes effect at once.
    if (words) this.typing = setTimeout(find, typingPauseMs)
    else find()
  }

  /** A button that selects or deselects everybody in the list. */
  private everybody() {
    const listing = this.showsOthers ? this.others : this.friends
    // The tiles of the filtered list, not all people in it, so that selecting everybody never adds
    // somebody who is out of sight.
    const shown = (listing?.items ?? []).filter(person => this.isShown(person))
    if (shown.length < 2) return nothing
    // A full selection also counts as everybody. Otherwise the button would offer to select more
    // and a tap would change nothing.
    const areAll =
      shown.every(person => this.isChosen(person)) || this.chosen.length >= mostOpponents
    const choose = () => {
      const more = shown.filter(person => !this.isChosen(person))
      // Deselecting empties the whole choice, including people from the other list. Selecting
      // keeps the earlier choices in front and cuts at the limit: with a limit of 10, three chosen
      // and twelve more shown, the first seven of these are added.
      this.chosen = areAll ? [] : [...this.chosen, ...more].slice(0, mostOpponents)
    }
    return html`<app-button look="plain" @click=${choose}>${text(areAll ? 'selectNoneOption' : 'selectAllOption')}</app-button>`
  }

  /**
   * Compares the ids, because the same person can be a different object in another list or after
   * loading again.
   */
  private isChosen({ userId }: Profile) {
    return this.chosen.some(other => other.userId === userId)
  }

  /**
   * The others aren't filtered here, since their list is already the result of the search. Among
   * the friends, a chosen one stays visible even if the name doesn't match, so that the choice can
   * still be undone.
   */
  private isShown(person: Profile) {
    return this.showsOthers || this.isChosen(person) || this.isFound(person)
  }

  /**
   * Both sides go through `plainLetters`, so that a name and the search text are compared in the
   * same form. An empty search text matches everybody.
   */
  private isFound({ userName }: Profile) {
    return plainLetters(userName).includes(plainLetters(this.words))
  }

  private lobby() {
    // The row stays when nothing is waiting, as it also leads to the challenges; only its text is
    // then empty.
    const { received } = this
    return html`<app-list-item
      class="received"
      icon="inbox"
      more
      heading=${text('myChallenges')}
      text=${received ? labelled(capital(text('yourTurn')), received) : ''}
      @click=${() => tell(this, 'show-challenges')}
    ></app-list-item>`
  }

  /** Who will play, and how long. */
  private board() {
    const { own, searching } = this
    // Somebody without a name is shown by id, so that no place on the board is blank.
    const opponents = this.opponents.map(
      ({ userId, userName }) => [userId, userName || userId] as const,
    )
    const [first] = this.opponents
    // Why the right side is empty. Searching comes first, as a new request makes the outcome of
    // the last one meaningless. These words are used only if there is no opponent at all.
    const missing = searching
      ? 'searchingOpponent'
      : this.unreachable
        ? 'opponentsUnreachable'
        : 'noOpponentFound'
    // A level is shown for a single opponent only; with several, it wouldn't be clear whose it is.
    const note = opponents.length === 1 && first ? levelOf(first) : ''
    return html`<section class="board">
      <app-versus
        .left=${{ people: [[own.userId, own.userName]], note: `${text('level')} ${own.level}` }}
        .right=${{ people: opponents, note: opponents.length ? note : text(missing) }}
        ><app-icon name="challenge"></app-icon
      ></app-versus>
      ${this.settings()}
    </section>`
  }

  /** The chosen ones, or else the proposed one. */
  private get opponents() {
    // The board, the button in the footer and the `start` request all read this, so what is shown
    // is also what is played. A proposal is never mixed with chosen people.
    if (this.chosen.length) return this.chosen
    return this.random ? [this.random] : []
  }

  /**
   * Choosing this tile means choosing nobody else, so a tap just empties `chosen`. The click of
   * the refresh button bubbles up to the tile as well: asking for another proposal also drops the
   * chosen ones.
   */
  private proposal() {
    const { random, searching } = this
    return html`<app-opponent
      name=${text('randomOpponent')}
      text=${random?.userName ?? ''}
      ?chosen=${!this.chosen.length && random !== undefined}
      @click=${() => {
        this.chosen = []
      }}
    >
      <app-icon-button
        icon="refresh"
        label=${text('findingOpponent')}
        ?disabled=${searching}
        @click=${() => tell(this, 'next-random')}
      ></app-icon-button>
    </app-opponent>`
  }

  private tile(person: Profile) {
    // The listing still has a row for each friend, so one that is filtered out renders as nothing.
    if (!this.isShown(person)) return nothing
    // The tap acts on the state that the tile showed. Removing the person before adding keeps
    // anybody from being in the choice twice. If the choice is full, the new person lands behind
    // the limit and is cut off, so the earlier ones stay.
    const isChosen = this.isChosen(person)
    const { userId, userName } = person
    return html`<app-opponent
      name=${userName || userId}
      text=${levelOf(person)}
      ?chosen=${isChosen}
      @click=${() => {
        const rest = this.chosen.filter(other => other.userId !== userId)
        this.chosen = isChosen ? rest : [...rest, person].slice(0, mostOpponents)
      }}
    >
      <app-portrait user-id=${userId} name=${userName || userId}></app-portrait>
    </app-opponent>`
  }

  private settings() {
    const { questions, seconds } = this.options
    // Makes a handler for one of the options. It builds a new object, because Lit only notices a
    // changed reference. The time is also kept outside the view, where it outlives this screen.
    const change = (name: keyof ChallengeOptions) => (event: Event) => {
      this.options = { ...this.options, [name]: (event.target as Select).value! }
      lastSeconds = this.options.seconds
    }
    // In the options -1 stands for no limit, so the summary prints a number of seconds only if it
    // is above zero. The settings stay in the page while hidden.
    return html`<button
        class="summary"
        aria-expanded=${this.showsOptions}
        @click=${() => {
          this.showsOptions = !this.showsOptions
        }}
      >
        <span class="said">${text('challengeInfo')}</span>
        <span><app-icon name="list"></app-icon>${text('questionCount', questions)}</span>
        <span class="together">
          <span><app-icon name="clock"></app-icon>${seconds > 0 ? text('secondsEach', seconds) : text('unlimitedTime')}</span>
          <span><app-icon name="options"></app-icon></span>
        </span>
      </button>
      <div class="settings" ?hidden=${!this.showsOptions}>
        <app-select
          .options=${questionCounts.map(count => [count, String(count)])}
          .value=${questions}
          @change=${change('questions')}
          >${text('challengeQuestionCount')}</app-select
        >
        <app-select
          .options=${[[-1, text('unlimitedTime')], ...secondChoices.map((count): [number, string] => [count, String(count)])]}
          .value=${seconds}
          @change=${change('seconds')}
          >${text('timePerQuestion')}</app-select
        >
      </div>`
  }

  protected override footer() {
    if (!this.friends) return nothing
    const { opponents } = this
    // One opponent appears by name and several as a number: three chosen people give "· 3".
    // Without an opponent or a name, the label is just the word for playing.
    const names = opponents.length > 1 ? opponents.length : opponents[0]?.userName
    return html`<app-button
      icon="challenge"
      @click=${() => tell(this, 'start', { opponents, options: this.options })}
      ><span class="play">${text('play')}${names ? ` · ${names}` : ''}</span></app-button
    >`
  }

  /**
   * Custom properties are inherited into shadow roots. `--listing-columns` sets the grid for a
   * lone proposal here, and `--opponent-height` is read by the tiles themselves. The breakpoints
   * measure the container and not the window. From 62rem on, the board becomes a sticky column of
   * its own, and the tabs and the search share one row above the tiles.
   */
  static override styles = [
    View.styles,
    cardScreen,
    board,
    css`
      .columns,
      .choice {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        align-content: start;
        gap: var(--space-3);
      }
      .board {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        align-content: center;
        gap: var(--space-4);
        padding: var(--space-4);
      }
      app-versus {
        --name-size: var(--text-m);
        font-size: min(1.8rem, 8vw);
      }
      app-versus > app-icon {
        color: var(--color-star);
        font-size: 1em;
      }
      .summary {
        display: flex;
        flex-wrap: wrap;
        justify-content: center;
        gap: 6px;
        margin-inline: calc(-1 * var(--space-2));
        border-radius: var(--radius-m);
        font-size: var(--text-xs);
        line-height: var(--line-tight);
      }
      .together {
        display: flex;
        gap: inherit;
      }
      .summary span:not(.said, .together) {
        display: flex;
        align-items: center;
        gap: 6px;
        min-height: var(--touch);
        padding: 0 8px;
        border-radius: var(--radius-m);
        background: var(--color-dark-raised);
      }
      .summary app-icon {
        width: 1.3em;
        height: 1.3em;
      }
      .settings {
        --color-surface: #fff;
        padding: var(--space-2) var(--space-4);
        border-radius: var(--radius-m);
        background: #fff;
        color: var(--color-text);
      }
      @container (min-width: 26rem) {
        .summary {
          font-size: var(--text-s);
        }
      }
      .received {
        overflow: hidden;
        border-radius: var(--radius-m);
        box-shadow: var(--shadow-1);
      }
      .title {
        display: flex;
        align-items: center;
        justify-content: space-between;
        min-height: var(--touch);
      }
      .title app-button {
        margin-right: calc(-1 * var(--space-4));
      }
      h2 {
        margin: 0;
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
      }
      .choice {
        --listing-columns: 3;
        --part-display: contents;
      }
      .alone {
        display: grid;
        grid-template-columns: repeat(var(--listing-columns), minmax(0, 1fr));
      }
      /* With large text, a name needs more than a third of the width. */
      @container (max-width: 20rem) {
        .choice {
          --listing-columns: 2;
        }
      }
      @container (max-width: 14rem) {
        .choice {
          --listing-columns: 1;
        }
      }
      footer app-button {
        display: block;
        max-width: var(--page-width);
        margin-inline: auto;
      }
      /* The board stays beside the opponents while these scroll. */
      @container (min-width: 62rem) {
        .columns {
          grid-template-columns: 27.5rem minmax(0, 1fr);
          align-content: stretch;
          gap: var(--column-gap);
          min-height: 100%;
        }
        .board {
          position: sticky;
          top: 0;
          gap: var(--space-6);
          min-height: 24rem;
          max-height: calc(100dvh - var(--header-height) - 7rem - var(--safe-bottom));
        }
        app-versus {
          font-size: 2.8rem;
        }
        .choice {
          /* Two rows fit above the foot. */
          --opponent-height: clamp(7rem, 50dvh - 13rem, 12.75rem);
          grid-template-columns: repeat(2, minmax(0, 1fr));
          align-items: center;
          gap: var(--space-4);
        }
        .choice > :not(app-segments, app-search) {
          grid-column: 1 / -1;
        }
        footer {
          display: grid;
          grid-template-columns: minmax(0, var(--page-width));
          justify-content: center;
        }
        footer app-button {
          justify-self: end;
          width: 22rem;
          margin: 0;
        }
      }
      .play {
        display: -webkit-box;
        overflow: hidden;
        word-break: break-all;
        -webkit-box-orient: vertical;
        -webkit-line-clamp: 1;
      }
      /* With large text on a phone, the name has its own line. */
      @container (max-width: 14rem) {
        .play {
          word-break: normal;
          overflow-wrap: anywhere;
          -webkit-line-clamp: 2;
        }
      }
    `,
  ]
}

/**
 * Gives the element its type in `createElement` and `querySelector`.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-new-challenge': NewChallengeView
  }
}
