import type { Edition } from './edition'

/** An English exam with a score; half of it is listening. */
export const listening: Edition = {
  appId: '5702387421413376',
  appName: 'VEK English',
  androidPackage: 'com.tavrin.vek.english',
  iosStoreId: '',
  productFamily: 'learning',

  contentFolder: 'listening',
  introductionId: undefined,
  nestsContent: false,
  hasFixedTopics: false,

  appMode: 'language',
  hasExamScore: true,
  examTips: 'toeic',

  letsChooseCount: false,
  mixesByLevel: false,
  announcesRepeats: false,
  showsLevels: false,
  separatesLanguages: false,
  listsComingTopics: true,
  listsVideos: true,
  hasTutorial: false,
}
