import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { live } from 'lit/directives/live.js'
import { View } from '../../frame/view'
import { AppConstants } from '../../model/edition'
import type { UserSetting } from '../../model/records'
import { text } from '../../texts'
import { languages } from '../../texts/languages'
import '../../widgets/icons'
import { list } from '../../widgets/list'
import '../../widgets/list-item'
import '../../widgets/switch'
import { tell } from '../../widgets/tell'

/** The app's sounds, the learner's language and the daily reminder. */
@customElement('app-settings')
export class SettingsView extends View {
  declare readonly tells: View['tells'] & {
    sound: boolean
    reminder: boolean
    hour: number
    language: undefined
  }

  @property({ attribute: false }) settings!: UserSetting

  protected override content() {
    const { hourPush, pushSetting, topicId, usingSound } = this.settings
    const hasReminder = pushSetting === AppConstants.pushOn
    const language = languages.find(({ languageId }) => String(languageId) === topicId)
    return html`<div class="list">
      ${this.switch('sound', usingSound === 1, text('soundEffects'), text('soundEffectsInApp'))}
      <app-list-item
        heading=${text('nativeLanguageLabel')}
        text=${text('yourNativeLanguage')}
        more
        @click=${() => tell(this, 'language')}
      >
        <b slot="end">${language?.languageName}</b>
      </app-list-item>
      ${this.switch('reminder', hasReminder, text('dailyNotification'), text('dailyNotificationHint'))}
      ${hasReminder ? this.hours(hourPush) : nothing}
    </div>`
  }

  private switch(name: 'sound' | 'reminder', isOn: boolean, heading: string, hint: string) {
    return html`<app-switch .checked=${live(isOn)} @change=${() => tell(this, name, !isOn)}>
      <span><span class="heading">${heading}</span><small>${hint}</small></span>
    </app-switch>`
  }

  private hours(selected: number) {
    return html`<label>
      <app-icon name="clock"></app-icon>
      <select
        aria-label=${text('time')}
        @change=${(event: Event) => tell(this, 'hour', Number((event.target as HTMLSelectElement).value))}
      >
        ${Array.from({ length: 24 }, (_, hour) => html`<option value=${hour} ?selected=${hour === selected}>${hourLabel(hour)}</option>`)}
      </select>
    </label>`
  }

  static override styles = [
    View.styles,
    list,
    css`
      app-switch,
      label {
        padding: var(--space-2) var(--space-4);
        background: var(--color-surface);
      }
      label {
        display: flex;
        align-items: center;
        justify-content: space-between;
        min-height: 60px;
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
      select {
        min-height: var(--touch);
        padding: 0 var(--space-3);
        border: 1px solid var(--color-control);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        color: inherit;
        font: inherit;
      }
    `,
  ]
}

const hourLabel = (hour: number) => `${String(hour).padStart(2, '0')}:00 ${hour < 12 ? 'AM' : 'PM'}`

declare global {
  interface HTMLElementTagNameMap {
    'app-settings': SettingsView
  }
}
