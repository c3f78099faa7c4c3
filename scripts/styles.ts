import { transform } from 'lightningcss'
import type { Plugin } from 'vite'
import { oldest } from './oldest-browsers.ts'

/** The versions as lightningcss wants them: the major one from the third byte on, the minor one in the second. */
const targets = Object.fromEntries(
  (['chrome', 'safari', 'firefox'] as const).map(name => {
    const [major = 0, minor = 0] = String(oldest[name]).split('.').map(Number)
    return [name, (major << 16) | (minor << 8)]
  }),
)

/** One declaration in a line of its own, as the formatter writes them. */
const declaration = /^( +)([a-z-]+: [^;{}$]+);$/gm

/** The declarations that older browsers need in addition, such as `-webkit-user-select`. */
function prefixed(style: string): readonly string[] {
  const code = Buffer.from(`a{${style}}`)
  const { code: written } = transform({ filename: 'style', code, targets, errorRecovery: true })
  return String(written).match(/-webkit-[^;}]+/g) ?? []
}

const template = /css`[^`]*`/g
const commentOrIndent = /\/\*.*?\*\/|^ +/gms

/**
 * Adds prefixes to the styles of elements, and leaves out comments and indents. Vite does the same in style
 * sheets.
 */
export function styles(): Plugin {
  const known = new Map<string, readonly string[]>()
  return {
    name: 'styles',
    apply: 'build',
    transform: {
      filter: { id: /\/src\/.*\.ts$/, code: 'css`' },
      handler: code =>
        code
          .replace(declaration, (line, indent: string, style: string) => {
            const added = known.get(style) ?? prefixed(style)
            known.set(style, added)
            return [...added.map(more => `${indent}${more};`), line].join('\n')
          })
          .replace(template, style => style.replace(commentOrIndent, '')),
    },
  }
}
