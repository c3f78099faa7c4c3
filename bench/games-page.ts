/*
 * Plays a practice game in the real interface and measures how long each action takes to show its
 * result. It starts the game several times, in turn with a plain query for the cards, and then
 * answers nine questions in the last one. Each action clicks an element and then checks frame by
 * frame until the expected element exists.
 */
import { navigateThrough } from '../src/core/places'
import { settings } from '../src/core/settings'
import { Stage } from '../src/frame/stage'
import type { ChoiceQuestionView } from '../src/games/kinds/choice/choice-question'
import type { GameView } from '../src/screens/game/game-view'
import { routes } from '../src/start/routes'
import '../src/widgets/theme.css'
import { compare, median, timeOf } from './bench'
import { openTopic, parentId } from './topic'

/** The time in milliseconds until the result of each action is visible. */
export async function measure() {
  const { bare, topic } = await openTopic()
  settings().gameTypes = [3]
  const stage = new Stage(document.body, routes)
  navigateThrough(stage)

  const start = async () => {
    await stage.show({ name: 'game', mode: 'practice', source: 'TOPIC', topics: [topic] })
    await seen('app-choice-question')
  }
  const { baseline: reading, ours } = await compare(
    () => bare({ read: [['SELECT * FROM Card WHERE parentId = ?', [parentId]]] }),
    start,
  )

  const times = { frame: [] as number[], mark: [] as number[], next: [] as number[] }
  for (let question = 1; question < 10; question++) {
    // An idle wait for one frame is the baseline for the two actions after it.
    times.frame.push(await timeOf(painted))
    times.mark.push(await timeOf(answer))
    times.next.push(await timeOf(goOn))
  }
  return {
    reading,
    start: ours,
    frame: median(times.frame),
    mark: median(times.mark),
    next: median(times.next),
  }
}

const game = () => document.querySelector<GameView>('app-game')!.renderRoot

async function answer() {
  const { question, renderRoot } = game().querySelector<ChoiceQuestionView>('app-choice-question')!
  // The buttons are in the order of the choices, so the index of the right choice also finds its
  // button.
  const right = question.choices.findIndex(choice => choice.right)
  renderRoot.querySelectorAll<HTMLElement>('.choices button')[right]!.click()
  await seen('app-answer-panel')
}

async function goOn() {
  game().querySelector<HTMLElement>('.next')!.click()
  // An answered question also matches the plain element name, so without `:not([answered])` the
  // wait could end at the old one.
  await seen('app-choice-question:not([answered])')
}

async function seen(selector: string) {
  // Waits for a frame before the first check, so even an immediate result costs one frame. There
  // is no time limit.
  do await painted()
  while (!game().querySelector(selector))
}

/** Resolves after the next frame was painted. */
const painted = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
