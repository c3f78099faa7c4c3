import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { plainLetters } from '../../../shared/basics/accents'
import { mostOpponents, mostQuestions } from '../../../shared/learning/challenges'
import type { Profile } from '../../../shared/records'
import { capital, labelled, text } from '../../../shared/texts'
import type { Listing } from '../../data/sync/listing'
import { View } from '../../frame/view'
import '../../widgets/controls/button'
import '../../widgets/layout/expander'
import '../../widgets/controls/icon-button'
import '../../widgets/layout/list-item'
import '../../widgets/layout/listing'
import '../../widgets/layout/message'
import '../../widgets/people/person'
import { joined, levelOf } from '../../widgets/people/standing'
import '../../widgets/controls/search'
import type { Search } from '../../widgets/controls/search'
import '../../widgets/controls/segments'
import type { Segments } from '../../widgets/controls/segments'
import '../../widgets/controls/select'
import type { Select } from '../../widgets/controls/select'
import { tell } from '../../widgets/tell'
import { needsAccount } from '../people/needs-account'
import { noFriends } from '../people/no-friends'
import { type ChallengeOptions, summaryOf, usualOptions } from './begin'
import '../../widgets/people/portrait'
import '../../widgets/signs/icons'

const fewestQuestions = 10
const questionCounts = Array.from(
  { length: mostQuestions - fewestQuestions + 1 },
  (_, index) => fewestQuestions + index,
)
const secondChoices = Array.from({ length: 9 }, (_, index) => 20 + 5 * index)

/** The last chosen time per question, kept for the next challenge. */
let lastSeconds = usualOptions.seconds

/** The pause after the last key before the search starts. */
const typingPauseMs = 500

/** Proposes a random opponent. The learner can also choose friends or search for others. */
@customElement('app-new-challenge')
export class NewChallengeView extends View {
  declare readonly tells: View['tells'] &
    Search['tells'] & {
      'add-friends': undefined
      'next-random': undefined
      'show-challenges': undefined
      start: { opponents: readonly Profile[]; options: ChallengeOptions }
    }

  @property({ attribute: false }) friends?: Listing<Profile>
  @property({ attribute: false }) others!: Listing<Profile>
  /** Whether the last search found anybody. `others` also has those who were chosen before. */
  @property({ type: Boolean }) hasFound = true
  /** The number of challenges that the learner hasn't played yet. */
  @property({ type: Number }) received = 0
  /** The proposed opponent, if one was found. */
  @property({ attribute: false }) random?: Profile
  @property({ type: Boolean }) searching = false
  /** Whether the last request for an opponent failed. */
  @property({ type: Boolean }) unreachable = false
  /** The chosen opponents. If empty, the proposed one is used. */
  @property({ attribute: false }) chosen: readonly Profile[] = []

  /** The list that the learner has selected. */
  @state() private list?: 'friends' | 'others'
  @state() private options: ChallengeOptions = { ...usualOptions, seconds: lastSeconds }
  /** The search text. It filters the list of friends while the learner types. */
  @state() private words = ''
  /** Whether the others are the results of a search. They are shown until the search text is empty. */
  @state() private hasSearched = false
  private typing?: ReturnType<typeof setTimeout>

  protected override content() {
    if (!this.friends) {
      return needsAccount('challenge')
    }
    return html`${this.lobby()}${this.settings()}
      <div class="title"><h2>${text('opponent')}</h2></div>
      ${this.proposal()}
      <div class="title"><h2>${text('orChallengeFriends')}</h2>${this.everybody()}</div>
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
      <app-listing card .listing=${this.showsOthers ? this.others : this.friends} .row=${(person: Profile) => this.row(person)}>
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
      }`
  }

  /** False if the list only has people who were chosen before. */
  private get hasHits() {
    const { friends, others, showsOthers } = this
    if (showsOthers) return this.hasFound || !others.items.length
    return !friends?.items.length || friends.items.some(friend => this.isFound(friend))
  }

  /** Learners without friends see the others first. */
  private get showsOthers() {
    const { friends, hasSearched, list } = this
    const isAlone = friends?.hasMore === false && !friends.items.length
    return hasSearched || (list ?? (isAlone ? 'others' : 'friends')) === 'others'
  }

  /** Filters the friends. If none matches, searches all learners and shows the results. */
  private type(words: string) {
    this.words = words
    clearTimeout(this.typing)
    const isFriend = !this.showsOthers && this.friends?.items.some(friend => this.isFound(friend))
    if (isFriend || (!words && !this.hasSearched)) return
    const find = () => {
      this.hasSearched = words !== ''
      tell(this, 'find', words)
    }
    if (words) this.typing = setTimeout(find, typingPauseMs)
    else find()
  }

