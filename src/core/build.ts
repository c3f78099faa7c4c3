import { version } from '../../package.json'

export { version }

/**
 * When this version was built, like "2026-12-28/10:16:19". It stands in the page: in a script, it would change the names of
 * nearly all files, and each update would load them again.
 */
export const buildTime = () =>
  document.querySelector<HTMLMetaElement>('meta[name=build-time]')!.content
