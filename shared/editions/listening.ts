import type { Edition } from './edition'
import { examScores } from './exam-scores.ts'

/** An English exam with a score; half of it is listening. */
export const listening: Edition = {
  appId: '5702387421413376',
  appName: 'VEK English',
  contentFolder: 'listening',
  androidPackage: 'com.tavrin.vek.english',
  iosStoreId: '',
  appMode: 'language',
  nestsContent: false,
  hasFixedTopics: false,
  exam: {
    scores: examScores,
  },
}
