/*
 * Shows a dialog for picking the learner's language and stores the choice in the learner's
 * settings; the result is false if the dialog yields nothing or the words' own language is picked.
 */
import { speaking } from '../../../shared/learning/settings'
import { text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import { attempt, ui } from '../../core/ui'
import { nativeLanguages } from '../../data/content/languages'
import { learner } from '../../data/learner/learner'
import { LanguagePicker } from '../../widgets/dialogs/language-picker'
import { fill } from '../../widgets/tell'

/** Asks for the language of the translations. Returns whether one was chosen. */
export async function chooseLanguage(from: number): Promise<boolean> {
  const picker = fill(new LanguagePicker(), {
    heading: text('selectLanguageForDictionary'),
    reason: '',
    action: text('save'),
    look: 'box',
    question: {
      ...nativeLanguages(),
      otherCountry: '',
      current: settings().nativeLangId,
    },
  })
  const chosen = await picker.show()
  if (!chosen) return false
  // `from` is the language of the words, so choosing it would leave nothing to translate; the
  // settings then stay unchanged.
  if (chosen.languageId === from) {
    ui.toast(text('dictionaryLanguageUnsupported'))
    return false
  }
  return attempt(() => learner().settings.change(speaking(chosen.languageId)))
}
