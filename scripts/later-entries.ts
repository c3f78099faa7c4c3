import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'
import { importsOf } from './imports.ts'
import { firstParts } from './preload.ts'

/** The files of lists by the names of these. Other files name the entries in quotes. */
const lists: Readonly<Record<string, string>> = {
  en: 'shared/texts/en.ts',
  pictures: 'src/widgets/signs/pictures.ts',
}
const laterPart = 'virtual:later-'

/** Imports of types, and of parts that are loaded later. */
const otherImports = /^(import|export) type \{[^}]*\} from '[^']*'|\bimport\(\s*'[^']*'\s*\)/gm

/** Names that are put together, such as ``text(`no${side}`)``, can't be found. */
const composedName = /\btext\([^),]*`\w*\$\{.*/

const namesIn = (code: string) => new Set(code.match(/(?<=['"`])\w+(?=['"`])/g))

/** The sources of these files, and of all that they import. */
function sourcesOf(files: readonly string[]) {
  const sources = new Map<string, string>()
  const left = [...files]
  for (let file = left.pop(); file; file = left.pop()) {
    if (sources.has(file) || !file.endsWith('.ts') || Object.values(lists).includes(file)) continue
    const code = readFileSync(file, 'utf8')
    sources.set(file, code)
    left.push(...importsOf(file, code.replace(otherImports, '')))
  }
  return sources
}

/** Reads a list with one entry for each name, as the formatter writes it. */
function readList(file: string) {
  const code = readFileSync(file, 'utf8')
  const [, content = ''] = code.split(/^(?:export const \w+ = \{|\}.*)$/m)
  const entries = content.split(/^(?= {2}\w+:)/m).slice(1)
  const imports = code.match(/^import .*$/gm) ?? []
  return {
    names: entries.map(nameOf),
    /** The code of some entries, and the imports that these need. */
    write(isWanted: (name: string) => boolean) {
      const wanted = entries.filter(entry => isWanted(nameOf(entry))).join('')
      const isUsed = (line: string) => wanted.includes(/import (\w+)/.exec(line)![1]!)
      return { needed: imports.filter(isUsed).join('\n'), object: `{${wanted}}` }
    },
  }
}

const nameOf = (entry: string) => /\w+/.exec(entry)![0]

/**
 * Leaves those messages and icons out of the page's script that the first screens don't name. Each part of the app that
 * names others imports them, so they are there before it can show them.
 */
export function laterEntries(): Plugin {
  const first = new Set<string>()
  let named: ReadonlySet<string> = new Set()
  const later = new Map<string, ReadonlySet<string>>()
  let root = ''
  return {
    name: 'later-entries',
    apply: 'build',
    enforce: 'pre',
    configResolved(config) {
      root = `${config.root}/`
    },
    buildStart() {
      const sources = sourcesOf(['src/start/main.ts', ...firstParts])
      for (const file of sources.keys()) first.add(file)
      named = namesIn([...sources.values()].join('\n'))
      for (const [list, file] of Object.entries(lists)) {
        later.set(list, new Set(readList(file).names.filter(name => !named.has(name))))
      }
    },
    resolveId: id => (id.startsWith(laterPart) ? `\0${id}` : undefined),
    load(id) {
      for (const [list, file] of Object.entries(lists)) {
        if (id === root + file) {
          const { needed, object } = readList(file).write(name => named.has(name))
          return `${needed}\nexport const ${list} = ${object}`
        }
        if (id === `\0${laterPart}${list}`) {
          const { needed, object } = readList(file).write(name => !named.has(name))
          return `${needed}\nimport { ${list} } from '/${file}'\nObject.assign(${list}, ${object})`
        }
      }
      return undefined
    },
    transform: {
      filter: { id: /\/(src|shared)\/.*\.ts$/ },
      handler(code, id) {
        const file = id.slice(root.length)
        const [composed] = composedName.exec(code) ?? []
        if (composed) this.error(`${file}: write the whole names of messages in ${composed}`)
        if (first.has(file) || file.startsWith('shared/texts/')) return
        const names = [...namesIn(code)]
        const needed = [...later].filter(([, entries]) => names.some(name => entries.has(name)))
        return needed.map(([list]) => `import '${laterPart}${list}'\n`).join('') + code
      },
    },
  }
}
