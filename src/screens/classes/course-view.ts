/*
 * Renders a course as four pages: its description, lessons, members and comments. An owner assigns
 * the properties, `content` turns them into page templates on each render, and the learner's
 * actions leave through `tell` as `join` and `rate`; the view changes none of its own properties
 * in response. The access level decides what is offered: full access brings the joined mark and
 * the learner's own rating, every other level the join button. Lessons have a loading state of
 * their own, while the members are left to the listing widget.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { Access } from '../../../shared/people/classes'
import { Course, Profile, type Topic, type UserCourse } from '../../../shared/records'
import { amount, counted, decimal, labelled, text } from '../../../shared/texts'
import { languages } from '../../../shared/texts/languages'
import { timeAgo } from '../../core/time-ago'
import type { Talk } from '../../data/people/talk'
import type { Listing } from '../../data/sync/listing'
import { PagedView } from '../../frame/paged-view'
import '../../widgets/controls/button'
import '../../widgets/layout/listing'
import '../../widgets/media/markup'
import '../../widgets/layout/message'
import '../../widgets/people/person'
import type { Person } from '../../widgets/people/person'
import '../../widgets/controls/stars'
import type { Stars } from '../../widgets/controls/stars'
import { tell } from '../../widgets/tell'
import './cover'
import './lesson-item'
import type { LessonItem } from './lesson-item'
import { talkPage } from './talk-page'
import '../../widgets/signs/icons'
import '../../widgets/signs/dots'

/** A course with its description, lessons, members and comments. */
@customElement('app-course')
export class CourseView extends PagedView {
  /**
   * Joins the event types of the nested lesson items and persons with the two sent here: `join`
   * carries no value, `rate` the chosen number of stars.
   */
  declare readonly tells: PagedView['tells'] &
    LessonItem['tells'] &
    Person['tells'] & { join: undefined; rate: number }

  /** What the learner gave; 0 for nothing. */
  @property({ type: Number }) ownStars = 0
  /**
   * Starts as a blank record instead of undefined, because `content` reads fields of it without a
   * check, even before the real course is assigned.
   */
  @property({ attribute: false }) course = Course.create()
  /**
   * Until a level is assigned, the view looks as it does to someone outside the course: with the
   * join button and without the learner's own rating.
   */
  @property({ attribute: false }) access: number = Access.none
  /** Undefined while loading. */
  @property({ attribute: false }) lessons?: readonly Topic[]
  /**
   * The `!` is only a promise to the type checker. Nothing here sets a default, so the owner has
   * to assign the listing, and likewise the talk below.
   */
  @property({ attribute: false }) members!: Listing<UserCourse>
  @property({ attribute: false }) talk!: Talk
  @property({ type: Number }) commentCount = 0

  /**
   * The 2 is the position of the members in the array that `content` builds, counted from 0.
   * Adding, removing or moving a page before them means changing this number too.
   */
  get showsMembers() {
    return this.selected === 2
  }

  /**
   * Builds the templates of all four pages on each render, whichever is selected. A `memberNum` of
   * 0 gives the plain word as the label instead of a count of nothing.
   */
  protected override content() {
    const { memberNum } = this.course
    return this.pages([
      { label: text('content'), icon: 'book', content: this.about() },
      { label: text('lesson'), icon: 'lesson', content: this.lessonList() },
      {
        label: memberNum ? counted(text('member'), memberNum) : text('member'),
        icon: 'friends',
        content: this.memberList(),
      },
      talkPage(this.talk, this.commentCount),
    ])
  }

  /**
   * Each fact is a pair of label and value, and a pair with an empty value is dropped together
   * with its label. The language is looked up by its id; an unknown id gives undefined, so that
   * row disappears too.
   */
  private about() {
    const { access, course } = this
    const { avatar, description, fromLang, name, ownerName, shortDescription } = course
    const language = languages.find(({ languageId }) => languageId === fromLang)?.languageName
    const facts = [
      [text('createdBy'), ownerName],
      [text('content'), shortDescription],
      [text('languageLabel'), language],
    ]
    return html`<app-cover .src=${avatar}></app-cover>
      ${access === Access.full ? this.joined() : this.joinButton()}
      <section class="card">
        <h2>${name}</h2>
        <dl>
          ${facts.map(([label, value]) => (value ? html`<dt>${label}</dt><dd>${value}</dd>` : nothing))}
          ${this.rating()}
        </dl>
        <app-markup .text=${description}></app-markup>
      </section>`
  }

