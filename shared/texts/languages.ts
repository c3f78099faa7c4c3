/**
 * The languages as numbered in the vocabulary and settings: id, name, locale, code for translation,
 * support (0: not offered). The codes are those of the translation service, even if they
 * differ from current standards.
 */
const rows: [number, string, string, string, number][] = [
  [1, 'Afrikaans', 'af', 'af', 5],
  [2, 'Shqip', 'sq', 'sq', 5],
  [3, 'العربية', 'ar-SA', 'ar', 5],
  [4, 'Azərbaycanca', 'az', 'az', 5],
  [5, 'Basque', 'eu', 'eu', 0],
  [6, 'Bengali', 'bn', 'bn', 0],
  [7, 'Belarusian', 'be', 'be', 0],
  [8, 'Български', 'bg-BG', 'bg', 5],
  [9, 'Català', 'ca-ES', 'ca', 5],
  [10, '中文', 'zh-CN', 'zh', 5],
  [11, '繁體中文', 'zh-TW', 'zh', 5],
  [12, 'Hrvatski', 'hr', 'hr', 5],
  [13, 'Čeština', 'cs-CZ', 'cs', 5],
  [14, 'Dansk', 'da-DK', 'da', 5],
  [15, 'Nederlands', 'nl-BE', 'nl', 5],
  [16, 'English', 'en-US', 'en', 5],
  [17, 'Esperanto', 'eo', 'eo', 0],
  [18, 'Eesti', 'et', 'et', 5],
  [19, 'Tagalog', 'tl', 'tl', 5],
  [20, 'Suomi', 'fi-FI', 'fi', 5],
  [21, 'Français', 'fr-FR', 'fr', 5],
  [22, 'Galician', 'gl', 'gl', 0],
  [23, 'ქართული', 'ka', 'ka', 5],
  [24, 'Deutsch', 'de-DE', 'de', 5],
  [25, 'Ελληνικά', 'el-GR', 'el', 5],
  [26, 'Gujarati', 'gu', 'gu', 0],
  [27, 'Haitian Creole', 'ht', 'ht', 0],
  [28, 'עברית', 'iw', 'iw', 5],
  [29, 'हिन्दी', 'hi-IN', 'hi', 5],
  [30, 'Magyar', 'hu-HU', 'hu', 5],
  [31, 'Íslenska', 'is', 'is', 5],
  [32, 'Indonesia', 'id-ID', 'id', 5],
  [33, 'Irish', 'ga', 'ga', 0],
  [34, 'Italiano', 'it-IT', 'it', 5],
  [35, '日本語', 'ja-JP', 'ja', 5],
  [36, 'Kannada', 'kn', 'kn', 0],
  [37, '한국어', 'ko-KR', 'ko', 5],
  [38, 'Latin', 'la', 'la', 0],
  [39, 'Latviešu', 'lv', 'lv', 5],
  [40, 'Lietuvių', 'lt', 'lt', 5],
  [41, 'Македонски', 'mk', 'mk', 5],
  [42, 'Bahasa Melayu', 'ms', 'ms', 5],
  [43, 'Maltese', 'mt', 'mt', 0],
  [44, 'Norsk', 'no-NO', 'no', 5],
  [45, 'فارسی', 'fa', 'fa', 5],
  [46, 'Polski', 'pl-PL', 'pl', 5],
  [47, 'Português (Portugal)', 'pt-PT', 'pt', 5],
  [48, 'Română', 'ro-RO', 'ro', 5],
  [49, 'Русский', 'ru-RU', 'ru', 5],
  [50, 'Српски', 'sr', 'sr', 5],
  [51, 'Slovenčina', 'sk-SK', 'sk', 5],
  [52, 'Slovenščina', 'sl', 'sl', 5],
  [53, 'Español', 'es-ES', 'es', 5],
  [54, 'Kiswahili', 'sw', 'sw', 5],
  [55, 'Svenska', 'sv-SE', 'sv-SE', 5],
  [56, 'Tamil', 'ta', 'ta', 0],
  [57, 'Telugu', 'te', 'te', 0],
  [58, 'ไทย', 'th-TH', 'th', 5],
  [59, 'Türkçe', 'tr-TR', 'tr', 5],
  [60, 'Українська', 'uk', 'uk', 5],
  [61, 'اردو', 'ur', 'ur', 5],
  [62, 'Tiếng Việt', 'vi-VN', 'vi', 5],
  [63, 'Welsh', 'cy', 'cy', 0],
  [64, 'Yiddish', 'yi', 'yi', 0],
  [65, 'Português (Brasil)', 'pt-BR', 'pt', 5],
]

const byName = new Intl.Collator('en')

/** The languages that can be chosen, in the order in which people look for them. */
export const languages = rows
  .map(([languageId, languageName, languageCode, shortLanguageCode, languageSupport]) => ({
    languageId,
    languageName,
    languageCode,
    shortLanguageCode,
    languageSupport,
    image: `images/language/${languageId}.png`,
  }))
  .filter(language => language.languageSupport > 0)
  .sort((a, b) => byName.compare(a.languageName, b.languageName))

/** For the attribute `lang`, from which browsers choose the forms of letters and voices; empty if it isn't known. */
export const tagOf = (languageId?: number) =>
  languages
    .find(language => language.languageId === languageId)
    ?.languageCode.replace('iw', 'he') ?? ''
