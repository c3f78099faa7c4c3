export { version } from '../../package.json'

/**
 * When this version was built, like "2026-12-28/10:16:19". It stands in the page: in a script, a new date alone would
 * change the names of nearly all scripts, and learners would load them again.
 */
export const buildTime = () =>
  document.querySelector<HTMLMetaElement>('meta[name=build-time]')!.content