  /**
   * Waiting changes the icon, look and text, but the button stays active: a click still sends
   * `join`, so a listener can receive it while a request is pending. The empty member list reuses
   * this button.
   */
  private joinButton() {
    const isWaiting = this.access === Access.waiting
    return html`<app-button
      icon=${isWaiting ? 'clock' : 'add'}
      look=${isWaiting ? 'secondary' : 'primary'}
      @click=${() => tell(this, 'join')}
      >${text(isWaiting ? 'awaitingApproval' : 'joinCourse')}</app-button
    >`
  }

  private joined() {
    return html`<p class="joined"><app-icon name="check"></app-icon>${text('joined')}</p>`
  }

  /**
   * Returns bare `dt` and `dd` pairs because `about` puts them inside its `dl`. With 20 votes and
   * waiting access only the average appears; with no votes and full access only the learner's own
   * stars do.
   */
  private rating() {
    const { vote, voteNum } = this.course
    const average = html`<dt>${text('ratingLabel')}</dt>
      <dd class="stars">${decimal(vote)} <app-stars .value=${vote}></app-stars> (${amount(voteNum)})</dd>`
    // The new value is read from the stars element when it reports a change. `ownStars` itself is
    // not written here, so the owner must assign it to keep both in step.
    const own = html`<dt class="whole">${text('yourRating')}</dt>
      <dd class="whole">
        <app-stars
          editable
          .value=${this.ownStars}
          @change=${(event: Event) => tell(this, 'rate', (event.target as Stars).value)}
        ></app-stars>
      </dd>`
    return html`${voteNum ? average : nothing}${this.access === Access.full ? own : nothing}`
  }

  private lessonList() {
    const { lessons } = this
    // Undefined means still loading and shows the dots; an empty array means loaded without
    // lessons and shows the message below. The two must stay distinct.
    if (!lessons) return html`<app-dots></app-dots>`
    if (!lessons.length)
      return html`<app-empty icon="lesson" text=${text('noLessons')}></app-empty>`
    // A lesson's number is its place in the array plus one, so the first gets 1. Reordering or
    // filtering `lessons` would renumber them.
    return html`<div class="lessons" role="list">
      ${lessons.map(
        (topic, position) =>
          html`<app-lesson-item role="listitem" .topic=${topic} .number=${position + 1}></app-lesson-item>`,
      )}
    </div>`
  }

  /**
   * The row function turns each membership into a person. `||` makes an empty name, not just a
   * missing one, fall back to the account, and `?.` allows for a membership without a user.
   * Someone still waiting shows that state in place of the last access.
   */
  private memberList() {
    return html`<app-listing
      card
      .listing=${this.members}
      .row=${({ lastAccess, status, user }: UserCourse) => {
        const person = Profile.create({ userId: user?.id, userName: user?.name || user?.account })
        const seen = labelled(text('lastAccess'), timeAgo(lastAccess))
        return html`<app-person
          .person=${person}
          text=${status === Access.waiting ? text('awaitingApproval') : seen}
        ></app-person>`
      }}
    >
      <app-empty icon="friends" text=${text('noMembers')}>
        ${this.access === Access.full ? nothing : this.joinButton()}
      </app-empty>
    </app-listing>`
  }

  /**
   * The inherited styles come first, so that rules of equal specificity below can override them.
   */
  static override styles = [
    PagedView.styles,
    css`
      .column > app-cover {
        border-radius: var(--radius-m);
      }
      .lessons {
        display: grid;
        gap: var(--space-4);
      }
      .card {
        padding: var(--space-4);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      h2 {
        margin: 0 0 var(--space-3);
        font-size: var(--text-xl);
        line-height: var(--line-tight);
      }
      dl {
        display: grid;
        grid-template-columns: auto minmax(0, 1fr);
        gap: var(--space-1) var(--space-4);
        align-items: center;
        margin: 0 0 var(--space-4);
        font-size: var(--text-s);
      }
      /* For large text on a small phone. */
      @container (max-width: 16rem) {
        dl {
          grid-template-columns: minmax(0, 1fr);
        }
      }
      dt {
        color: var(--color-text-soft);
      }
      dd {
        margin: 0;
        overflow-wrap: anywhere;
      }
      .whole {
        grid-column: 1 / -1;
      }
      .stars {
        display: flex;
        align-items: center;
        gap: var(--space-1);
      }
      /* On a phone on its side, the picture alone would fill the screen. */
      @media (max-height: 30rem) and (min-width: 34rem) {
        .column:has(> app-cover) {
          grid-template: auto 1fr / repeat(2, minmax(0, 1fr));
          align-items: start;
        }
        .column:has(> app-cover) .card {
          grid-area: 1 / 2 / span 2;
        }
      }
      .joined {
        display: flex;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        margin: 0;
        color: var(--color-action);
        font-weight: var(--weight-medium);
      }
    `,
  ]
}

/**
 * Gives calls such as `querySelector('app-course')` the right type; the decorator on the class
 * does the registration.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-course': CourseView
  }
}
