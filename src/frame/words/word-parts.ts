// What the dictionary needs once it is turned on. It loads then, so that the first question is there sooner.
export { keepWord, translate } from '../../data/content/dictionary'
export { fetchDictionary } from '../../data/content/meanings'
export { chooseLanguage } from './choose-language'
export { WordPopup } from './word-popup'
export { wordAt, wordsWithin } from './words'
