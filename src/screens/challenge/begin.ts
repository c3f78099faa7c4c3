import {
  type ChallengeRun,
  isLeft,
  isPlayed,
  proceed,
} from '../../../shared/learning/challenge-run'
import { readQuiz } from '../../../shared/questions/quizzes'
import type { ChallengeCoupleInfo, Profile } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { currentPlace, goTo, type Place } from '../../core/places'
import { attempt, ui, withLoading } from '../../core/ui'
import {
  beginReceived,
  drawCards,
  keptRuns,
  loadGame,
  newRun,
  receivedRun,
} from '../../data/challenges/challenges'
import { sounds } from '../../device/sounds'
import { drawQuizzes } from '../../games/challenges/draw'
import { dialogStack } from '../../widgets/dialogs/dialog-stack'
import { stillHere } from '../../widgets/dialogs/still-here'

/** Draws more cards than needed, since not every card is suitable for a challenge. */
const choiceOfCards = 3

export interface ChallengeOptions {
  readonly questions: number
  readonly seconds: number
}

export const usualOptions: ChallengeOptions = { questions: 10, seconds: 20 }

/** The number of questions and the time for each, such as "10 × 20 s". */
export const summaryOf = ({ questions, seconds }: ChallengeOptions) =>
  `${questions} × ${seconds > 0 ? `${seconds} s` : text('unlimitedTime')}`

/** Starts a new challenge. Shows a message if there is no opponent or no question. */
export async function challenge(
  opponents: readonly Profile[],
  { questions, seconds }: ChallengeOptions = usualOptions,
): Promise<void> {
  if (!opponents.length) return ui.toast(text('selectOnePlayer'))
  if (isPlaying()) return goOn()
  sounds.play('SFX_Play.mp3')
  const isHere = stillHere()
  await attempt(() =>
    withLoading(async () => {
      const quizzes = await drawQuizzes(await drawCards(questions * choiceOfCards), questions)
      if (!isHere()) return
      if (quizzes.length) play(newRun(opponents, quizzes, seconds))
      else ui.toast(text('challengeDataUnsuitable'))
    }),
  )
}

/** Starts the learner's turn in a challenge from somebody else. */
export async function accept(couple: ChallengeCoupleInfo): Promise<void> {
  if (isPlaying()) return goOn()
  const isHere = stillHere()
  await attempt(() =>
    withLoading(async () => {
      const running = (await keptRuns()).find(run => run.received?.coupleId === couple.id)
      if (running && isHere()) return play(running)
      const game = await loadGame(couple.gameId!)
      if (!isHere()) return
      const run = game && receivedRun(couple, game)
      const quizzes = run?.quizzes.filter(quiz => readQuiz(quiz)) ?? []
      if (!run || !quizzes.length) return ui.toast(text('noDataFound'))
      beginReceived(run)
      play({ ...run, quizzes })
    }),
  )
}

const lobby: Place = { name: 'challenge' }

const isPlaying = () => currentPlace()?.name === 'challengeGame'

/** Notices also lead to challenges while the learner plays one, which has to end first. */
function goOn() {
  dialogStack.closeAll()
  ui.toast(text('runningChallenge'))
}

/** Ignores a second tap on "Play", which would start another challenge. */
export function play(run: ChallengeRun) {
  if (isPlaying()) return
  // The clock runs, so nothing may cover the game, such as the comments above which a notice was opened.
  dialogStack.closeAll()
  goTo({ name: 'challengeGame', run, previous: lobby })
}

/** The unfinished challenge, if the learner left one or closed the app during it. */
export async function findRunning() {
  const kept = await keptRuns()
  const now = Date.now()
  return kept.find(run => !isPlayed(proceed(run, now)) && !isLeft(run, now))
}
