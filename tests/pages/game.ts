import { navigateThrough } from '../../src/core/places'
import { settings, useSettings } from '../../src/core/settings'
import { speakThrough } from '../../src/core/ui'
import { learner } from '../../src/data/learner'
import { practice } from '../../src/data/practice'
import { openTopic } from '../../src/data/testing/topic'
import { Stage } from '../../src/frame/stage'
import { Card, Topic } from '../../src/model/records'
import { GameActivity } from '../../src/screens/game/game-activity'
import { ResultActivity } from '../../src/screens/result/result-activity'
import { routes } from '../../src/start/routes'
import { speaker } from '../../src/widgets/speaker'

/** The game and its result on their own, with a learner who lives as long as the page. */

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
const sentences = [
  { frontText: 'They ___ to school every morning.', backText: 'walk' },
  { frontText: 'My sister has ___ to Paris with her friends twice.', backText: 'been' },
]
/** Such as 17 for true or false. */
const game = Number(options.get('game'))
const cards = (
  options.has('empty') ? [] : game === 5 ? sentences : game ? [...capitals, ...more] : capitals
).map((card, index) =>
  Card.create({ id: String(index + 1), parentId: '10', topicId: '1', database: 2, ...card }),
)
const topic = Topic.create({
  id: '1',
  name: 'Rivers and capitals',
  totalCardNum: cards.length,
  childrentIds: ['10'],
  database: 2,
})

await openTopic(topic, cards)
speakThrough(speaker)
useSettings(settings())
settings().gameTypes = [game || 3]
// No service is here to ask for the cards of an empty topic.
if (!cards.length) practice.loadCards = async () => []
if (options.has('full')) practice.save = () => Promise.reject(new Error('disk full'))

/** What the learner has: the results of each answered card, and how many answers are only noted. */
async function kept() {
  const progress = await learner().progress.load()
  return {
    histories: progress.map(({ history }) => history.join('')).sort(),
    noted: (await practice.keptLogs())[0]?.answers.length,
  }
}
Object.assign(window, { kept })

const stage = new Stage(document.querySelector<HTMLElement>('#stage')!, {
  ...routes,
  game: { ...routes.game, load: async () => GameActivity },
  endGame: { ...routes.endGame, load: async () => ResultActivity },
})
navigateThrough(stage)
const mode = options.get('mode') === 'study' ? 'study' : 'practice'
void stage.show({ name: 'game', mode, source: 'TOPIC', topic, topics: [topic] })
