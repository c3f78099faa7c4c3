/**
 * The languages as numbered in the vocabulary and settings: id, name, locale. The other numbers belong to languages
 * that aren't offered.
 */
const rows: [number, string, string][] = [
  [1, 'Afrikaans', 'af'],
  [2, 'Shqip', 'sq'],
  [3, 'العربية', 'ar-SA'],
  [4, 'Azərbaycanca', 'az'],
  [8, 'Български', 'bg-BG'],
  [9, 'Català', 'ca-ES'],
  [10, '中文', 'zh-CN'],
  [11, '繁體中文', 'zh-TW'],
  [12, 'Hrvatski', 'hr'],
  [13, 'Čeština', 'cs-CZ'],
  [14, 'Dansk', 'da-DK'],
  [15, 'Nederlands', 'nl-BE'],
  [16, 'English', 'en-US'],
  [18, 'Eesti', 'et'],
  [19, 'Tagalog', 'tl'],
  [20, 'Suomi', 'fi-FI'],
  [21, 'Français', 'fr-FR'],
  [23, 'ქართული', 'ka'],
  [24, 'Deutsch', 'de-DE'],
  [25, 'Ελληνικά', 'el-GR'],
  [28, 'עברית', 'iw'],
  [29, 'हिन्दी', 'hi-IN'],
  [30, 'Magyar', 'hu-HU'],
  [31, 'Íslenska', 'is'],
  [32, 'Indonesia', 'id-ID'],
  [34, 'Italiano', 'it-IT'],
  [35, '日本語', 'ja-JP'],
  [37, '한국어', 'ko-KR'],
  [39, 'Latviešu', 'lv'],
  [40, 'Lietuvių', 'lt'],
  [41, 'Македонски', 'mk'],
  [42, 'Bahasa Melayu', 'ms'],
  [44, 'Norsk', 'no-NO'],
  [45, 'فارسی', 'fa'],
  [46, 'Polski', 'pl-PL'],
  [47, 'Português (Portugal)', 'pt-PT'],
  [48, 'Română', 'ro-RO'],
  [49, 'Русский', 'ru-RU'],
  [50, 'Српски', 'sr'],
  [51, 'Slovenčina', 'sk-SK'],
  [52, 'Slovenščina', 'sl'],
  [53, 'Español', 'es-ES'],
  [54, 'Kiswahili', 'sw'],
  [55, 'Svenska', 'sv-SE'],
  [58, 'ไทย', 'th-TH'],
  [59, 'Türkçe', 'tr-TR'],
  [60, 'Українська', 'uk'],
  [61, 'اردو', 'ur'],
  [62, 'Tiếng Việt', 'vi-VN'],
  [65, 'Português (Brasil)', 'pt-BR'],
]

const byName = new Intl.Collator('en')

/** The languages that can be chosen, in the order in which people look for them. */
export const languages = rows
  .map(([languageId, languageName, languageCode]) => ({
    languageId,
    languageName,
    languageCode,
    /** As the translation service knows it. Only Swedish keeps its region. */
    shortLanguageCode: languageCode.replace(/(?<!^sv)-.*/, ''),
    image: `images/language/${languageId}.png`,
  }))
  .sort((a, b) => byName.compare(a.languageName, b.languageName))

/** For the attribute `lang`, from which browsers choose the forms of letters and voices; empty if it isn't known. */
export const tagOf = (languageId?: number) =>
  languages
    .find(language => language.languageId === languageId)
    ?.languageCode.replace('iw', 'he') ?? ''
