export interface Score {
  correct: number
  listeningScore: number
  readingScore: number
}

const examEditions = ['5702387421413376']
const none: ReadonlyMap<number, Score> = new Map()
const rows: ReadonlyMap<number, Score> = new Map(
  Array.from({ length: 101 }, (_, correct) => [correct, scoreOf(correct)]),
)

/**
 * The exam scores by number of correct answers in one part.
 * Empty for editions that prepare for no scored exam; their screens hide the scores.
 */
export function scoreTable(appId: string | undefined) {
  return appId && examEditions.includes(appId) ? rows : none
}

function scoreOf(correct: number): Score {
  return {
    correct,
    listeningScore: correct === 0 ? 5 : Math.min(10 + 5 * correct, 495),
    readingScore: correct === 0 ? 5 : Math.max(10, 5 * (correct - 1)),
  }
}
