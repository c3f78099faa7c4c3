/*
 * Renders either a search form or a list of found sets, depending on whether results are present,
 * with a footer for the import. The form and the ticks change the view's own state; searching,
 * previewing, importing and checking are sent out as events for the activity to handle. The
 * activity answers by setting properties such as results, failed and running. Objects and sets in
 * these properties are replaced and not changed in place, because Lit compares them by identity.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import type { Topic } from '../../../shared/records'
import { SetSource } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { counted, outOf, text } from '../../../shared/texts'
import type { ImportStep, OutsideSource, SetSearch } from '../../data/content/card-sets'
import { View } from '../../frame/view'
import '../../widgets/controls/button'
import type { ButtonState } from '../../widgets/controls/button'
import '../../widgets/controls/checkbox'
import { list } from '../../widgets/layout/list'
import '../../widgets/layout/list-item'
import '../../widgets/signs/progress-bar'
import '../../widgets/controls/segments'
import type { Segments } from '../../widgets/controls/segments'
import '../../widgets/controls/select'
import '../../widgets/controls/switch'
import { tell } from '../../widgets/tell'
import '../../widgets/controls/text-field'

/** Searches for card sets and shows the results. */
@customElement('app-import')
export class ImportView extends View {
  /**
   * Extends the events of the base class. The entries with a topic carry the set that was tapped;
   * the others carry nothing, as the listener reads the search and the choice from the view.
   */
  declare readonly tells: View['tells'] & {
    'look-for': undefined
    preview: Topic
    check: Topic
    import: undefined
    'account-help': undefined
  }

  /**
   * While this is empty, the form leaves out the selection of sources and searches the app's own
   * sets.
   */
  @property({ attribute: false }) outside: readonly OutsideSource[] = []
  /**
   * Kept while results are shown, since previews and imports need the source from it, and the form
   * is filled from it again on the way back.
   */
  @property({ attribute: false }) search: SetSearch = {
    words: '',
    source: SetSource.here,
    byAccount: false,
  }
  /** Sets that wait for approval; only for administrators. */
  @property({ attribute: false }) waitingSets: readonly Topic[] = []
  @property({ type: Boolean }) includePrivate = false
  /**
   * The state of the search button; the activity sets it and starts no new search while it is
   * 'busy'.
   */
  @property() searching: ButtonState = 'idle'

  /**
   * Undefined shows the form. The activity never sets an empty list, because a search without
   * finds stays on the form.
   */
  @property({ attribute: false }) results?: readonly Topic[]
  /**
   * Holds the imported ids and not the sets, so it can be compared with failed.
   */
  @property({ attribute: false }) chosen: ReadonlySet<Id> = new Set()
  @property({ attribute: false }) failed: ReadonlySet<Id> = new Set()
  /**
   * Set while an import runs. It locks the checkboxes and replaces the import button with the
   * progress.
   */
  @property({ attribute: false }) running?: ImportStep
  /** The set that the learner has opened last. */
  @property({ attribute: false }) opened?: Topic

  /** The selected service. */
  get source() {
    // Undefined when the selected source isn't one of the outside services, as with the app's own
    // sets. The options for access are then left out.
    return this.outside.find(({ code }) => code === this.search.source)
  }

  protected override content() {
    return this.results ? this.found(this.results) : this.form()
  }

  private form() {
    // The same form serves two purposes: a search by keyword, or the import of an account's sets.
    // byAccount changes the labels and the icon, while the words go into the same field.
    const { byAccount, words } = this.search
    return html`<div class="form">
      <p>${text('importHint')}</p>
      ${this.outside.length ? this.sources() : nothing}
      <app-text-field
        type="search"
        label=${text(byAccount ? 'account' : 'keyword')}
        .value=${words}
        @input=${(event: Event) => this.change({ words: (event.target as HTMLInputElement).value })}
        @enter=${() => tell(this, 'look-for')}
      ></app-text-field>
      ${this.access()}
      <app-button
        icon=${byAccount ? 'download' : 'search'}
        state=${this.searching}
        @click=${() => tell(this, 'look-for')}
        >${text(byAccount ? 'importLabel' : 'search')}</app-button
      >
    </div>
    ${this.waitingSets.length ? this.toCheck() : nothing}`
  }

  private toCheck() {
    return html`<h2>${text('waitingSets')}</h2>
      <div class="list" role="list">
        ${this.waitingSets.map(
          set => html`<app-list-item
            more
            icon="cards"
            heading=${set.name}
            text=${set.userName}
            @click=${() => tell(this, 'check', set)}
          ></app-list-item>`,
        )}
      </div>`
  }

  /**
   * Rendered only when there is at least one outside service, which the change handler relies on
   * when it takes the first one.
   */
  private sources() {
    const { byAccount, source } = this.search
    // The app's own sets can be searched by keyword but not by account, so they are no option
    // there. That is why a change of the mode also resets the source: to the first outside service
    // for accounts, to the app's own sets for keywords.
    const here = byAccount ? [] : [[SetSource.here, EditionConfig.appName] as const]
    const options = [...here, ...this.outside.map(({ code, name }) => [code, name] as const)]
    return html`<app-segments
        label=${text('importLabel')}
        .options=${[[false, text('search')], [true, text('importLabel')]]}
        .value=${byAccount}
        @change=${(event: Event) => {
          const byAccount = (event.target as Segments<boolean>).value!
          this.change({ byAccount, source: byAccount ? this.outside[0]!.code : SetSource.here })
        }}
      ></app-segments>
      <app-segments
        label=${text('selectImportSource')}
        .options=${options}
        .value=${source}
        @change=${(event: Event) =>
          this.change({ source: (event.target as Segments<number>).value! })}
      ></app-segments>`
  }

