/*
 * Puts together the HTML of the About screen: a welcome in the current language, then the licences
 * in small print. The language is looked up at each call and not at import, and `contentLicences`
 * looks it up for itself in the same way, so both parts agree. The result is markup, so whatever
 * shows it must take it as HTML and not as plain text.
 */
import { type Language, language } from '../../../shared/texts/index'
import { contentLicences } from './licences'

/**
 * The type asks for an entry for each `Language`, so a new language doesn't compile until its
 * welcome is here. The texts run in parallel, paragraph by paragraph and item by item, so a change
 * to one usually concerns the others. The French one has `&nbsp;` before its punctuation, which
 * keeps a mark from wrapping onto a line of its own.
 */
const welcome: Readonly<Record<Language, string>> = {
  en: `<p><b>Dear learner,</b></p>
<p>Welcome! This app was made for people who want to prepare for their exam a little every day, at home or on the way. Its questions come from <b>freely licensed collections</b> and from texts written for this app.</p>
<p>What we want to give you:</p>
<ul>
<li>a calm place to study, with or without a network;</li>
<li>reviews on the day when you are about to forget;</li>
<li>a clear view of what you know and what comes next.</li>
</ul>
<p>What you can expect of the questions:</p>
<ul>
<li>they follow the topics of the exam, from easy to hard;</li>
<li>they come with an explanation where one helps;</li>
<li>they return until you have <b>passed</b> them.</li>
</ul>
<p>If you find a mistake or miss something, please tell us with "Feedback". Thank you for studying with us, and good luck in your exam!</p>`,
  fr: `<p><b>Cher apprenant, chère apprenante,</b></p>
<p>Bienvenue&nbsp;! Cette application est faite pour celles et ceux qui veulent préparer leur examen un peu chaque jour, à la maison ou en chemin. Ses questions viennent de <b>collections sous licence libre</b> et de textes écrits pour cette application.</p>
<p>Ce que nous voulons vous offrir&nbsp;:</p>
<ul>
<li>un endroit calme pour étudier, avec ou sans réseau&nbsp;;</li>
<li>des révisions le jour où vous êtes sur le point d’oublier&nbsp;;</li>
<li>une vue claire de ce que vous savez et de ce qui vient ensuite.</li>
</ul>
<p>Ce que vous pouvez attendre des questions&nbsp;:</p>
<ul>
<li>elles suivent les sujets de l’examen, du plus facile au plus difficile&nbsp;;</li>
<li>elles sont expliquées là où cela aide&nbsp;;</li>
<li>elles reviennent jusqu’à ce qu’elles soient <b>acquises</b>.</li>
</ul>
<p>Si vous trouvez une erreur ou s’il vous manque quelque chose, dites-le-nous avec «&nbsp;Votre avis&nbsp;». Merci d’étudier avec nous, et bonne chance pour votre examen&nbsp;!</p>`,
  vi: `<p><b>Bạn học thân mến,</b></p>
<p>Chào mừng bạn! Ứng dụng này dành cho những ai muốn ôn thi mỗi ngày một chút, ở nhà hay trên đường. Các câu hỏi lấy từ <b>những bộ dữ liệu có giấy phép tự do</b> và từ các bài do chúng tôi biên soạn.</p>
<p>Chúng tôi mong muốn mang đến cho bạn:</p>
<ul>
<li>một nơi yên tĩnh để học, dù có mạng hay không;</li>
<li>những buổi ôn tập đúng vào ngày bạn sắp quên;</li>
<li>cái nhìn rõ ràng về những gì bạn đã biết và những gì cần học tiếp.</li>
</ul>
<p>Các câu hỏi có những đặc điểm sau:</p>
<ul>
<li>bám sát các chủ đề của kỳ thi, từ dễ đến khó;</li>
<li>có giải thích ở những chỗ cần thiết;</li>
<li>lặp lại cho đến khi bạn đã <b>thuộc</b>.</li>
</ul>
<p>Nếu bạn thấy lỗi hoặc thấy thiếu điều gì, hãy cho chúng tôi biết ở mục "Phản hồi". Cảm ơn bạn đã học cùng chúng tôi, chúc bạn thi tốt!</p>`,
}

/** The text of the About screen in the current language, as HTML. */
export function aboutText() {
  // Neither part is escaped on its way into the string. A `<` or `&` that should be seen as such,
  // also in the name of a collection or its owner, has to be written as an entity.
  return `${welcome[language()]}<small>${contentLicences()}</small>`
}