  /** A button that selects or deselects everybody in the list. */
  private everybody() {
    const listing = this.showsOthers ? this.others : this.friends
    const shown = (listing?.items ?? []).filter(person => this.isShown(person))
    if (shown.length < 2) return nothing
    const areAll =
      shown.every(person => this.isChosen(person)) || this.chosen.length >= mostOpponents
    const choose = () => {
      const more = shown.filter(person => !this.isChosen(person))
      this.chosen = areAll ? [] : [...this.chosen, ...more].slice(0, mostOpponents)
    }
    return html`<app-button look="plain" @click=${choose}>${text(areAll ? 'selectNoneOption' : 'selectAllOption')}</app-button>`
  }

  private isChosen({ userId }: Profile) {
    return this.chosen.some(other => other.userId === userId)
  }

  private isShown(person: Profile) {
    return this.showsOthers || this.isChosen(person) || this.isFound(person)
  }

  private isFound({ userName }: Profile) {
    return plainLetters(userName).includes(plainLetters(this.words))
  }

  private lobby() {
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

  private proposal() {
    const { random, searching } = this
    const isChosen = !this.chosen.length && random !== undefined
    const name =
      random?.userName ??
      (searching
        ? text('searchingOpponent')
        : text(this.unreachable ? 'opponentsUnreachable' : 'noOpponentFound'))
    const level = random ? joined(text('randomOpponent'), levelOf(random)) : ''
    return html`<app-list-item
      class="random"
      heading=${name}
      text=${level}
      ?current=${isChosen}
      @click=${() => {
        this.chosen = []
      }}
    >
      ${
        random
          ? html`<app-portrait slot="start" user-id=${random.userId} name=${random.userName}></app-portrait>`
          : html`<app-icon slot="start" name="challenge"></app-icon>`
      }
      ${isChosen ? html`<app-icon slot="end" name="check"></app-icon>` : nothing}
      <app-icon-button
        slot="end"
        icon="refresh"
        label=${text('findingOpponent')}
        ?disabled=${searching}
        @click=${() => tell(this, 'next-random')}
      ></app-icon-button>
    </app-list-item>`
  }

  private row(person: Profile) {
    if (!this.isShown(person)) return nothing
    const isChosen = this.isChosen(person)
    return html`<app-person
      .person=${person}
      .chosen=${isChosen}
      @person=${() => {
        const rest = this.chosen.filter(({ userId }) => userId !== person.userId)
        this.chosen = isChosen ? rest : [...rest, person].slice(0, mostOpponents)
      }}
    ></app-person>`
  }

  private settings() {
    const { questions, seconds } = this.options
    const change = (name: keyof ChallengeOptions) => (event: Event) => {
      this.options = { ...this.options, [name]: (event.target as Select).value! }
      lastSeconds = this.options.seconds
    }
    return html`<app-expander heading=${text('challengeInfo')} text=${summaryOf(this.options)}>
      <div class="settings"><app-select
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
      ></div>
    </app-expander>`
  }

  protected override footer() {
    if (!this.friends) return nothing
    const opponents = this.chosen.length ? this.chosen : this.random ? [this.random] : []
    const names = opponents.length > 1 ? opponents.length : opponents[0]?.userName
    return html`<app-button
      icon="challenge"
      @click=${() => tell(this, 'start', { opponents, options: this.options })}
      ><span class="play">${text('play')}${names ? ` · ${names}` : ''}</span></app-button
    >`
  }

  static override styles = [
    View.styles,
    css`
      .received,
      app-expander {
        margin-bottom: var(--space-3);
      }
      .received,
      .random {
        overflow: hidden;
        border-radius: var(--radius-m);
        box-shadow: var(--shadow-1);
      }
      .random > app-icon[slot='start'] {
        color: var(--color-action);
      }
      .title {
        display: flex;
        align-items: center;
        justify-content: space-between;
        min-height: var(--touch);
        margin-top: var(--space-3);
      }
      .title app-button {
        margin-right: calc(-1 * var(--space-4));
      }
      .settings {
        padding: 0 var(--space-4) var(--space-3);
      }
      h2 {
        margin: 0;
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
      }
      app-segments,
      app-search {
        margin-bottom: var(--space-3);
      }
      app-expander {
        overflow: hidden;
        border-radius: var(--radius-m);
        box-shadow: var(--shadow-1);
      }
      footer app-button {
        display: block;
        max-width: var(--page-width);
        margin-inline: auto;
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

declare global {
  interface HTMLElementTagNameMap {
    'app-new-challenge': NewChallengeView
  }
}
