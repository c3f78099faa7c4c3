import type { Edition } from './edition'

/** Questions about many subjects. */
export const general: Edition = {
  appId: '4782475343560704',
  appName: 'VEK',
  contentFolder: 'source',
  androidPackage: 'com.tavrin.vek',
  iosStoreId: '',
  appMode: 'exam',
  nestsContent: true,
  hasFixedTopics: true,
  introductionId: '7844842743719963',
}
