import { EditionConfig } from '../../../shared/editions/config'
import type { Edition } from '../../../shared/editions/edition'
import { chooseAppId } from '../../core/edition'

/** Switches to another edition until the returned function is called. */
export function useEdition(edition: Edition) {
  const before = { ...EditionConfig }
  Object.assign(EditionConfig, edition)
  chooseAppId(edition.appId)
  return () => {
    Object.assign(EditionConfig, before)
    chooseAppId(before.appId)
  }
}
