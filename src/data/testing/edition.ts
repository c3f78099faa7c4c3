import { chooseAppId } from '../../core/edition'
import { EditionConfig } from '../../model/edition'
import type { Edition } from '../../model/editions/edition'

/** Switches to another edition until the returned function is called. */
export function useEdition(edition: Edition) {
  const before = { ...EditionConfig }
  Object.assign(EditionConfig, { exam: undefined }, edition)
  chooseAppId(edition.appId)
  return () => {
    Object.assign(EditionConfig, { exam: undefined }, before)
    chooseAppId(before.appId)
  }
}
