/** Advice for each part of the TOEIC, by topic id. */
export const toeicTips: Readonly<Record<string, string>> = {
  '5676619362467840': `
# TOEIC Part 1: Photographs
= You see a photograph and hear four short statements. Choose the one that describes the photograph best. The statements are not printed, and you hear them only once.
_ Tips
! 1. Look at the photograph before the statements begin
Use the seconds before the recording. Ask yourself who is in the picture, where it was taken, what the people are doing and which objects stand out. Say the words for them in your head, so that you recognise them when you hear them.
* People: what are they wearing, holding, looking at?
* Things: where do they stand, and in what order?
* Place: is it an office, a street, a kitchen, a station?
! 2. Listen to the whole statement
A statement may begin correctly and end wrongly. Do not decide after the first words, wait until the sentence is over.
~ A woman is sitting at a desk ... and talking on the phone. (wrong only at the end)
! 3. Pay attention to the verb
In most photographs with people, the right answer tells what somebody is doing now. Check that the action fits, not only the person and the object.
Learn the verbs that belong to common scenes: people lean over a table, reach for a book, point at a screen, board a train, unload a truck or stand in line.
! 4. Know the words of place
Many photographs without people ask where things are. Be sure of these: next to, in front of, behind, between, above, beneath, along, across from, on top of.
~ Some boats are tied up along the dock.
~ A path leads between the trees.
! 5. Do not guess what you cannot see
An answer about a plan, a feeling or a reason is nearly always wrong. The right one can be proved with the photograph alone.
~ She is waiting for an important call. (nobody can see that)
! 6. Answer and go on
If you are unsure, choose the statement with the fewest mistakes and turn to the next photograph. The time that you spend on the last question is missing for the next one.
Mark each statement while you listen: yes, no or perhaps. When the last one is over, you only have to choose between what is left.
_ Tricks
@ images/tips-photograph.png
! 1. The right object with the wrong action
The speaker names something that you see but says something wrong about it. In the photograph above, a woman is sitting at a desk with a computer.
~ She is working at a computer. (right)
~ She is carrying a computer. (wrong: the computer stands on the desk)
~ She is repairing a computer. (wrong: there are no tools)
The opposite happens as well: the action fits, but the object doesn't. Both have to be right.
~ She is working at a cash register. (wrong: it is a computer)
! 2. Words that sound alike
A wrong statement often holds a word that sounds like the one you expect. Keep the sentence as a whole in mind, it will make no sense with the photograph.
* walking and working
* copy and coffee
* glass and grass
* lamp and ramp
* chair and share
* writing and riding
~ She is working at her desk. (right)
~ She is walking past her desk. (wrong: she is sitting)
! 3. Something is being done
"Is being" with a verb says that somebody is doing it at this moment. When nobody is doing it in the photograph, the statement is wrong. "Has been" tells about a result, for which nobody has to be in sight.
~ A plant has been placed near the window. (right: you see the result)
~ A plant is being placed near the window. (wrong: nobody is moving it)
~ The lamp is being switched on. (wrong: nobody is touching it)
The same sentence is right as soon as a person in the photograph is doing it. So look for hands first, and then for the thing that they touch.
One verb is different: goods "are being displayed" as long as they lie in a shop window, even if nobody is there.
Be careful with "all", "every" and "both" too. One person who does something else is enough to make such a statement wrong.
`,
  '6529347244523520': `
# TOEIC Part 2: Questions and responses
= You hear a question or a statement and three responses. Choose the response that fits best. Nothing is printed, so everything depends on your ears.
_ Tips
! 1. Catch the first word of the question
The question word tells what kind of answer you need. Keep it in mind until you have heard all three responses.
* Who asks for a person, a department or a job title
* When asks for a time; Where asks for a place. They sound alike, so listen closely
* Why asks for a reason or a purpose
* How many and how much ask for a number, how often asks for a frequency, how long asks for a duration
* Which asks for a choice, often answered with "the one ..."
* What can ask for anything, so listen to the word after it: what time, what kind, what color
~ When does the shop open? - At nine o'clock.
~ Where does the tour start? - In front of the town hall.
~ Who is writing the report? - Someone in the sales department.
! 2. Expect answers that are not direct
People do not always answer with a plain fact. "I don't know", "Ask Maria" or a question in return can be right, as long as it fits the situation.
Imagine that the question is asked in your own office. Would the response help, or at least make sense? Then it can be the right one, although it answers nothing.
~ When will the new printer arrive? - Didn't you see the message this morning?
~ Who is going to lead the meeting? - It hasn't been decided yet.
~ Where is the contract? - Let me check with the secretary.
_ Tricks
! 1. The same word again
A response that repeats a word of the question, or uses one that sounds like it, is often a trap. The right response usually puts it in other words.
~ Have you read the letter from the bank?
~ - Yes, it came yesterday. (right)
~ - The bank is on the left. (wrong: repeats "bank")
~ - It's getting better. (wrong: "better" sounds like "letter")
Another example:
~ Is the copy machine working again?
~ - Yes, it was repaired an hour ago. (right)
~ - I would like a cup of coffee. (wrong: "coffee" sounds like "copy")
~ - She works in the afternoon. (wrong: repeats "work")
! 2. "Yes" or "no" where none is possible
A question that begins with a question word cannot be answered with yes or no. Cross out these responses at once. The same holds for most questions that offer a choice between two things.
~ Why was the flight delayed?
~ - Because of the fog. (right)
~ - Yes, at the airport. (wrong)
~ How did you get here?
~ - I took the bus. (right)
~ - No, I haven't. (wrong)
~ Would you like to meet on Monday or on Tuesday?
~ - Either day is fine with me. (right)
~ - Yes, I would. (wrong: this does not choose)
! 3. Questions that are not questions
Some sentences look like a question but ask you to do something, make an offer or look for agreement. Others are only statements. Think of what a polite person would say next.
~ Could you help me with these boxes?
~ - Of course, where do they go? (right)
~ Why don't we take a break?
~ - Good idea, I'm getting tired. (right)
~ - Because it was broken. (wrong: nobody asked for a reason)
~ The elevator is out of order again.
~ - Then let's take the stairs. (right)
~ - I ordered it last week. (wrong: repeats "order")
Questions with "not" are answered like those without it: say yes when the fact is true, and no when it is not.
~ Isn't the museum closed on Mondays? - Yes, it opens again tomorrow.
If you have missed the question, choose the response that repeats none of the words that you did hear. It is only a guess, but a better one than the others.
`,
  '6332315644985344': `
# TOEIC Part 3: Short conversations
= You hear a conversation between two or three people and answer three questions about it. The questions and their answers are printed.
_ Tips
! 1. Read the questions before you listen
Use every pause to read the next three questions. They tell you what to listen for: a place, a problem, a plan, a number. Read the questions first, and the answers only if there is time left.
* "Where are the speakers?" and "What are they talking about?" are about the whole conversation. One clear word, such as "boarding pass" or "prescription", is often enough.
* "What does the man ask for?" is answered by the man. Mark who has to say it.
* "What will the woman probably do next?" is nearly always answered at the end.
! 2. Follow the order of the conversation
The answers usually come in the order of the questions. When you have heard the first answer, move your eyes to the second question. If you missed one, let it go, or you will miss the next one too.
! 3. Look for the same meaning in other words
The right answer seldom repeats the words that you heard. Wrong answers often do.
~ You hear: "I'm afraid the room is already taken on Friday."
~ The answer says: A space is not available.
When a question quotes a sentence and asks what the speaker means, think of the situation. "It's already six" can mean that it is time to go home, or that a visitor is late.
Notice who says what. A wrong answer often tells the plan of the other speaker, or something that was offered and then refused.
Short conversations from daily life are the best practice. Listen once without the text, write down who, where and what, and then read along:
> https://www.bbc.co.uk/learningenglish/
`,
  '6543459726917632': `
# TOEIC Part 4: Short talks
= You hear one speaker, for example in an announcement, a message on an answering machine, a report or a guided tour, and answer three questions about the talk.
_ Tips
! 1. Recognise the kind of talk
The first sentence tells what it is, and each kind has its own plan. If you know the plan, you know what comes next.
* Telephone message: who is calling, why, and what you should do now
* Announcement: who is addressed, what has changed, and what to do about it
* Advertisement: what is sold, what is special about it, and how to get it for less
* News and weather: the subject, the details, and what is expected next
* Tour or speech: a welcome, the programme, and a request or a rule
! 2. Let the questions guide you
Read the three questions before the talk begins and underline their most important words: names, days, numbers. While you listen, keep your eyes on the answers and mark them as soon as you hear them. When there is a table or a map, look at it first: the speaker will tell you the one thing that it doesn't say.
~ "What are listeners asked to do?" - listen for "please", "make sure" and "don't forget".
A question that begins with "why" needs a reason. It usually follows at once, after "because", "since" or "due to".
Talks are faster than conversations and nobody interrupts the speaker. Practise with the sample talks of the people who make the exam:
> https://www.ets.org/toeic.html
`,
  '4650286998093824': `
# TOEIC Part 5: Incomplete sentences
= A word or a group of words is missing in a sentence. Choose the one of four answers that completes it.
Look at the four answers before you read the sentence. If they are forms of the same word, the question is about grammar, and it is often enough to read the words next to the gap. If they are different words, the question is about meaning, and you need the whole sentence.
For a question of grammar, find out which kind of word is missing. An article or an adjective is followed by a noun, a verb is described by an adverb, and a noun is described by an adjective.
~ The manager gave a very ... answer. (help, helpful, helpfully, helped)
The gap stands before a noun and after "very", so only the adjective "helpful" fits.
For a verb, look for its subject and for words of time such as "since", "yesterday" or "by next week". For a preposition, learn the whole group: responsible for, interested in, in charge of, according to.
~ The new machines ... last week. (deliver, delivered, were delivered, have delivered)
Somebody else delivered them, so only "were delivered" fits.
Do not spend more than thirty seconds on one sentence. Nothing is taken off for a wrong answer, so never leave a question open.
`,
  '4710075333607424': `
# TOEIC Part 6: Text completion
= Words, groups of words or whole sentences are missing in a letter, an article or a notice. Choose what completes the text.
_ Tips
Read the text from its beginning and not only the sentences with a gap. The word that decides may stand one or two sentences earlier.
For the tense of a verb, look at the date of the letter and at the other verbs. A party that was announced for next month cannot have taken place.
For words such as "however", "therefore" and "in addition", ask how the two sentences belong together: is the second one a contrast, a result or one more point?
For the tone of a word, remember who writes to whom. A letter to a customer asks politely, and a notice for the staff may be short.
When a whole sentence is missing, leave it for the end. Read what stands before and after the gap, and look for words that point back, such as "this", "they" or "there". The right sentence keeps to the subject.
Read the finished paragraph once more in your head. If you stumble, check the answer again.
`,
  '6613790621696000': `
# TOEIC Part 7: Reading comprehension, single passages
= You read one text, such as a message, an advertisement or an article, and answer questions about it.
_ Tips
Read the questions first, then search the text for their names, numbers and dates. You do not need every word.
Questions about details follow the order of the text. Keep those about its purpose for the end, when you know the text.
For "What is NOT mentioned?", find three answers in the text and cross them out.
For a word in the text, put each answer in its place and read the sentence. The most common meaning is often not the right one.
Titles, dates and the small print below a table often hold an answer, so don't pass over them.
Start with the short texts and plan about one minute for each question.
`,
  '5575779704373248': `
# TOEIC Part 7: Reading comprehension, double passages
= You read two texts that belong together, and answer five questions about them.
Find out first how the texts are connected: a letter and its answer, an advertisement and an order, a programme and a change to it.
Some questions of the exam belong to three texts, which are connected in the same way.
Read the shorter text first. It often tells what matters in the longer one.
Most questions need only one text. The question tells which one, for example "according to the letter".
At least one question needs both. If an answer seems to be missing, take a name, a date or a price from one text and look for it in the other.
~ The order names a product, the price list names its price.
Keep at least fifteen minutes for these texts.
`,
}
