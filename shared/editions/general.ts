import type { Edition } from './edition'

/** Questions about many subjects. */
export const general: Edition = {
  appId: '4782475343560704',
  appName: 'VEK',
  androidPackage: 'com.tavrin.vek',
  iosStoreId: '',
  productFamily: 'learning',

  contentFolder: 'general',
  introductionId: '7844842743719963',
  nestsContent: true,
  hasFixedTopics: true,

  appMode: 'exam',
  hasExamScore: false,
  examTips: undefined,

  letsChooseCount: true,
  mixesByLevel: true,
  announcesRepeats: true,
  showsLevels: true,
  separatesLanguages: true,
  listsComingTopics: false,
  listsVideos: false,
  hasTutorial: true,
}
