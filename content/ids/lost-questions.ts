import { groupBy } from '../../shared/basics/group'
import type { Mistakes } from '../files/mistakes'
import { idFile, type ListedItem } from './id-list'
import type { KeptIds } from './keep-ids'

/** More deleted questions of a topic are only counted. */
const mostNamed = 5
/** More happen only if somebody replaces all of the content. */
const mostCounted = 300

/**
 * Tells which questions are gone, with their lines in the new list. If these are many, as from a deleted
 * file, it only tells how many.
 */
export function warnOfLost({ listed, lost }: KeptIds, list: string, mistakes: Mistakes) {
  const lines = list.split('\n')
  const warn = (isMeant: (line: string) => boolean, what: string, advice = '') => {
    const reason = `${what} gone, with all that learners did there${advice}`
    mistakes.warn(idFile, lines.findIndex(isMeant) + 1, reason)
  }
  const whole = withoutParts(lost)
  if (whole.length > mostCounted) {
    warn(line => line.startsWith('- '), `${whole.length} questions are`)
    return
  }
  for (const [parentId, gone] of groupBy(whole, each => each.parentId)) {
    const parent = listed.find(({ id }) => id === parentId)
    if (gone.length > mostNamed || parent?.isGone) {
      const file = parent?.text.slice(1, -1)
      warn(line => line.includes(gone[0]!.id), `${gone.length} questions of ${file} are`)
      continue
    }
    for (const { id, text } of gone) {
      const advice = `; if you have only reworded it, put "id: ${id}" before it`
      warn(line => line.includes(id), `"${text}" is`, advice)
    }
  }
}

/** Leaves out the questions of a passage that is gone itself. */
function withoutParts(lost: readonly ListedItem[]) {
  const ids = new Set(lost.map(({ id }) => id))
  return lost.filter(({ parentId = '' }) => !ids.has(parentId))
}
