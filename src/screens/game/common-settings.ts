/*
 * Templates for settings that more than one screen can embed. They keep no state: they draw what
 * the given setting holds and report each tap as a partial change, which the caller has to apply
 * and render again.
 */
import { html, nothing } from 'lit'
import { isListeningEdition } from '../../../shared/editions/config'
import type { UserSetting } from '../../../shared/records'
import { text } from '../../../shared/texts'
import './game-types'
import '../../widgets/controls/switch'

/** Called with the settings that the learner changed. */
type Change = (changes: Partial<UserSetting>) => void

/**
 * Renames the event's detail to the `gameTypes` field, so the caller can merge it like any other
 * change. The list replaces the former one as a whole.
 */
export const gameChoice = (setting: UserSetting, change: Change) => html`<app-game-types
  .chosen=${setting.gameTypes}
  @game-types=${({ detail: gameTypes }: CustomEvent<number[]>) => change({ gameTypes })}
></app-game-types>`

/** The switches for listening exercises, in editions that have them, and for sound effects. */
export const soundSwitches = ({ gameWithSound, usingSound }: UserSetting, change: Change) => html`${
  isListeningEdition()
    ? html`<app-switch
        ?checked=${gameWithSound === 1}
        @change=${() => change({ gameWithSound: gameWithSound === 1 ? 0 : 1 })}
        >${text('listeningExercises')}<small>${text('questionsWithSpeech')}</small></app-switch
      >`
    : nothing
}<app-switch
    ?checked=${usingSound === 1}
    @change=${() => change({ usingSound: usingSound === 1 ? 0 : 1 })}
    >${text('soundEffectsInApp')}</app-switch
  >`
