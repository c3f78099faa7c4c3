// What others do, and what the learner does on other devices. Loaded after the first screen, since new learners have
// none of it.
export { followOtherDevices } from '../data/learner/other-devices'
export { countNotices, hearNotices } from '../data/people/notices'
