/*
 * Puts together the HTML of the About screen: a letter in the learner's language, followed by the
 * licences of the content in small print. The language picks the letter by its key, so a language
 * that the app offers needs an entry here. Both parts are put together at each call, so a change
 * of language shows the next time the text is asked for.
 */
import { language } from './index'
import { contentLicences } from './licences'

/**
 * The texts are HTML and go out as they stand, so a literal < or & has to be escaped. Line breaks
 * of the source don't show in HTML, hence the <br> at the end of lines. Each <i> opens at the
 * first item of a list and closes after the last, so whoever adds or moves an item has to keep the
 * pair around the list.
 */
const letters = {
  en: `<b>Dear learner,</b><br><br>
Welcome! This app was made for people who want to prepare for their exam a little every day, at home or on the way. Its questions come from <b>freely licensed collections</b> and from texts written for this app.<br><br>
What we want to give you:<br>
<i>- a calm place to study, with or without a network;<br>
- reviews on the day when you are about to forget;<br>
- a clear view of what you know and what comes next.</i><br><br>
What you can expect of the questions:<br>
<i>- they follow the topics of the exam, from easy to hard;<br>
- they come with an explanation where one helps;<br>
- they return until you have <b>passed</b> them.</i><br><br>
If you find a mistake or miss something, please tell us with "Feedback". Thank you for studying with us, and good luck in your exam!`,
  fr: `<b>Cher apprenant, chère apprenante,</b><br><br>
Bienvenue ! Cette application est faite pour celles et ceux qui veulent préparer leur examen un peu chaque jour, à la maison ou en chemin. Ses questions viennent de <b>collections sous licence libre</b> et de textes écrits pour cette application.<br><br>
Ce que nous voulons vous offrir :<br>
<i>- un endroit calme pour étudier, avec ou sans réseau ;<br>
- des révisions le jour où vous êtes sur le point d'oublier ;<br>
- une vue claire de ce que vous savez et de ce qui vient ensuite.</i><br><br>
Ce que vous pouvez attendre des questions :<br>
<i>- elles suivent les sujets de l'examen, du plus facile au plus difficile ;<br>
- elles sont expliquées là où cela aide ;<br>
- elles reviennent jusqu'à ce que vous les ayez <b>réussies</b>.</i><br><br>
Si vous trouvez une erreur ou s'il vous manque quelque chose, dites-le-nous avec « Feedback ». Merci d'étudier avec nous, et bonne chance pour votre examen !`,
  vi: `<b>Bạn học thân mến,</b><br><br>
Chào mừng bạn! Ứng dụng này dành cho những ai muốn ôn thi mỗi ngày một chút, ở nhà hay trên đường. Các câu hỏi lấy từ <b>những bộ dữ liệu có giấy phép tự do</b> và từ các bài do chúng tôi biên soạn.<br><br>
Chúng tôi mong muốn mang đến cho bạn:<br>
<i>- một nơi yên tĩnh để học, dù có mạng hay không;<br>
- những buổi ôn tập đúng vào ngày bạn sắp quên;<br>
- cái nhìn rõ ràng về những gì bạn đã biết và những gì cần học tiếp.</i><br><br>
Các câu hỏi có những đặc điểm sau:<br>
<i>- bám sát các chủ đề của kỳ thi, từ dễ đến khó;<br>
- có giải thích ở những chỗ cần thiết;<br>
- lặp lại cho đến khi bạn đã <b>thuộc</b>.</i><br><br>
Nếu bạn thấy lỗi hoặc thấy thiếu điều gì, hãy cho chúng tôi biết ở mục "Phản hồi". Cảm ơn bạn đã học cùng chúng tôi, chúc bạn thi tốt!`,
}

/** The letter of the About screen in the current language, as HTML. */
export function aboutText() {
  // The licences follow the letter instead of being part of it, so a translation can't leave them
  // out.
  return `${letters[language()]}<br><br><small>${contentLicences()}</small>`
}
