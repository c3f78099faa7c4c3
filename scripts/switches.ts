import type { Plugin } from 'vite'
import { edition } from '../shared/editions/chosen.ts'
import type { Edition } from '../shared/editions/edition'

const { appId, appMode, exam, hasFixedTopics, nestsContent }: Edition = edition
const values = { appId, appMode, exam, hasFixedTopics, nestsContent }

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
          if (!Object.hasOwn(values, name)) return found
          const value = values[name as keyof typeof values]
          return typeof value === 'object' ? found : (JSON.stringify(value) ?? 'undefined')
        }),
    },
  }
}
