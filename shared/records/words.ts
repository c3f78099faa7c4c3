import { id, int, maybeText, text, wireOnly } from './fields'
import { type RecordOf, record } from './record'

/** A category of words. */
export const WordCategory = record(
  'com.tavrin.shared.model.WordCategory',
  1898039099,
  {
    /** The id that words and subcategories use as their parent. */
    categoryId: int(),
    categoryName: maybeText(),
    common: int(),
    id: id(),
    languageId: int(),
    mediaId: int(),
    parentId: int(),
  },
  { status: 1, arraySignature: 1910320274 },
)
export interface WordCategory extends RecordOf<typeof WordCategory> {}

/** An entry in the list of languages. */
export const Language = record(
  'com.tavrin.shared.model.Language',
  4148231759,
  {
    image: text(),
    /** The position in the list, set on the device. */
    index: wireOnly(int()),
    languageCode: text(),
    languageId: int(),
    languageName: text(),
    /** Above 0: the language can be chosen. */
    languageSupport: int(),
    shortLanguageCode: text(),
    ttsSupport: int(),
  },
  { status: 1, key: 'languageId', arraySignature: 2353194482 },
)
export interface Language extends RecordOf<typeof Language> {}

const wordFields = {
  level: int(),
  mediaId: id(),
  nativeLanguage: maybeText(),
  parentId: id(),
  phoneme: maybeText(),
  sample: maybeText(),
  targetLanguage: maybeText(),
  word: maybeText(),
  wordId: id(),
}

/** A word in the learner's language with its English translation. */
export const Word = record('com.tavrin.shared.model.Word', 1012277221, wordFields, {
  status: 1,
  key: 'wordId',
  arraySignature: 3365584121,
})
export interface Word extends RecordOf<typeof Word> {}

/** The signatures of the type and of its arrays for each language, starting with language 1. */
// biome-ignore format: a table
const wordSignatures: readonly (readonly [type: number, array: number])[] = [
  [2987613893, 4113367147], [1297596685, 518121336], [2931509642, 4050995126],
  [1756362972, 302591775], [2336452699, 4254961617], [1946677139, 374433986],
  [2548786964, 4190488588], [593464190, 198754257], [3232957433, 3830193951],
  [2626373732, 389807614], [2137506019, 4225496165], [2149801771, 361425033],
  [1674565548, 4184531218], [2782619386, 307877648], [1178070653, 4273593995],
  [3111350709, 283689575], [1520433458, 4228434940], [3995800920, 503293986],
  [231185887, 4045382073], [164316793, 3194553009], [3928477438, 1384713002],
  [358830390, 3168278470], [4136622513, 1345855069], [815491303, 3138070623],
  [3547848800, 1475027396], [741572520, 3115990312], [3487561519, 1431975091],
  [2070616901, 3031258989], [2559022018, 1481465590], [2062859378, 3646466164],
  [2568500469, 901292527], [1717349181, 3689528579], [2242913210, 923382936],
  [1134858988, 3694822042], [2689079915, 819628801], [1594656163, 3733690349],
  [3168800036, 845913718], [139780430, 3550281128], [3954731465, 1065153587],
  [4164574210, 935197294], [467063941, 3680367605], [3834792781, 890040089],
  [125748170, 3656181378], [3244978844, 853528704], [579271195, 3728726299],
  [3720504787, 812566007], [1043262804, 3700345964], [2325348670, 1031385010],
  [1769376185, 3516507689], [2332403209, 1351372971], [1760112270, 3161217328],
  [2544742726, 1379747292], [1950431681, 3202174023], [2991949975, 1441692229],
  [1371078672, 3104732126], [2935857112, 1465872178], [1292965727, 3149883049],
  [4188404533, 1514669431], [441021362, 3064466668], [507881492, 4192120804],
  [4255719571, 356427391], [49135451, 4218403475], [3774953436, 395293448],
  [655722122, 4240213258], [3304656397, 274500753],
]

/** The words of each language. The same record has 65 different type names. */
export const languageWords = wordSignatures.map(([signature, arraySignature], index) =>
  record(`com.tavrin.shared.model.language.Language_${index + 1}`, signature, wordFields, {
    status: 1,
    key: 'wordId',
    arraySignature,
  }),
)
