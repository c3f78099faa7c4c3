/*
 * During development, MathJax's files are read from the installed packages on each request, while
 * a build copies a chosen set of them into its output. Both use the same addresses: what follows
 * `mathjax/font/` comes from the font package, and the rest from the engine's. The two patterns
 * limit only the build, so a file that they leave out still loads during development.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { sep } from 'node:path'
import type { Plugin } from 'vite'

const engine = 'node_modules/mathjax/'
const font = 'node_modules/@mathjax/mathjax-newcm-font/'

const engineFiles =
  /^(LICENSE|(startup|core|input\/(tex|mml)|input\/(tex|mml)\/extensions\/.*|output\/svg|a11y\/assistive-mml|ui\/safe)\.js)$/

/** The fonts for common formulas. The rest of the font is for rare scripts and symbols. */
const fontFiles =
  /^(LICENSE|svg(\/dynamic\/(accents|m?arrows|calligraphic|double-struck|fraktur|latin(-[bi])?|math|monospace|sans-serif(-[bir]+)?|script|m?shapes|symbols|variants))?\.js)$/

/** Serves MathJax and its parts under `mathjax/`. */
export function mathjax(): Plugin {
  return {
    name: 'mathjax',
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const path = request.url?.match(/^\/mathjax\/([\w/-]+\.js)/)?.[1]
        // For example, `/mathjax/font/svg.js` gives `font/svg.js`, which without its first five
        // characters is `svg.js` in the font's folder.
        const file = path?.startsWith('font/') ? font + path.slice(5) : engine + path
        if (!path || !existsSync(file)) return next()
        response.setHeader('Content-Type', 'text/javascript')
        response.end(readFileSync(file))
      })
    },
    generateBundle() {
      for (const [folder, wanted, target] of [
        [engine, engineFiles, 'mathjax/'],
        [font, fontFiles, 'mathjax/font/'],
      ] as const) {
        for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
          // Windows separates folders with backslashes, which the patterns wouldn't match.
          const path = name.split(sep).join('/')
          if (!wanted.test(path)) continue
          this.emitFile({
            type: 'asset',
            fileName: target + path,
            source: readFileSync(folder + path),
          })
        }
      }
    },
  }
}
