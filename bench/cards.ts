import { Card } from '../shared/records'
import { GameType } from '../shared/records/codes'

/** Cards of the same size and structure as the real content. */
export const makeCards = (count: number) =>
  Array.from({ length: count }, (_, index) =>
    Card.create({
      id: String(1700000000000 + index),
      parentId: String(1600000000000 + (index % 60)),
      orderIndex: index,
      lastUpdate: 1700000000000,
      frontText: `Which of these cities is the capital of country number ${index}?`,
      backText: `City ${index}`,
      backHint: 'It lies on a river, and its name begins with the first letter of the alphabet.',
      multiChoices: [`City ${index + 1}`, `City ${index + 2}`, `Città ${index + 3}`],
      gameTypes: [GameType.study, GameType.choice, GameType.matching],
    }),
  )
