/*
 * Shows the study settings in a sheet and saves them after it is closed. The dialog works on a
 * draft in `setting`: every control reports a partial change to `change`, which puts a new object
 * in its place and so renders the rows again. `changeStudyOptions` keeps the object from before
 * and compares it with the draft at the end.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import { UserSetting } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import { attempt } from '../../core/ui'
import { learner } from '../../data/learner/learner'
import { changesBetween } from '../../data/learner/settings'
import { questionCount, questionCounts } from '../../games/asking/options'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/layout/list-item'
import { chooseOption } from '../../widgets/dialogs/option-sheet'
import { fill } from '../../widgets/tell'
import { gameChoice, soundSwitches } from '../game/common-settings'

/**
 * Edits the learner's study settings. They are saved once, when the dialog closes. For a test, the games
 * can't be chosen.
 */
export async function changeStudyOptions({ isTest = false } = {}) {
  const before = settings()
  const dialog = fill(new StudyOptions(), { setting: before, hasGames: !isTest })
  await dialog.show()
  const changes = changesBetween(before, dialog.setting)
  // Comparing by identity is enough, because `change` never alters the object it was given and
  // keeps it if nothing differs. Changing a setting in place would break both this check and
  // `changesBetween`.
  if (dialog.setting !== before) await attempt(() => learner().settings.change(changes))
}

@customElement('app-study-options')
export class StudyOptions extends Dialog {
  override heading = text('setting')
  @property({ attribute: false }) setting!: UserSetting
  @property({ type: Boolean }) hasGames = true

  protected override look = 'sheet' as const

  protected override content() {
    const { setting } = this
    return html`
      ${this.hasGames ? gameChoice(setting, this.change) : nothing}
      ${
        EditionConfig.letsChooseCount
          ? html`<app-list-item
        heading=${text('numberOfQuestions')}
        text=${text('forEachPractice')}
        more
        @click=${this.chooseCount}
      >
        <b>${questionCount(setting)}</b>
      </app-list-item>`
          : nothing
      }
      <app-list-item
        heading=${text('questionPriority')}
        text=${text('questionPriorityHint')}
        more
        @click=${this.choosePriority}
      >
        <b>${priorities()[setting.studyOrder]}</b>
      </app-list-item>
      ${soundSwitches(setting, this.change)}
    `
  }

  private async chooseCount() {
    // The option sheet works with positions, not counts. With counts of 5, 10 and 20 and 10 in
    // use, `selected` is 1, and choosing the last gives 2, hence 20.
    const selected = questionCounts.indexOf(questionCount(this.setting))
    const chosen = await chooseOption({
      title: text('numberOfQuestions'),
      options: questionCounts.map(String),
      selected,
    })
    // The first option has index 0, so only `undefined` may count as no choice.
    if (chosen !== undefined) this.change({ numberQuestion: questionCounts[chosen] })
  }

  /**
   * No conversion is needed here, since `studyOrder` is itself the position in `priorities`.
   */
  private async choosePriority() {
    const studyOrder = await chooseOption({
      title: text('questionPriority'),
      options: priorities(),
      selected: this.setting.studyOrder,
    })
    if (studyOrder !== undefined) this.change({ studyOrder })
  }

  /**
   * An arrow function, since it is handed to `gameChoice` and `soundSwitches` and would otherwise
   * lose `this`.
   */
  private readonly change = (changes: Partial<UserSetting>) => {
    const next = UserSetting.copy(this.setting, changes)
    if (JSON.stringify(next) !== JSON.stringify(this.setting)) this.setting = next
  }

  static override styles = [
    Dialog.styles,
    css`
      .content {
        padding: 0 var(--space-2) calc(var(--space-4) + var(--safe-bottom));
      }
      small {
        display: block;
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      b {
        color: var(--color-action);
      }
      app-game-types,
      app-switch {
        padding: var(--space-2) var(--space-4);
      }
    `,
  ]
}

/**
 * The positions are stored as `studyOrder`: 0 for new questions first, 1 for incorrect ones.
 * Reordering the texts would change the meaning of saved settings.
 */
const priorities = () => [text('newFirst'), text('incorrectFirst')]

declare global {
  interface HTMLElementTagNameMap {
    'app-study-options': StudyOptions
  }
}
