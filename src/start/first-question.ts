import { areFilesHere } from '../device/part-files'

/**
 * On a first visit, the parts for the first question arrive while the home screen is being prepared. If the page named
 * them itself, they would delay its own script. Later visits have them on the device, and home comes first. The page
 * imports this before the rest of its script, so that the download doesn't wait for that to run.
 */
export const firstQuestion: Promise<unknown> = areFilesHere()
  ? Promise.resolve()
  : // A tap on the game tries again, and tells if it fails.
    import('../screens/game/game-activity').catch(console.warn)
