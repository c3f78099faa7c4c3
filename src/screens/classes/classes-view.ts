/*
 * Lays out the classes screen: a strip of news, a category selection and the course cards, all
 * inside a refresher. The activity sets the properties, and the learner's choices go back to it
 * through tell(), upon which it fills in new properties. During a search the news and the
 * selection give way to the results.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Course, News } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { cardScreen, View } from '../../frame/view'
import '../../widgets/controls/button'
import '../../widgets/layout/message'
import '../../widgets/layout/refresher'
import type { Refresher } from '../../widgets/layout/refresher'
import '../../widgets/controls/select'
import type { Select } from '../../widgets/controls/select'
import { tell } from '../../widgets/tell'
import './course-item'
import type { CourseItem } from './course-item'
import './cover'

/** The courses of a category, below pictures of the latest news. */
@customElement('app-classes')
export class ClassesView extends View {
  /**
   * Joins the events of the course items and the refresher to the three that this class tells
   * itself, since content() adds no handlers for the events of those children.
   */
  declare readonly tells: View['tells'] &
    CourseItem['tells'] &
    Refresher['tells'] & { category: number; article: News; 'all-news': undefined }

  override heading = text('classes')
  override searchFor = text('searchCourses')
  @property({ attribute: false }) news: readonly News[] = []
  /** The names of the categories. The selection is hidden if there is only one. */
  @property({ attribute: false }) categories: readonly string[] = []
  /**
   * A position in categories, not an id; the options of the selection use the same positions as
   * values.
   */
  @property({ type: Number }) category = 0
  @property({ attribute: false }) courses: readonly Course[] = []
  /**
   * Matched by object identity, so it must hold the very objects that are in courses; an equal
   * copy would not be marked as joined.
   */
  @property({ attribute: false }) joined: ReadonlySet<Course> = new Set()
  /** Whether the courses are the results of a search, which are shown alone. */
  @property({ type: Boolean }) isSearch = false

  /**
   * The news section is left out without articles, so no heading stands above an empty strip. An
   * empty category and a search without results lead to the same message.
   */
  protected override content() {
    const { categories, courses, isSearch, news } = this
    return html`<app-refresher>
      <div class="column">
        ${news.length && !isSearch ? this.slider(news) : nothing}
        ${
          categories.length > 1 && !isSearch
            ? html`<app-select
                label=${text('allCourses')}
                .options=${categories.map((name, position) => [position, name] as const)}
                .value=${this.category}
                @change=${(event: Event) => tell(this, 'category', (event.target as Select).value!)}
                ><h2>${text('classes')}</h2></app-select
              >`
            : nothing
        }
        ${
          courses.length
            ? html`<div class="courses" role="list">
                ${courses.map(
                  course => html`<app-course-item
                    role="listitem"
                    .course=${course}
                    ?joined=${this.joined.has(course)}
                  ></app-course-item>`,
                )}
              </div>`
            : html`<app-empty icon="lesson" text=${text('noCourses')}></app-empty>`
        }
      </div>
    </app-refresher>`
  }

  /**
   * Each slide is a button that tells the whole article, so the listener needs no lookup by
   * position.
   */
  private slider(news: readonly News[]) {
    return html`<section aria-label=${text('news')}>
      <div class="title">
        <h2>${text('news')}</h2>
        <app-button look="plain" @click=${() => tell(this, 'all-news')}>${text('showMore')}</app-button>
      </div>
      <div class="slides">
        ${news.map(
          article => html`<button @click=${() => tell(this, 'article', article)}>
            <app-cover .src=${article.avatarUrl}></app-cover>
            <span>${article.title}</span>
          </button>`,
        )}
      </div>
    </section>`
  }

  /**
   * In a narrow container the slides reach over the column's side margins, and at 88% width part
   * of the next one is visible. From 36rem of container width, two slides and one gap fill the
   * row: with 600px and a gap of 12px, each is (600 - 12) / 2 = 294px wide. The rule for an only
   * child is repeated there, because its higher specificity would otherwise keep a single slide at
   * 100%.
   */
  static override styles = [
    View.styles,
    cardScreen,
    css`
      .column {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        gap: var(--space-3);
      }
      .courses {
        display: grid;
        grid-template-columns: repeat(var(--card-columns), minmax(0, 1fr));
        gap: var(--space-3);
      }
      h2 {
        margin: 0;
        font-size: var(--text-l);
      }
      .title {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        justify-content: space-between;
        min-height: var(--touch);
      }
      .title app-button {
        margin-right: calc(-1 * var(--space-4));
      }
      .slides {
        display: flex;
        gap: var(--space-3);
        margin: 0 calc(-1 * var(--space-4));
        padding: 2px var(--space-4) var(--space-2);
        overflow: auto hidden;
        scroll-padding: 0 var(--space-4);
        scroll-snap-type: x mandatory;
        scrollbar-width: none;
      }
      .slides::-webkit-scrollbar {
        display: none;
      }
      .slides button {
        display: flex;
        flex: 0 0 88%;
        flex-direction: column;
        overflow: hidden;
        border-radius: var(--radius-m);
        scroll-snap-align: start;
        box-shadow: var(--shadow-1);
      }
      .slides button:only-child {
        flex-basis: 100%;
      }
      /* Side by side, as far as they fit. */
      @container (min-width: 36rem) {
        .slides {
          margin: 0;
          padding-inline: 2px;
          scroll-padding: 0 2px;
        }
        .slides button,
        .slides button:only-child {
          flex-basis: calc((100% - var(--space-3)) / 2);
        }
      }
      .slides app-cover {
        flex: none;
        aspect-ratio: 16 / 9;
      }
      .slides span {
        flex: 1 0 auto;
        padding: var(--space-3) var(--space-4);
        background: var(--color-surface);
        font-weight: var(--weight-medium);
        line-height: var(--line-tight);
      }
    `,
  ]
}

/**
 * Only for the type checker: gives createElement and querySelector the right class for this tag
 * name.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-classes': ClassesView
  }
}
