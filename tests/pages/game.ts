/*
 * Sets up a game in the browser without the rest of the app's start, controlled by the query of
 * the address. The query chooses the cards, which become a topic that is opened before the stage
 * shows it. Settings are changed in between, so that the game finds them when it begins. Two
 * functions on the window let a test read what was stored and go to another screen.
 */
import { Card, Topic } from '../../shared/records'
import { GameType, SourceCode, TopicType } from '../../shared/records/codes'
import { goTo, navigateThrough } from '../../src/core/places'
import { settings, useSettings } from '../../src/core/settings'
import { setUi } from '../../src/core/ui'
import { learner } from '../../src/data/learner/learner'
import { practice } from '../../src/data/study/practice'
import { openTopic } from '../../src/data/testing/topic'
import { Stage } from '../../src/frame/stage'
import { GameActivity } from '../../src/screens/game/game-activity'
import { ResultActivity } from '../../src/screens/result/result-activity'
import { routes } from '../../src/start/routes'
import { widgetUi } from '../../src/start/ui'

/** Only the game and its result, with a learner in memory. */

const options = new URLSearchParams(location.search)

const capitals = [
  { frontText: 'Capital of Peru', backText: 'Lima' },
  { frontText: 'Capital of Chile', backText: 'Santiago' },
  { frontText: 'Capital of Ecuador', backText: 'Quito' },
]
const more = [
  { frontText: 'Capital of Bolivia', backText: 'Sucre' },
  { frontText: 'Capital of Uruguay', backText: 'Montevideo' },
  { frontText: 'Capital of Venezuela', backText: 'Caracas' },
]
/**
 * The line break and the sentence ends matter to the tests, which tap a single sentence and expect
 * the rest to be read after it.
 */
const letter =
  'Dear Tom, thank you for your letter. We arrived in Wales on Sunday, and it has rained ever since. ' +
  'On Monday we climbed Snowdon all the same. At the top we saw nothing but clouds, and a very wet sheep.<br>' +
  'Tomorrow we take the train to the coast: my sister wants to see the castle. Will you visit us in May? Anna'
/**
 * The doubled backslashes leave single ones in the text, as in "\frac".
 */
const formulas = [
  ['Solutions', '$\\frac{-b\\pm\\sqrt{b^{2}-4ac}}{2a}$'],
  ['Speed', '$v=\\frac{\\Delta{s}}{\\Delta{t}}$'],
  ['Sphere', '$V=\\frac{4}{3}\\pi{r^{3}}$'],
  ['Energy', '$E=\\frac{1}{2}mv^{2}$'],
  ['Resistance', '$R=\\frac{U}{I}=\\frac{P}{I^{2}}$'],
].map(([frontText = '', backText = '']) => ({ frontText, backText }))
/** Cards for games that need special ones, by game type. */
const decks: Record<number, Partial<Card>[]> = {
  [GameType.spelling]: [
    { frontText: 'hot', backText: 'cold' },
    { frontText: 'the day after Monday', backText: 'Tuesday' },
  ],
  [GameType.order]: [
    { frontText: 'They ___ to school every morning.', backText: 'walk' },
    { frontText: 'My sister has ___ to Paris with her friends twice.', backText: 'been' },
  ],
  [GameType.passage]: [
    { frontText: letter, frontHint: 'Anna writes from Wales.', hasChild: 1, id: '50' },
    {
      parentId: '50',
      orderIndex: 2,
      frontText: 'What did they see at the top?',
      backText: 'Clouds',
      multiChoices: ['A castle', 'The sea'],
      backHint: '"Nothing but clouds, and a very wet sheep."',
    },
    {
      parentId: '50',
      orderIndex: 1,
      frontText: 'On which day did they arrive?',
      backText: 'Sunday',
    },
    {
      parentId: '50',
      orderIndex: 3,
      frontText: 'How do they get to the coast?',
      backText: 'By train',
      multiChoices: ['By car', 'On foot'],
    },
  ],
  [GameType.speaking]: [{ frontText: letter, type: TopicType.speaking }],
  [GameType.writing]: [
    {
      frontText: 'Write a postcard from your last holiday.',
      type: TopicType.writing,
      backText: 'Dear Aunt May,<br>Greetings from Cornwall!',
    },
  ],
}
/** The game type, such as 17 for true or false. */
const game = Number(options.get('game'))
/**
 * "empty" wins over "formulas", and both win over the game's own deck. A game without a deck gets
 * all six capitals, and no game at all just the first three.
 */
const cards = (
  options.has('empty')
    ? []
    : options.has('formulas')
      ? formulas
      : (decks[game] ?? [...capitals, ...(game ? more : [])])
).map((card, index) =>
  Card.create({
    id: String(index + 1),
    parentId: '10',
    topicId: '1',
    database: SourceCode.content,
    ...card,
  }),
)
/**
 * Its id and child id match the topicId and parentId that the cards get by default.
 */
const topic = Topic.create({
  id: '1',
  name: 'Rivers and capitals',
  totalCardNum: cards.length,
  // The service would be asked for the cards of an empty list, and there is none.
  childIds: cards.length ? ['10'] : [],
  database: SourceCode.content,
})

// The topic has to be open before the game is shown at the end, hence the wait.
await openTopic(topic, cards)
setUi(widgetUi)
useSettings(settings())
// A single type in the list, so the page plays just the game that was asked for.
settings().gameTypes = [game || GameType.choice]
settings().nativeLangId = Number(options.get('language') ?? 16)
// Left alone without the parameter, so that the default number of questions applies.
if (options.has('count')) settings().numberQuestion = Number(options.get('count'))
if (options.has('dark')) Object.assign(settings(), { cardBackground: '#204060' })
// Lets saving a practice fail, to show what the learner sees then.
if (options.has('full')) practice.save = () => Promise.reject(new Error('disk full'))

/** The results by card, and the number of answers that are stored but not saved as a practice yet. */
async function kept() {
  // A history such as [0, 1] becomes "01", and sorting makes the list independent of the order in
  // storage. "noted" is undefined when no log is kept.
  const progress = await learner().progress.load()
  return {
    histories: progress.map(({ history }) => history.join('')).sort(),
    noted: (await practice.keptLogs())[0]?.answers.length,
  }
}
Object.assign(window, { kept, openCalendar: () => goTo({ name: 'calendar' }) })

/**
 * The two activities are imported above and handed over directly, while the other routes still
 * load in their own way.
 */
const stage = new Stage(document.querySelector<HTMLElement>('#stage')!, {
  ...routes,
  game: { ...routes.game, load: async () => GameActivity },
  result: { ...routes.result, load: async () => ResultActivity },
})
// Comes before the first screen, so that navigation from there already goes through this stage.
navigateThrough(stage)
const mode = options.get('mode') === 'study' ? 'study' : 'practice'
void stage.show({ name: 'game', mode, source: 'TOPIC', topic, topics: [topic] })
