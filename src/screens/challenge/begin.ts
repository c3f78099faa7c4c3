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
import { drawQuizzes, readQuiz } from '../../games/challenge-questions'
import { type ChallengeRun, isPlayed, proceed } from '../../model/learning/challenge-run'
import type { ChallengeCoupleInfo, Profile } from '../../model/records'
import { text } from '../../texts'

/** More cards than questions, since not every card suits a challenge. */
const choiceOfCards = 3

export interface ChallengeOptions {
  readonly questions: number
  readonly seconds: number
}

export const usualOptions: ChallengeOptions = { questions: 10, seconds: 20 }

/** Begins a new challenge, unless there is nobody to play against or nothing to ask. */
export async function challenge(
  opponents: readonly Profile[],
  { questions, seconds }: ChallengeOptions = usualOptions,
): Promise<void> {
  if (!opponents.length) return ui.toast(text('selectOnePlayer'))
  sounds.play('SFX_Play.mp3')
  await attempt(() =>
    withLoading(async () => {
      const quizzes = await drawQuizzes(await drawCards(questions * choiceOfCards), questions)
      if (quizzes.length) play(newRun(opponents, quizzes, seconds))
      else ui.toast(text('challengeDataUnsuitable'))
    }),
  )
}

/** Begins the learner's part in somebody else's challenge. */
export async function accept(couple: ChallengeCoupleInfo): Promise<void> {
  await attempt(() =>
    withLoading(async () => {
      const running = (await keptRuns()).find(run => run.received?.coupleId === couple.id)
      if (running) return play(running)
      const game = await loadGame(couple.gameId!)
      const run = game && receivedRun(couple, game)
      const quizzes = run?.quizzes.filter(quiz => readQuiz(quiz)) ?? []
      if (!run || !quizzes.length) return ui.toast(text('noDataFound'))
      beginReceived(run)
      play({ ...run, quizzes })
    }),
  )
}

const lobby: Place = { name: 'challenge' }

/** A second tap on "Play" must not begin another one over it. */
export function play(run: ChallengeRun) {
  if (currentPlace()?.name !== 'challengeGame')
    goTo({ name: 'challengeGame', run, previous: lobby })
}

/** The challenge that still runs, although the app was closed or the learner went elsewhere. */
export const findRunning = async () =>
  (await keptRuns()).find(run => !isPlayed(proceed(run, Date.now())))
