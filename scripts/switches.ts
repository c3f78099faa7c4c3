import type { Plugin } from 'vite'
import { edition } from '../shared/editions/chosen.ts'

/**
 * Replaces the edition's switches by their values, so that the build leaves out what only other
 * editions need.
 */
export function switches(): Plugin {
  return {
    name: 'switches',
    apply: 'build',
    transform: {
      filter: { id: /\/(shared|src)\/.*\.ts$/, code: 'EditionConfig.' },
      handler: code =>
        code.replace(/\bEditionConfig\.(\w+)\b/g, (found, name) => {
          if (!Object.hasOwn(edition, name)) return found
          return JSON.stringify(edition[name as keyof typeof edition]) ?? 'undefined'
        }),
    },
  }
}
