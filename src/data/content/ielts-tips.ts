/** Advice for each skill of the IELTS, by topic id. */
export const ieltsTips: Readonly<Record<string, string>> = {
  '5652720409116672': `
# IELTS Listening
The listening test has four parts with ten questions each and takes about thirty minutes. You hear every recording only once. These ten tips help you to make the best of it.
! 1. Know the four parts
The first part is a conversation about an everyday matter, for example a booking. The second is a talk by one person about a place or a service. The third is a discussion between up to four people about their studies, and the fourth is a lecture. The parts become harder, so collect as many points as you can in the first two.
Each part has its own sound, too. Two voices take turns in the first and the third one; a single voice speaks in the others, faster and with fewer pauses. Practise with all of them, so that none is a surprise.
! 2. Read the questions before you listen
You get a little time before each part. Use it to read the questions, underline the words that matter, and think of what could be in the gap: a name, a number, a date or a thing. Your ears will then wait for the right kind of word.
~ "The course costs ... pounds." You are waiting for a number.
~ "Students must bring a ..." You are waiting for a thing, and only for one.
Look at the grammar around the gap as well. After "a" comes one thing, after "many" come several, and after "to" often comes a verb.
! 3. Mind the number of words
The instructions say how many words you may write. "No more than two words" means that three words are wrong, even if they are the right ones. Read this line for every group of questions, because it changes.
~ You hear "a small wooden box", and two words are allowed. Write "wooden box".
Numbers can be written as digits. "15" is as good as "fifteen", and harder to misspell.
! 4. Expect other words
The recording seldom uses the words of the question. Before you listen, think of other ways to say the same.
* cheap: good value, at a low price, it doesn't cost much
* children: young people, under twelve, kids
* to begin: to start, to get going, to open
* to be ill: to feel unwell, not to be at one's best
Write such groups into a notebook while you practise. The exam uses the same ones again and again.
! 5. Beware of the first answer
Speakers often correct themselves or change their minds. Wait until the subject is closed before you decide.
~ "Let's meet on Tuesday. Oh no, I have a lesson then. Would Thursday suit you?" The answer is Thursday.
The same happens with prices, which are reduced for students, and with times, when the first bus is already full. Words such as "but", "sorry" and "in fact" warn you. Write the first answer down lightly, and cross it out when a better one comes.
! 6. Practise names, numbers and dates
Many points of the first part are lost on simple things. Practise until you can write these down without thinking:
* the letters of the alphabet, above all a, e and i, and g and j
* thirteen and thirty, fourteen and forty, and so on
* telephone numbers, with "double" for two equal digits and "oh" for zero
* dates, prices and times of day
Names of streets and people are spelled for you, and only once. Write each letter as you hear it, without waiting for the word.
! 7. Keep up with the recording
The answers come in the order of the questions. Always look at two questions at once: the one that is due and the one after it. If you hear the answer to the second one, you have missed the first. Leave it and go on. One lost point is better than five.
If you have lost the place altogether, listen for a name or a number that stands in one of the next questions. It will bring you back.
! 8. Listen for signposts
Speakers tell you where they are going. These words announce the next question or an important point:
* "first of all", "next", "finally" open a new step
* "but", "however", "actually" announce a change
* "the main reason", "what matters most" announce an answer
* "to sum up", "in short" repeat what was said, which is your second chance
Speakers also say an important word a little more slowly, and pause after it. Use that moment to write.
! 9. Find your way on maps and plans
Look for the place where the tour starts and for the points of the compass before the recording begins. Then follow the speaker with your pencil. Be sure of these: opposite, next to, at the end of the corridor, on your left as you enter, just past the bridge.
~ "Go past the library, and the lockers are the second door on your right."
Read the letters on the map once before you begin, so that you needn't search for them later. When a place has been named, put its letter down and look at the next one.
! 10. Check your answers at the end
Use the time after the recording to look at every answer again. Go through this list:
1. Is every word spelled correctly? A wrong spelling is a wrong answer.
2. Does the word need an "s" at its end?
3. Does the sentence around the gap make sense and is its grammar right?
4. Have you kept to the number of words?
5. Is there an answer to every question? Nothing is taken off for a wrong guess.
Write clearly while you do this. An answer that nobody can read counts as a wrong one, and so does one in the wrong line.
Listen to English every day, and not only to exam recordings. Radio programmes, talks and interviews with different accents train your ears for the voices of the exam. Listen once for the general idea and a second time for details, then compare what you wrote down with the text.
`,
  '5712412058058752': `
# IELTS Reading
You have sixty minutes for forty questions. In the academic test you read three long texts, in the general test several shorter ones and one long one. There is no extra time to copy your answers, so speed matters as much as understanding. These nine tips show you how to win time.
! 1. Plan your time
Give each text about twenty minutes, and a little less to the first one, because the last one is the hardest. When the time for a text is over, write down your best guesses and go on. A point for an easy question of the next text counts exactly as much as one for the hard question in front of you.
Write the time at which each text has to be finished on your paper before you start. Nobody will tell you, and it is easy to spend half an hour on a text that you like.
! 2. Get an overview first
Take two minutes for a first look at the text. Read the title, the first paragraph, the first sentence of every other paragraph and the end. You will then know what the text is about and where to find what. Write one or two words beside each paragraph: "history", "problem", "first tests", "future". These notes are your map.
~ A paragraph begins with "Not everybody welcomed the new railway." Write "against it" beside it.
Pictures, tables and the line below the title belong to this first look. They often explain in ten words what the text explains in a hundred.
! 3. Search, don't read
With your map you do not have to read the whole text word by word. Take the names, numbers and unusual words of a question and let your eyes run over the text until you find them. Only then slow down, and read the sentences before and after that place carefully.
~ "In which year did the museum open?" Search for numbers with four digits, then read what happened in those years.
Some words can't be replaced by others: names of people and places, years, percentages, and words of science. Begin with the questions that have one of these. Questions without any take longer, so leave them for your second round.
! 4. Look for the same meaning, not for the same words
Questions say in other words what the text says. If an answer repeats whole groups of words from the text, be careful: it is often wrong.
~ The text: "The number of visitors has doubled within ten years."
~ The question: "The museum is twice as popular as a decade ago."
~ The text: "Few farmers could afford the new machines."
~ The question: "For most farmers, the price was too high."
Whenever you practise, write down such pairs. After some weeks you will own a list that no dictionary can give you.
! 5. Know every kind of question
Each kind has its own method. Practise them one by one before you work on whole tests.
* Headings: read the paragraph and say in your own words what it is about as a whole. A heading that fits only one sentence is wrong. Cross out the headings that you have used.
* Multiple choice: answer the question yourself before you look at the choices. Then cross out those that the text contradicts and those that it does not mention.
* Gaps in a summary: find out which kind of word is missing, find the part of the text that is summed up, and copy the word exactly.
* Matching names: find each name in the text first and underline it. The same person may appear in several places.
* Ends of sentences: the beginning and the end must fit in grammar as well as in meaning. This alone often leaves only two.
* Diagrams and tables: the answers usually stand close together in one or two paragraphs.
Read the instructions each time, even if you think that you know them. They tell whether a letter may be used twice, and whether you have to write words from the text or your own choice of a letter.
! 6. Tell "false" from "not given"
This is where most points are lost. Ask yourself three questions in this order.
Does the text say the same? Then the answer is "true". Does the text say the opposite? Then it is "false". Could the statement be right or wrong, and the text does not tell? Then it is "not given".
~ The text: "Most of the workers came to the city by train."
~ "Most of the workers travelled by rail." True.
~ "Most of the workers walked to the city." False.
~ "The workers paid for the train themselves." Not given.
If you can't find anything about a statement after a minute, it is most likely not given. Don't search the whole text for something that isn't there.
Use only what is written. What you know about the subject does not count, and neither does what is probable. Take care with small words such as all, some, only, always and usually: one of them can turn a true statement into a false one.
"Yes", "no" and "not given" work in the same way, but ask for the opinion of the writer instead of facts.
! 7. Don't stop at unknown words
Nobody knows every word of these texts. Most of them are not needed for any question. If one is, its neighbours help you.
Look for an explanation behind a comma, in brackets or after "such as" and "that is". Look at the parts of the word: "re" means again, "un" and "dis" mean not, "less" means without. Ask whether the word must be something good or something bad. A rough idea is enough to answer.
~ "The soil was arid, and without rain for three years nothing grew." You can answer a question about the soil without having met "arid" before.
Before the exam, learn words in families instead of one by one. If you know "produce", you also understand "product", "production", "productive" and "producer", and need only one of them in the text to find the others in the question.
! 8. Use the order of the questions
For most kinds of questions the answers stand in the text in the order of the questions. If you have found the answers to questions 3 and 5, the answer to question 4 stands between them. Headings and "which paragraph contains" do not follow this order, so do them after the others, when you know the text better.
So draw a small line in the text at each answer that you find. The next one usually comes below it, and you never have to start at the top again.
! 9. Write your answers with care
A right answer that is written wrongly gives no point. Put each answer on the answer sheet at once, because there is no time at the end. Copy words letter by letter from the text. Keep to the number of words: "no more than three words" means one, two or three. Write "true" when the instructions ask for "true" and "yes" when they ask for "yes".
~ The text: "in the early spring of 1920". The question: "When did it open? In ..." Write "early spring", if two words are allowed, and not "the early spring".
Check the number of each line on the answer sheet after every text. Whoever slips by one line loses all answers below it.
Never leave an answer empty. With three choices, every third guess is right.
When you change an answer, have a reason for it, such as a sentence that you overlooked. A change that comes only from doubt makes things worse as often as better.
In the weeks before the exam, read something in English every day: a newspaper, a magazine about science, an article about a subject that you like. Read one page quickly and tell somebody in three sentences what it was about. Once a week, do a whole test in sixty minutes without a break and without a dictionary. Afterwards, take as much time as you need to find out why each wrong answer was wrong. You learn more from that than from the next test.
`,
  '6225774658977792': `
# IELTS Writing
You write two texts in sixty minutes: at least 150 words for the first task and at least 250 for the second. The second counts twice as much.
! 1. Divide your time
Take twenty minutes for the first task and forty for the second. Some people write the second one first, because it gives more points. Try both ways at home and keep to the one that suits you. Stop early enough to read your text once more.
Practise with a clock on the table. Most people are surprised how short twenty minutes are, and it is better to be surprised at home.
! 2. Answer the question that is asked
Read the task twice and underline each thing that it wants from you. A fine text about something else gives few points.
~ "Discuss both views and give your own opinion." This asks for three things: one view, the other view, and what you think.
~ "What are the causes of this problem, and how can it be solved?" This asks for two things, and an opinion isn't one of them.
In the first task of the academic test, describe what the picture shows and don't explain why. Begin with one sentence about what it is, go on with the two or three things that stand out, and then give the numbers that prove them. In the general test, write about all three points of the letter and choose the right tone: a friend is greeted in another way than an office.
! 3. Make a plan before you write
Five minutes of planning save ten minutes of writing. Four paragraphs are enough for the second task:
* an introduction that gives the subject in your own words and says what you think
* a first main idea with a reason and an example
* a second main idea with a reason and an example
* an end that sums up your answer and brings nothing new
Begin each paragraph with its main idea. Whoever reads only these first sentences should understand your whole text.
Choose examples from what you know: your town, your school, your work. They needn't be true, but they have to fit. One example that is explained well is worth more than three that are only named.
~ Weak: "Sport is good for many reasons, for example health, friends and fun."
~ Better: "Sport brings people together. In my street, neighbours who had never talked now play football every Sunday."
! 4. Write clearly rather than grandly
Use long and short sentences, and use only words that you are sure of. A simple sentence without a mistake is better than a difficult one with three. Don't repeat the same word again and again: "people" can also be residents, learners or customers.
Connect your sentences, but don't begin every one of them with "moreover". Often "this", "such a plan" or "as a result" shows the connection better.
~ Many cities have closed their centres to cars. As a result, the air has become cleaner.
Be careful with words such as "always", "never" and "everybody". "Often", "many" and "tends to" are nearly always closer to the truth, and examiners like to see them.
Don't learn whole texts by heart. Examiners recognise them, and they seldom fit the question.
! 5. Check your own mistakes
Everybody has a few mistakes that come back. Collect yours from the texts that you have written, and look for exactly these in the last five minutes:
* Does every verb fit its subject? "The number of cars has risen."
* Are the tenses right? A table of the year 1990 needs the past.
* Is there an article where one is needed?
* Have you written enough words? Learn how many fit on one line of yours, so that you needn't count.
* Does every paragraph have one subject, and only one?
Write one text every second day, and ask somebody to read it. Write it again a week later without looking at the old one, and compare.
Read good texts as well, and look at how they begin, how they go from one paragraph to the next and how they end. Take one idea from each, and use it in your next text.
`,
  '5744850527846400': `
# IELTS Speaking
You talk with an examiner for eleven to fourteen minutes. First you answer questions about yourself, then you speak for up to two minutes about a subject on a card, and at the end you discuss questions that belong to it.
! 1. Give more than a short answer
"Yes" and "no" show nothing of your English. Add a reason, an example or a small story, and then stop. Two or three sentences are right for the first part.
~ Do you like cooking?
~ - Yes, I do, above all at the weekend. Last Sunday I made soup for my whole family, and nothing was left.
! 2. Use the minute before your talk
You get one minute, paper and a pencil. Write down words and not sentences: one or two for each point on the card, and one for a little story. If you have nothing to say, make something up. Nobody checks whether you really had a dog.
Speak until the examiner stops you. If your points are used up early, tell how you felt, what happened afterwards, or what you would do differently today.
~ A card asks for a journey that you remember. Write: "night train, 2 friends, lost ticket, laughed".
! 3. Keep talking
Speaking fluently doesn't mean speaking fast. Speak at a calm pace and pause where a sentence ends. When you need time to think, say so instead of falling silent:
* "That's an interesting question. Let me think."
* "I have never thought about it before, but I would say ..."
* "It depends. In a big city ..."
If you notice a mistake, correct it once and go on. If you haven't understood, ask: "Could you say that again, please?" This costs no points.
Look at the examiner while you speak, as you would at somebody you like to talk with. Examiners write a lot and say little. That is their task, and no sign that something is wrong.
! 4. Give reasons for your opinion
In the last part the questions are no longer about you, but about people in general. Say what you think, why, and what others may think about it.
~ Should children learn to cook at school?
~ - I think so, because not every family has time for it. On the other hand, there are already many subjects, so perhaps one hour a week would be enough.
Compare when you can: yesterday and today, the city and the country, young people and old ones. A comparison gives you two things to say at once.
There is no wrong opinion. Only your English is judged: how fluently you speak, how many words you know, how good your grammar is, and how easily you are understood. Your accent doesn't matter as long as every word is clear.
! 5. Practise aloud every day
Reading and listening are not enough, your mouth has to practise too. Choose a subject, set a clock to two minutes, and talk. Record yourself and listen to it: where did you stop, and which word did you use too often? Then talk about the same subject again. The second time is always better.
On the day of the exam, speak English with a friend or with yourself for some minutes before you go in.
`,
}
