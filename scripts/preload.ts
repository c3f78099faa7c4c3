import type { Plugin } from 'vite'

const firstContent = 'virtual:first-content'

/** What a new learner needs for the first question, besides the page's own script (see `src/start/first-question.ts`). */
export const firstParts = [
  'src/screens/game/game-activity.ts',
  // The kinds in the first game, which begins when all of them are there.
  'src/games/kinds/choice/choice-question.ts',
  'src/games/kinds/matching/matching-question.ts',
  'src/games/kinds/spelling/tiles-question.ts',
  'src/games/kinds/statement/statement-question.ts',
]

/**
 * Joins the parts for the first question into one file, and adds a preload link for the content that the home screen
 * needs on a first visit. It is loaded as a plain file for `src/device/part-files.ts`, since browsers remember scripts
 * that failed to load.
 */
export function preload(): Plugin {
  const joined = new Set<string>()
  return {
    name: 'preload',
    apply: 'build',
    config: () => ({
      build: {
        rolldownOptions: {
          output: {
            codeSplitting: {
              groups: [
                { name: 'page', tags: ['$initial'], priority: 1 },
                { name: 'first-question', test: (id: string) => joined.has(id) },
              ],
            },
          },
        },
      },
    }),
    buildEnd() {
      /** The modules that these import, without those that are there already. */
      const reach = (from: readonly string[], present: ReadonlySet<string>) => {
        const found = new Set<string>()
        const left = [...from]
        for (let id = left.pop(); id; id = left.pop()) {
          if (found.has(id) || present.has(id)) continue
          found.add(id)
          left.push(...(this.getModuleInfo(id)?.importedIds ?? []))
        }
        return found
      }
      const ids = [...this.getModuleIds()]
      const page = reach(
        ids.filter(id => this.getModuleInfo(id)?.isEntry),
        new Set(),
      )
      const roots = ids.filter(id => firstParts.some(part => id.endsWith(part)))
      if (roots.length < firstParts.length)
        throw new Error(`Some of these are missing: ${firstParts.join()}`)
      for (const id of reach(roots, page)) joined.add(id)
    },
    transformIndexHtml: {
      order: 'post',
      handler(_html, { bundle = {} }) {
        const chunk = Object.values(bundle).find(
          each => each.type === 'chunk' && each.moduleIds.some(id => id.endsWith(firstContent)),
        )
        if (!chunk) throw new Error(`The build has no file for ${firstContent}`)
        const attrs = { rel: 'preload', as: 'fetch', crossorigin: true, href: `/${chunk.fileName}` }
        return [{ tag: 'link', injectTo: 'head', attrs }]
      },
    },
  }
}
