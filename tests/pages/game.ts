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
import { setLanguage } from '../../src/texts'
import { speaker } from '../../src/widgets/speaker'

/** The game and its result on their own, with a learner who lives as long as the page. */

const options = new URLSearchParams(location.search)
const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 36 36"><circle cx="18" cy="18" r="16" fill="#3b88c3"/><path d="M8 20l8-10 6 8 4-4 4 8z" fill="#5c913b"/></svg>',
)}`

const questions: Record<string, Partial<Card>[]> = {
  short: [
    {
      frontText: 'Which is the longest river of Europe?',
      backText: 'Volga',
      multiChoices: ['Danube', 'Rhine', 'Dnieper'],
      backHint: 'It flows 3,530 km from the Valdai Hills to the Caspian Sea.',
    },
    {
      frontText: 'Which of these rivers flow into the Black Sea?',
      backTexts: ['Danube', 'Dnieper'],
      multiChoices: ['Rhine', 'Volga'],
    },
  ],
  capitals: [
    { frontText: 'Capital of Peru', backText: 'Lima' },
    { frontText: 'Capital of Chile', backText: 'Santiago' },
    { frontText: 'Capital of Ecuador', backText: 'Quito' },
  ],
  long: [
    {
      frontText:
        'A patient who has been taking an anticoagulant for several years is told before a planned operation to stop it five days earlier. Which of the following statements describes best why the doctors want the medicine to have left the body, and what they will measure on the morning of the operation to be sure of it?',
      backText:
        'The blood would clot too slowly, and the bleeding during and after the operation would be hard to stop; the clotting time is measured.',
      multiChoices: [
        'The blood would clot too quickly, and a clot could close a vessel of the lungs; the number of platelets is measured.',
        'The medicine weakens the effect of the anaesthetic, so that the patient could wake up too early; its level in the blood is measured.',
        'The medicine raises the blood pressure while the patient lies flat; the pressure is measured in both arms.',
      ],
      backHint: 'Anticoagulants slow down clotting. '.repeat(8),
    },
  ],
  picture: [
    {
      frontText: 'What does this picture show?',
      frontImage: picture,
      backText: 'Mountains',
      multiChoices: ['A lake', 'A desert', 'A glacier'],
    },
  ],
  formula: [
    {
      frontText: 'What is the derivative of $f(x) = \\frac{x^{3}}{3} + \\sqrt{x}$?',
      backText: '$x^{2} + \\frac{1}{2\\sqrt{x}}$',
      multiChoices: [
        '$x^{2} + \\sqrt{x}$',
        '$3x^{2} + \\frac{1}{\\sqrt{x}}$',
        '$\\frac{x^{2}}{3}$',
      ],
    },
  ],
  none: [],
}

const cards = (questions[options.get('cards') ?? 'short'] ?? []).map((card, index) =>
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
await setLanguage(Number(options.get('language') ?? 16))
speakThrough(speaker)
useSettings(settings())
// No service is here to ask for the cards of an empty topic.
if (!cards.length) practice.loadCards = async () => []
if (options.has('full')) practice.save = () => Promise.reject(new Error('disk full'))

/** What the learner has: the results of each answered card, and how many answers are only noted. */
async function kept() {
  const progress = await learner().progress.load()
  return {
    histories: progress.map(({ history }) => history.join('')).sort(),
    noted: (await practice.keptLog())?.answers.length,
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