  /** The options for searching the sets of one account. */
  private access() {
    // One service gets a button for help in place of the switch, even if it has a sign-in page.
    // The activity makes the same exception when it decides whether to ask for access.
    const { source } = this
    if (source?.code === SetSource.courseHero) {
      return html`<app-button look="plain" icon="help" @click=${() => tell(this, 'account-help')}
        >${text('courseHeroProblem')}</app-button
      >`
    }
    if (!source?.signInPage) return nothing
    return html`<app-switch
      .checked=${this.includePrivate}
      @change=${() => {
        this.includePrivate = !this.includePrivate
      }}
      >${text('includePrivateCards')}</app-switch
    >`
  }

  /**
   * Merges into a new object, so that fields which aren't named stay as they are and Lit renders
   * again.
   */
  private change(changes: Partial<SetSearch>) {
    this.search = { ...this.search, ...changes }
  }

  private found(results: readonly Topic[]) {
    const { chosen } = this
    const ids = results.map(({ importedId }) => importedId!)
    // Derived from the choice in each render, so ticking the last single set also ticks the box
    // for all.
    const isAll = ids.every(id => chosen.has(id))
    // Clears the choice if all sets are chosen, else chooses all. It uses isAll as it was at the
    // render, so a second call before the next render ends in the same choice and doesn't undo the
    // first.
    const chooseAll = () => {
      if (!this.running) this.chosen = new Set(isAll ? [] : ids)
    }
    return html`<div class="list" role="list">
      <app-list-item heading=${text('selectAll')} @click=${chooseAll}>
        <app-checkbox
          slot="end"
          label=${text('selectAll')}
          .checked=${isAll}
          ?disabled=${!!this.running}
          @change=${chooseAll}
        ></app-checkbox>
      </app-list-item>
      ${results.map(set => this.row(set))}
    </div>`
  }

  /**
   * A tap on the row opens the preview, while the checkbox changes the choice. A set can carry
   * both marks, for being newer and for a failed import.
   */
  private row(set: Topic) {
    const { importedId: id, isNewer, name, totalCardNum, userName } = set
    // Left out for sets without a user name, so that the card count doesn't end in a dash.
    const by = userName ? ` - ${text('createdBy')} ${userName}` : ''
    return html`<app-list-item
      icon="cards"
      heading=${name}
      text="${text('cardCount', totalCardNum)}${by}"
      ?current=${set === this.opened}
      @click=${() => tell(this, 'preview', set)}
    >
      ${isNewer ? html`<small class="newer">${text('newerSet')}</small>` : nothing}
      ${this.failed.has(id!) ? html`<small class="failed">${text('notImported')}</small>` : nothing}
      <app-checkbox
        slot="end"
        label=${name}
        .checked=${this.chosen.has(id!)}
        ?disabled=${!!this.running}
        @change=${() => this.toggle(id!)}
      ></app-checkbox>
    </app-list-item>`
  }

  private toggle(id: Id) {
    const chosen = new Set(this.chosen)
    // delete returns false if the id wasn't in the set, and only then is it added. Working on a
    // copy keeps the former set intact, which the activity may share between chosen and failed.
    if (!chosen.delete(id)) chosen.add(id)
    this.chosen = chosen
  }

  protected override footer() {
    const { chosen, running } = this
    // Comes before the check of the results, so a running import shows its progress on the search
    // form too.
    if (running) {
      const { set, position, count } = running
      const place = outOf(position, count)
      // The position counts from 1 and the set under way isn't counted as finished: at set 3 of 5
      // the bar stands at 40 percent, at the first one at 0.
      return html`<div class="running" role="status">
        ${text('importingSet', set.name, place)}
        <app-progress-bar value=${((position - 1) / count) * 100}></app-progress-bar>
      </div>`
    }
    // From here on at least one set is chosen; every would be true for an empty choice and offer
    // to try again.
    if (!this.results || !chosen.size) return nothing
    // With A and B failed, a choice of A alone offers to try again. Once C, which hasn't failed,
    // is ticked as well, the usual label with the count 2 or more returns.
    const isAgain = [...chosen].every(id => this.failed.has(id))
    return html`<app-button icon="download" @click=${() => tell(this, 'import')}
      >${isAgain ? text('tryAgain') : counted(text('importLabel'), chosen.size)}</app-button
    >`
  }

  /**
   * The base styles come first so that the rules here win at equal weight.
   */
  static override styles = [
    View.styles,
    list,
    css`
      .form {
        display: grid;
        gap: var(--space-4);
        padding: var(--space-5) var(--space-4);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      p {
        margin: 0;
        color: var(--color-text-soft);
      }
      h2 {
        margin: var(--space-5) auto var(--space-3);
        font-size: var(--text-m);
      }
      .failed {
        color: var(--color-wrong-text);
      }
      .newer {
        color: var(--color-right-text);
      }
      footer > * {
        display: block;
        max-width: var(--page-width);
        margin: 0 auto;
      }
      .running {
        display: grid;
        gap: var(--space-2);
        overflow-wrap: anywhere;
      }
    `,
  ]
}

/**
 * Ties the tag name to the class for typed DOM calls.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-import': ImportView
  }
}
