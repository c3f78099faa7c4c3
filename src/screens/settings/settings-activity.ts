/*
 * Connects the settings view with the learner's stored settings. Each tell of the view becomes a
 * partial change that goes through change(), which saves it and then fills the view again from
 * settings(). The view therefore shows what is stored, not what was clicked. A new language may
 * also need a reload of the page.
 */
import { AppConstants } from '../../../shared/basics/constants'
import { speaking } from '../../../shared/learning/settings'
import { UserSetting } from '../../../shared/records'
import { language, messagesOf, text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import { attempt } from '../../core/ui'
import { nativeLanguages } from '../../data/content/languages'
import { learner } from '../../data/learner/learner'
import { notifications } from '../../device/notifications'
import { Activity } from '../../frame/activity'
import { showAlert } from '../../widgets/dialogs/alert'
import { LanguagePicker } from '../../widgets/dialogs/language-picker'
import { fill } from '../../widgets/tell'
import { SettingsView } from './settings-view'

/** The app's settings. Each change is saved immediately. */
export class SettingsActivity extends Activity<'settings'> {
  readonly view = new SettingsView()

  protected override bindEvents() {
    super.bindEvents()
    // The view has no settings of its own to start with, so it gets them here.
    this.show()
    // Switches tell booleans, while the record keeps 1 and 0.
    this.when('sound', isOn => this.change({ usingSound: isOn ? 1 : 0 }))
    this.when('openness', isOpen => this.change({ privacy: isOpen ? 1 : 0 }))
    this.when('reminder', isOn => this.remind(isOn))
    this.when('hour', hourPush => this.change({ hourPush }))
    this.when('games', gameTypes => this.change({ gameTypes }))
    this.when('language', () => this.chooseLanguage())
    this.onOtherData(() => this.show())
  }

  /**
   * Lit ignores a property that is set to the identical object, so the view gets a copy rather
   * than settings() itself.
   */
  private show() {
    this.view.heading = text('setting')
    this.view.settings = UserSetting.copy(settings())
  }

  /** Returns whether the change was saved. If not, the view shows the old setting again. */
  private async change(changes: Partial<UserSetting>): Promise<boolean> {
    const isStored = await attempt(() => learner().settings.change(changes))
    // Runs after a failure too, which is what turns a switch back.
    this.show()
    return isStored
  }

  /**
   * The permission is asked for without waiting, and a failure is only logged: the setting is
   * saved whatever the answer.
   */
  private remind(isOn: boolean) {
    if (isOn) notifications.askPermission(true).catch(console.warn)
    return this.change({ pushSetting: isOn ? AppConstants.pushOn : AppConstants.pushOff })
  }

  private async chooseLanguage() {
    const question = { ...nativeLanguages(), current: settings().nativeLangId }
    const chosen = await fill(new LanguagePicker(), { question, action: text('save') }).show()
    // Closing the picker or choosing the current language changes nothing.
    if (!chosen || chosen.languageId === settings().nativeLangId) return
    const { languageId } = chosen
    const changes = speaking(languageId)
    // Must be read before the change, which may alter what language() returns.
    const before = language()
    // The change is saved first, and only then are the texts compared. Two native languages that
    // share the same messages need no reload.
    if (!(await this.change(changes)) || messagesOf(languageId) === before) return
    await showAlert({
      title: text('notifications'),
      text: text('restartForLanguage'),
      buttons: [text('ok')],
      insist: true,
    })
    // Texts already looked up, such as headings kept in fields, change only with a fresh start.
    location.reload()
  }
}
