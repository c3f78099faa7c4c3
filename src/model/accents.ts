/** The Vietnamese letters that the search folds; ỳ, ỷ, ỹ and ỵ have always been typed as they are. */
const accented = /[À-ÃÈ-ÊÌÍÒ-ÕÙÚÝà-ãè-êìíò-õùúýĂăĐđĨĩŨũƠơƯưẠ-ỲỸ]/g

/** The text with plain letters in place of accented Vietnamese ones; capitals stay capitals. */
export const foldAccents = (text: string) => text.replace(accented, foldLetter)

function foldLetter(letter: string) {
  if (letter === 'Đ') return 'D'
  return letter === 'đ' ? 'd' : letter.normalize('NFD').charAt(0)
}
