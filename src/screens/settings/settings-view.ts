/*
 * Shows the settings as a list and tells each wish for a change, without altering the settings
 * object. The activity saves the change and sets settings again, which renders the list anew. If
 * saving fails, the old values come back the same way, and the switches are built to follow them.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { live } from 'lit/directives/live.js'
import { AppConstants } from '../../../shared/basics/constants'
import type { UserSetting } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { languages } from '../../../shared/texts/languages'
import { notifications } from '../../device/notifications'
import { View } from '../../frame/view'
import '../../widgets/signs/icons'
import { list } from '../../widgets/layout/list'
import '../../widgets/layout/list-item'
import '../../widgets/controls/select'
import type { Select } from '../../widgets/controls/select'
import '../../widgets/controls/switch'
import { tell } from '../../widgets/tell'
import '../game/game-types'

/** The app's sounds, the learner's language and the daily reminder. */
@customElement('app-settings')
export class SettingsView extends View {
  /**
   * The data is the value wanted, not the current one: true for sound asks to turn it on. language
   * carries none, since the choice is made in a dialog.
   */
  declare readonly tells: View['tells'] & {
    sound: boolean
    openness: boolean
    reminder: boolean
    hour: number
    games: number[]
    language: undefined
  }

  /**
   * Must be set before content() runs, which reads it without a check.
   */
  @property({ attribute: false }) settings!: UserSetting

  protected override content() {
    const { hourPush, privacy, pushSetting, topicId, usingSound } = this.settings
    const hasReminder = pushSetting === AppConstants.pushOn
    // The ids are compared as strings, so a languageId of 3 matches a topicId of '3'. Without a
    // match the name stays empty, as Lit renders undefined as nothing.
    const language = languages.find(({ languageId }) => String(languageId) === topicId)
    // The hour can be chosen only while the reminder is on. Where notifications aren't available,
    // a plain item explains this in place of the switch.
    return html`<div class="list">
      <h2 class="said">${text('system')}</h2>
      ${this.switch('sound', usingSound === 1, text('soundEffects'), text('soundEffectsInApp'))}
      <app-list-item
        heading=${text('nativeLanguageLabel')}
        text=${text('yourNativeLanguage')}
        more
        @click=${() => tell(this, 'language')}
      >
        <b slot="end">${language?.languageName}</b>
      </app-list-item>
      <app-game-types
        .chosen=${this.settings.gameTypes}
        @game-types=${({ detail }: CustomEvent<number[]>) => tell(this, 'games', detail)}
      ></app-game-types>
      <h2 class="said">${text('profile')}</h2>
      ${this.switch('openness', privacy !== 0, text('visibleToOthers'), text('visibleToOthersHint'))}
      <h2 class="said">${text('notifications')}</h2>
      ${
        notifications.areHere
          ? html`${this.switch('reminder', hasReminder, text('dailyNotification'), text('dailyNotificationHint'))}
              ${hasReminder ? this.hours(hourPush) : nothing}`
          : html`<app-list-item
              still
              heading=${text('dailyNotification')}
              text=${text('onlyInPhoneApp')}
            ></app-list-item>`
      }
    </div>`
  }

  /**
   * The name doubles as the tell, so it must be one of the boolean ones in tells.
   */
  private switch(
    name: 'sound' | 'openness' | 'reminder',
    isOn: boolean,
    heading: string,
    hint: string,
  ) {
    // live() compares with the switch's actual state instead of the last rendered value. Say the
    // sound is on, the learner turns it off and saving fails: isOn is true as before, and without
    // live() Lit would see no difference and leave the switch off. The tell uses !isOn, the
    // opposite of the stored setting.
    return html`<app-switch .checked=${live(isOn)} @change=${() => tell(this, name, !isOn)}>
      <span><span class="heading">${heading}</span><small>${hint}</small></span>
    </app-switch>`
  }

  /**
   * Inside the template, hours without this is the list of options at the end of the module, not
   * this method.
   */
  private hours(selected: number) {
    return html`<app-select
      label=${text('time')}
      .options=${hours}
      .value=${selected}
      @change=${(event: Event) => tell(this, 'hour', (event.target as Select).value!)}
      ><app-icon name="clock"></app-icon
    ></app-select>`
  }

  static override styles = [
    View.styles,
    list,
    css`
      app-game-types,
      app-switch,
      app-select {
        padding: var(--space-2) var(--space-4);
        background: var(--color-surface);
      }
      .heading {
        display: block;
        font-weight: var(--weight-medium);
      }
      small {
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      b {
        color: var(--color-action);
        font-weight: var(--weight-medium);
      }
      app-icon {
        color: var(--color-text-soft);
      }
    `,
  ]
}

/**
 * May stand below the class, because it is read only when the view renders, after the module has
 * run.
 */
const hours = Array.from({ length: 24 }, (_, hour) => {
  // Keeps the 24-hour number and adds the half of the day: 9 gives 09:00 AM, 12 gives 12:00 PM and
  // 18 gives 18:00 PM.
  const name = `${String(hour).padStart(2, '0')}:00 ${hour < 12 ? 'AM' : 'PM'}`
  // as const keeps a pair of number and string; otherwise the type would be an array mixing both.
  return [hour, name] as const
})

/**
 * Lets createElement and querySelector return the right type for this tag.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-settings': SettingsView
  }
}
