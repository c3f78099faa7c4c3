/** A question that can travel inside a challenge. */
export type GameObject = QuizGameObject | TrueFalseGameObject | MatchingGameObject
