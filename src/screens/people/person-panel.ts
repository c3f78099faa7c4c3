/*
 * Shows one person in a page-like dialog: portrait, presence, scores, buttons for contact and two
 * tabs. Opening it starts loads and subscriptions that write to reactive fields, so the panel
 * redraws as each answer arrives, and the content has to cope with every one of them missing. The
 * subscriptions get the dialog's signal. The listings of the two tabs are requested only when
 * their tab is first drawn and are then kept, so switching back and forth doesn't request them
 * again.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { hasExamScore } from '../../../shared/learning/exam-scores'
import {
  Profile,
  type ScoreData,
  type SystemLog,
  type TopicProgress,
} from '../../../shared/records'
import { isolated, text } from '../../../shared/texts'
import type { Presence } from '../../../shared/wire/live'
import { ownAppId } from '../../core/edition'
import { on } from '../../core/events'
import { ensureAccount, panels } from '../../core/panels'
import { currentPlace } from '../../core/places'
import { userId } from '../../core/session'
import { timeAgoLong } from '../../core/time-ago'
import { friends, isFriend } from '../../data/people/friends'
import { personOf, pictureOf, scoreOf } from '../../data/people/people'
import { watchPresence } from '../../data/people/presence'
import { activitiesOf, partScoresOf, shownPercentOf, topicsOf } from '../../data/study/standing'
import type { Listing } from '../../data/sync/listing'
import { fitWords, longestWord } from '../../widgets/layout/fit-words'
import '../../widgets/controls/button'
import { ago } from '../../widgets/ago'
import { keepFocus } from '../../widgets/controls/keep-focus'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/signs/icons'
import '../../widgets/layout/list-item'
import '../../widgets/layout/listing'
import '../../widgets/people/portrait'
import '../../widgets/signs/progress-bar'
import '../../widgets/people/score-panel'
import { standingOf } from '../../widgets/people/standing'
import '../../widgets/controls/segments'
import type { Segments } from '../../widgets/controls/segments'
import { befriend } from './befriend'
import '../../widgets/layout/message'

type Tab = 'activity' | 'progress'

/** Shows another learner's progress and recent activities, with buttons to contact them. */
@customElement('app-person-panel')
export class PersonPanel extends Dialog {
  @property({ attribute: false }) person = Profile.create()

  @state() private tab: Tab = 'activity'
  @state() private presence?: Presence
  /** Not shown while it is unknown, nor in editions without an exam score. */
  @state() private scores?: ScoreData
  /**
   * True while befriending is under way, which puts the button in its busy state.
   */
  @state() private isAdding = false

  /**
   * Both listings are assigned during rendering. They aren't reactive, because changing a reactive
   * field there would ask for yet another update.
   */
  private activities?: Listing<SystemLog>
  private topics?: Listing<TopicProgress>

  protected override look = 'page' as const

  constructor() {
    super()
    keepFocus(this)
  }

  override show() {
    // The base class opens the dialog first, and the signal is read only afterwards. Its result is
    // kept and returned at the end, so the caller can still wait for it.
    const closed = super.show()
    const { person, signal } = this
    // The user id stands in for an empty name.
    this.heading = person.userName || person.userId
    const follow = (presence?: Presence) => {
      this.presence = presence
    }
    watchPresence(person.userId, follow, signal)
    // Whether this person is a friend is asked anew at each rendering, so a redraw is enough to
    // swap the button for the check mark once the list of friends has changed.
    friends().onChange(() => this.requestUpdate(), signal)
    void this.loadPerson()
    if (hasExamScore(ownAppId())) {
      void this.loadScores()
      // Asks for the scores again when the connection is back, as the first attempt may have been
      // made offline.
      on('OnlineAgainEvent', () => this.loadScores(), signal)
    }
    return closed
  }

  /** Course members and authors of comments come with only a name, so their profile is loaded here. */
  private async loadPerson() {
    // A failed load is only logged. As `console.warn` returns undefined, the person given by the
    // opener then stays, and the panel goes on with what it has.
    this.person = (await personOf(this.person.userId).catch(console.warn)) ?? this.person
  }

  private async loadScores() {
    // An empty answer keeps the scores that are already shown.
    this.scores = (await scoreOf(this.person.userId)) ?? this.scores
  }

