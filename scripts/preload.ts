import type { Plugin } from 'vite'

/** The modules that a new learner needs for the first question, besides the page's own script. */
const parts = ['virtual:first-content', 'game/game-activity.ts']

/**
 * Adds preload links, so that the browser loads all of these at once instead of one after the other. They are loaded
 * as plain files for `src/device/part-files.ts`, since browsers remember scripts that got lost on their way.
 */
export function preload(): Plugin {
  return {
    name: 'preload',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const files = new Set<string>()
        const add = (file: string) => {
          const chunk = bundle[file]
          if (chunk?.type !== 'chunk' || files.has(file) || html.includes(file)) return
          files.add(file)
          for (const other of chunk.imports) add(other)
        }
        for (const part of parts) {
          const chunk = Object.values(bundle).find(
            each => each.type === 'chunk' && each.facadeModuleId?.endsWith(part),
          )
          if (!chunk) throw new Error(`The build has no file for ${part}`)
          add(chunk.fileName)
        }
        return [...files].map(file => ({
          tag: 'link',
          injectTo: 'head',
          attrs: { rel: 'preload', as: 'fetch', crossorigin: true, href: `/${file}` },
        }))
      },
    },
  }
}
