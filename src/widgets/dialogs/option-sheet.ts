/*
 * Lets the user pick one entry from a sheet of buttons, either as a plain choice or as an action
 * to run. `offerActions` builds on `chooseOption`, which creates a new `OptionSheet` for each call
 * and returns what its `show` gives. A tap hands the position of its button to `hide`, and this
 * index is the only link back to the caller's array.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { Dialog } from './dialog'
import '../signs/icons'
import type { IconName } from '../signs/icons'
import { fill } from '../tell'

export interface Option {
  label: string
  icon?: IconName
  /** For actions that delete something. */
  danger?: boolean
}

export interface OptionSheetOptions {
  /** Also tells screen readers what the sheet is about. */
  title: string
  options: (Option | string)[]
  /** The index of the current option. */
  selected?: number
  /** Closes the sheet when it is aborted. */
  signal?: AbortSignal
}

/** Shows the options in a sheet. Returns the index of the chosen one, or nothing. */
export function chooseOption({ title, options, selected, signal }: OptionSheetOptions) {
  const sheet = new OptionSheet()
  fill(sheet, { heading: title, options, selected })
  // Hides the sheet without an index, unlike a tap, so no option counts as chosen.
  signal?.addEventListener('abort', () => sheet.hide())
  return sheet.show()
}

export interface Action extends Option {
  run(): unknown
}

/** Shows a sheet of actions and runs the chosen one. Actions that are `false` are left out. */
export async function offerActions(title: string, all: readonly (Action | false)[]) {
  // Filtered before the sheet opens, because the index counts the rows that are shown. From `[a,
  // false, b]` the sheet shows a and b; a tap on b gives 1, which is b in `actions` but `false` in
  // `all`.
  const actions = all.filter(action => action !== false)
  const chosen = await chooseOption({ title, options: actions })
  // Compared with `undefined`, since the first action has the index 0, which is falsy. The result
  // of `run` is awaited, so a caller can wait for the action and also gets its error.
  if (chosen !== undefined) await actions[chosen]?.run()
}

@customElement('app-option-sheet')
export class OptionSheet extends Dialog<number> {
  @property({ attribute: false }) options: (Option | string)[] = []
  @property({ type: Number }) selected?: number

  protected override look = 'sheet' as const
  protected override hasCloseButton = false

  protected override content() {
    return this.options.map((given, position) => {
      // Plain strings become options with just a label, so the template below handles one shape.
      const option = typeof given === 'string' ? { label: given } : given
      const selected = position === this.selected
      // `nothing` leaves `aria-current` out altogether. The value "false" would still match the
      // `[aria-current]` styles and mark every row as the current one.
      return html`<button
        class=${option.danger ? 'danger' : ''}
        aria-current=${selected || nothing}
        ?autofocus=${selected}
        @click=${() => this.hide(position)}
      >
        ${option.icon && html`<app-icon name=${option.icon}></app-icon>`}
        <span>${option.label}</span>
        ${selected ? html`<app-icon name="check"></app-icon>` : nothing}
      </button>`
    })
  }

  /**
   * The shared styles come first, so that the rules here win where both are equally specific.
   */
  static override styles = [
    Dialog.styles,
    css`
      .content {
        padding: var(--space-2) var(--space-2) calc(var(--space-3) + var(--safe-bottom));
      }
      .content button {
        display: flex;
        align-items: center;
        gap: var(--space-4);
        width: 100%;
        min-height: 52px;
        padding: var(--space-2) var(--space-4);
        border-radius: var(--radius-m);
        line-height: var(--line-tight);
      }
      button:active {
        background: var(--color-sunken);
      }
      span {
        flex: 1;
        min-width: 0;
        overflow-wrap: anywhere;
      }
      app-icon {
        color: var(--color-text-soft);
      }
      [aria-current] {
        color: var(--color-action);
        font-weight: var(--weight-bold);
      }
      [aria-current] app-icon {
        color: inherit;
      }
      .danger,
      .danger app-icon {
        color: var(--color-wrong-text);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-option-sheet': OptionSheet
  }
}