  protected override content() {
    // The record's own id serves as the sign that the profile has been loaded, while the user id
    // identifies the person throughout. Until the profile is there, a no-break space fills the
    // line below the name, so the layout doesn't jump when the standing arrives.
    const { id: isLoaded, userId: id, userName } = this.person
    return html`<section>
        <app-portrait user-id=${id} name=${userName}></app-portrait>
        <div>
          <h2 class="fits" style=${longestWord(userName || id)}>${userName || id}</h2>
          <p>${(isLoaded && standingOf(this.person)) || '\u00a0'}</p>
          ${this.whereabouts()}
        </div>
      </section>
      ${id === userId() ? nothing : this.ways()}
      ${
        this.scores
          ? html`<app-score-panel
              user-id=${id}
              name=${userName}
              .picture=${pictureOf(id)}
              .listening=${partScoresOf(this.scores).listening}
              .reading=${partScoresOf(this.scores).reading}
            ></app-score-panel>`
          : nothing
      }
      <app-segments
        .options=${[['activity', text('activity')], ['progress', text('progress')]]}
        .value=${this.tab}
        label=${this.heading}
        @change=${(event: Event) => {
          this.tab = (event.target as Segments<Tab>).value!
        }}
      ></app-segments>
      ${this.tab === 'activity' ? this.lately() : this.standing()}`
  }

  private whereabouts() {
    // Presence is undefined until the first report, hence the empty object, and then nothing is
    // drawn. Being online wins over the time of the last activity.
    const { isOnline, lastActive } = this.presence ?? {}
    if (isOnline) return html`<p class="online">${text('online')}</p>`
    return lastActive
      ? html`<p>${ago(lastActive, time => text('lastActive', timeAgoLong(time)))}</p>`
      : nothing
  }

  private ways() {
    // The mark for friends has a tabindex of -1, so a script can focus it although the Tab key
    // skips it.
    const isKnown = isFriend(this.person.userId)
    return html`<div class="ways">
      ${
        isKnown
          ? html`<span tabindex="-1"><app-icon name="check"></app-icon>${text('friends')}</span>`
          : html`<app-button
              icon="addFriend"
              .state=${this.isAdding ? 'busy' : 'idle'}
              @click=${this.add}
              >${text('addFriend')}</app-button
            >`
      }
      <app-button look="secondary" icon="comment" @click=${this.chat}>${text('chat')}</app-button>
    </div>`
  }

  private async add() {
    this.isAdding = true
    await befriend(this.person)
    this.isAdding = false
  }

  private async chat() {
    // The chat opens only if an account is there or was obtained just now. The current place is
    // passed along to the request for one.
    if (await ensureAccount(currentPlace())) panels.chat(this.person)
  }

  private lately() {
    this.activities ??= activitiesOf(this.person.userId)
    return html`<app-listing card .listing=${this.activities} .row=${activityRow}>
      <app-empty icon="clock" text=${text('noActivitiesYet')}></app-empty>
    </app-listing>`
  }

  private standing() {
    this.topics ??= topicsOf(this.person.userId)
    return html`<app-listing card .listing=${this.topics} .row=${topicRow}>
      <app-empty icon="statistics" text=${text('noActivitiesYet')}></app-empty>
    </app-listing>`
  }

  /**
   * The block beside the portrait is an inline-size container with a minimum width of 0, so a long
   * name can't push it wider than the room that is left. The buttons start from 8rem each, share
   * the spare width and wrap when they don't fit side by side.
   */
  static override styles = [
    Dialog.styles,
    fitWords,
    css`
      section {
        display: flex;
        align-items: center;
        gap: var(--space-4);
      }
      app-portrait {
        font-size: 1.75rem;
      }
      section div {
        container-type: inline-size;
        flex: 1;
        min-width: 0;
      }
      section h2 {
        --largest: var(--text-xl);
        padding: 0;
        line-height: var(--line-tight);
        overflow-wrap: anywhere;
      }
      p {
        margin: var(--space-1) 0 0;
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      .online {
        color: var(--color-right-text);
      }
      .ways {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-3);
        margin: var(--space-4) 0;
      }
      .ways > * {
        flex: 1 1 8rem;
      }
      .ways span {
        display: flex;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        min-height: var(--touch);
        color: var(--color-right-text);
        font-weight: var(--weight-medium);
      }
      app-segments {
        margin: var(--space-4) 0;
      }
    `,
  ]
}

/**
 * Empty parts are dropped before joining, so a missing name or message leaves no stray space in
 * the heading. A missing time counts as 0.
 */
const activityRow = ({ message, time, userName }: SystemLog) => html`<app-list-item
  still
  heading=${[isolated(userName), message].filter(Boolean).join(' ').trim()}
  text=${ago(time ?? 0)}
></app-list-item>`

const topicRow = (topic: TopicProgress) => {
  // The bar and the number use the same value, so they can't disagree. The icon doesn't follow
  // from it: it depends on `passed` being exactly 1.
  const percent = shownPercentOf(topic)
  return html`<app-list-item still heading=${topic.categoryName || text('content')}>
    <app-progress-bar .value=${percent}></app-progress-bar>
    <span slot="end" style="min-width: 2.8em; text-align: end"
      >${topic.passed === 1 ? html`<app-icon name="right"></app-icon>` : nothing} ${text('percent', percent)}</span
    >
  </app-list-item>`
}

declare global {
  interface HTMLElementTagNameMap {
    'app-person-panel': PersonPanel
  }
}
