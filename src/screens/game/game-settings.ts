/*
 * A sheet of game settings with two pages: the general options first, and the colours after a tap
 * on the theme button. Nearly every control goes through `change`, which replaces the current
 * setting with a changed copy and tells listeners about it. The choice to study new cards first is
 * the exception, as it is stored separately at once. The sheet itself doesn't save the setting;
 * whoever opened it reads `setting` after it closes.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import { usualColors } from '../../../shared/learning/settings'
import { UserSetting } from '../../../shared/records'
import { usableFont } from '../../../shared/records/repairs'
import { text } from '../../../shared/texts'
import { questionCount, questionCounts } from '../../games/asking/options'
import { newCardsFirst } from '../../games/browsing/new-cards'
import '../../widgets/controls/button'
import { labelledControl } from '../../widgets/controls/controls'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/controls/select'
import type { Select } from '../../widgets/controls/select'
import '../../widgets/controls/switch'
import { tell } from '../../widgets/tell'
import { gameChoice, soundSwitches } from './common-settings'

/** The settings for games. Fires an event for each change, so that the game can show it at once. */
@customElement('app-game-settings')
export class GameSettings extends Dialog {
  declare readonly tells: { setting: UserSetting }

  override heading = text('setting')
  /**
   * Must remain the same object as long as nothing is changed, since the game compares it by
   * identity with the one it passed in to see whether there is anything to save.
   */
  @property({ attribute: false }) setting!: UserSetting
  /** Whether the games can be chosen, which isn't so for the study game, passages and tests. */
  @property({ type: Boolean }) hasGames = false
  /**
   * Switches `content` to the colours. Nothing in this class sets it back, so the options return
   * only with a new dialog.
   */
  @state() private showsTheme = false
  @state() private newFirst = false

  protected override look = 'sheet' as const

  /**
   * The stored choice is read asynchronously, so the switch is first drawn as off and corrected by
   * a second render once the value arrives.
   */
  protected override async firstUpdated() {
    this.newFirst = await newCardsFirst.get()
  }

  protected override content() {
    return this.showsTheme ? this.theme() : this.options()
  }

  private options() {
    const { setting } = this
    const fonts = [
      [1.5, text('sizeSmall')],
      [2, text('defaultOption')],
      [2.5, text('sizeLarge')],
      [3, text('sizeHuge')],
    ] as const
    const speeds = [
      [0, text('speedSlow')],
      [1, text('defaultOption')],
      [2, text('speedFast')],
    ] as const
    // The count select needs one of the offered values, so it takes the last one that isn't above
    // the current count. If 10, 20 and 30 were offered, a count of 25 would select 20. If all were
    // larger, nothing would be selected.
    return html`
      ${this.hasGames ? gameChoice(setting, this.change) : nothing}
      ${
        EditionConfig.letsChooseCount
          ? this.select(
              html`${text('numberOfQuestions')}<small>${text('forEachPractice')}</small>`,
              questionCounts.map(count => [count, String(count)] as const),
              questionCounts.findLast(count => count <= questionCount(setting)),
              numberQuestion => this.change({ numberQuestion }),
            )
          : nothing
      }
      ${this.select(html`${text('fontSize')}`, fonts, usableFont(setting.gameFont), gameFont =>
        this.change({ gameFont }),
      )}
      ${this.select(html`${text('voiceSpeed')}`, speeds, setting.voiceSpeed, voiceSpeed =>
        this.change({ voiceSpeed }),
      )}
      ${
        this.hasGames
          ? html`<app-switch
              ?checked=${this.newFirst}
              @change=${() => {
                this.newFirst = !this.newFirst
                void newCardsFirst.set(this.newFirst)
              }}
              >${text('studyNewFirst')}</app-switch
            >`
          : nothing
      }
      ${soundSwitches(setting, this.change)}
      <app-button
        look="secondary"
        icon="theme"
        @click=${() => {
          this.showsTheme = true
        }}
        >${text('themeSetting')}</app-button
      >
    `
  }

  private theme() {
    const { cardColor, cardBackground } = this.setting
    // Only the stored colours are put in lower case, so `usualColors` has to be written that way
    // for the match. Both must match for the button to be disabled; one changed colour is enough
    // to enable it.
    const isUsual =
      cardColor.toLowerCase() === usualColors.cardColor &&
      cardBackground.toLowerCase() === usualColors.cardBackground
    return html`
      ${this.color(text('textColor'), cardColor, color => this.change({ cardColor: color }))}
      ${this.color(text('backgroundColor'), cardBackground, color => this.change({ cardBackground: color }))}
      <app-button look="secondary" ?disabled=${isUsual} @click=${() => this.change(usualColors)}
        >${text('defaultStyle')}</app-button
      >
    `
  }

  /**
   * Takes pairs of value and label, and passes on the chosen value as a number, so callers only
   * name the field that it belongs to.
   */
  private select(
    label: unknown,
    options: readonly (readonly [value: number, label: string])[],
    selected: number | undefined,
    choose: (value: number) => void,
  ) {
    return html`<app-select
      .options=${options}
      .value=${selected}
      @change=${(event: Event) => choose((event.target as Select).value!)}
      >${label}</app-select
    >`
  }

  /**
   * Listens to `input` rather than `change`, so colours are reported while the learner is still
   * moving through the picker, and the game behind can follow.
   */
  private color(label: string, value: string, choose: (color: string) => void) {
    return html`<label>
      <span>${label}</span>
      <input type="color" .value=${value} @input=${(event: Event) => choose((event.target as HTMLInputElement).value)} />
    </label>`
  }

  /**
   * An arrow function in a field, because it is handed to `gameChoice` and `soundSwitches` as a
   * bare callback and would lose `this` as a method.
   */
  private readonly change = (changes: Partial<UserSetting>) => {
    // The copy leaves the opener's object untouched. It is assigned before the event is fired, so
    // listeners and later readers of `setting` get the same object.
    this.setting = UserSetting.copy(this.setting, changes)
    tell(this, 'setting', this.setting)
  }

  static override styles = [
    Dialog.styles,
    labelledControl,
    css`
      .content {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        gap: var(--space-2);
        padding-bottom: calc(var(--space-5) + var(--safe-bottom));
      }
      small {
        display: block;
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      input {
        width: 72px;
        height: var(--touch);
        padding: 4px;
        border: 1px solid var(--color-control);
        border-radius: var(--radius-m);
        background: var(--color-surface);
      }
      app-button {
        margin-top: var(--space-2);
      }
    `,
  ]
}
