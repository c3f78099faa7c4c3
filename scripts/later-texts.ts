import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'
import { en } from '../shared/texts/en.ts'
import { importsOf } from './imports.ts'
import { firstParts } from './preload.ts'

const messages = 'shared/texts/en.ts'
const laterMessages = 'virtual:later-texts'

/** Imports of types, and of parts that are loaded later. */
const otherImports = /^(import|export) type \{[^}]*\} from '[^']*'|\bimport\(\s*'[^']*'\s*\)/gm

const wordsOf = (code: string) => new Set(code.match(/\w+/g))

/** The sources of these files, and of all that they import. */
function sourcesOf(files: readonly string[]) {
  const sources = new Map<string, string>()
  const left = [...files]
  for (let file = left.pop(); file; file = left.pop()) {
    if (sources.has(file) || !file.endsWith('.ts') || file === messages) continue
    const code = readFileSync(file, 'utf8')
    sources.set(file, code)
    left.push(...importsOf(file, code.replace(otherImports, '')))
  }
  return sources
}

/**
 * Leaves those English messages out of the page's script that the first screens don't name. Each part of the app that
 * names others imports them, so they are there before it can show them.
 */
export function laterTexts(): Plugin {
  const first = new Set<string>()
  let later: ReadonlySet<string> = new Set()
  let root = ''
  const write = (isWanted: (key: string) => boolean) =>
    JSON.stringify(Object.fromEntries(Object.entries(en).filter(([key]) => isWanted(key))))
  return {
    name: 'later-texts',
    apply: 'build',
    enforce: 'pre',
    configResolved(config) {
      root = `${config.root}/`
    },
    buildStart() {
      const sources = sourcesOf(['src/start/main.ts', ...firstParts])
      for (const file of sources.keys()) first.add(file)
      const named = wordsOf([...sources.values()].join('\n'))
      later = new Set(Object.keys(en).filter(key => !named.has(key)))
    },
    resolveId: id => (id === laterMessages ? `\0${id}` : undefined),
    load(id) {
      if (id === root + messages) return `export const en = ${write(key => !later.has(key))}`
      if (id !== `\0${laterMessages}`) return
      return `import { en } from '/${messages}'
        Object.assign(en, ${write(key => later.has(key))})`
    },
    transform: {
      filter: { id: /\/(src|shared)\/.*\.ts$/ },
      handler(code, id) {
        const file = id.slice(root.length)
        if (first.has(file) || file.startsWith('shared/texts/')) return
        const namesLater = [...wordsOf(code)].some(word => later.has(word))
        return namesLater ? `import '${laterMessages}'\n${code}` : undefined
      },
    },
  }
}
