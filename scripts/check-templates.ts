import { readFileSync } from 'node:fs'
import { resolve as absolute, relative } from 'node:path'
import type { Expression, Node, TaggedTemplateExpression } from 'typescript/ast'
import {
  isCallExpression,
  isTaggedTemplateExpression,
  isTemplateExpression,
} from 'typescript/ast/is'
import { createFileSystemLayer } from 'typescript/fs'
import { API } from 'typescript/sync'
import { filesIn, importsOf } from './imports'

// Checks the elements, attributes, properties and events in all templates. The compiler does most of
// it: it reads each file with types added to the templates. For instance, `.label=${value}` becomes
// `.label=${(value) satisfies HTMLElementTagNameMap['app-button']['label']}`.
//
// lit-analyzer, the ready-made checker, misses wrong names and details of events, and needs TypeScript 5.

/** Text that is inserted into a file for the compiler. */
interface Addition {
  readonly at: number
  readonly text: string
  /** The position that an error in this text is about. */
  readonly about: number
}

interface Template {
  readonly additions: Addition[]
  /** The elements of the app in the template, with their positions. */
  readonly elements: Map<string, number>
}

/** Stands for the expressions while the markup of a template is read. */
const filler = '\u0001'
const valuePattern = `"[^"]*"|'[^']*'|[^\\s"'>]+`
const tagPattern = new RegExp(
  `<([a-z][a-z0-9-]*)((?:\\s+[^\\s=>"'/]+(?:\\s*=\\s*(?:${valuePattern}))?)*)\\s*/?>`,
  'g',
)
const attributePattern = new RegExp(`([^\\s=>"']+)(?:\\s*=\\s*(${valuePattern}))?`, 'g')
/** Attributes that all elements have. */
const common =
  /^(aria-.+|class|data-.+|dir|hidden|id|inert|lang|part|role|slot|style|tabindex|title)$/

const ownElements = 'HTMLElementTagNameMap'
const allElements = `${ownElements} & SVGElementTagNameMap`
/** Whether an element is defined by the app. */
const isOwn = (tag: string) => tag.includes('-')

/** The compiler's paths have slashes, on Windows, too. */
const resolve = (path: string) => absolute(path).replaceAll('\\', '/')

const types = `import('${resolve('scripts/template-types')}')`

const sources = new Map(filesIn('src').map(name => [name, readFileSync(name, 'utf8')]))

const matchesIn = (pattern: RegExp) =>
  [...sources].flatMap(([name, text]) =>
    [...text.matchAll(pattern)].map(match => ({ name, match })),
  )

/** The files in which the elements are defined. */
const definitions = new Map(
  matchesIn(/@customElement\('([^']+)'\)/g).map(({ name, match }) => [match[1]!, name]),
)

/** The names of the properties that have attributes, by the name of the attribute. */
const properties = new Map(
  matchesIn(/@property\(([^)]*)\)\s+(?:(?:override|readonly) )*(\w+)/g).flatMap(({ match }) => {
    const [, options = '', name = ''] = match
    if (options.includes('attribute: false')) return []
    return [[/attribute: '([^']+)'/.exec(options)?.[1] ?? name.toLowerCase(), name] as const]
  }),
)

/**
 * The file up to the end of a template, in which filler of the same length replaces the expressions,
 * and the expressions by their positions.
 */
function markupOf({ template }: TaggedTemplateExpression, source: string) {
  const expressions = new Map<number, Expression>()
  let markup = source.slice(0, template.end)
  for (const { expression } of isTemplateExpression(template) ? template.templateSpans : []) {
    const start = source.lastIndexOf('${', expression.pos)
    const end = source.indexOf('}', expression.end) + 1
    markup = markup.slice(0, start) + filler.repeat(end - start) + markup.slice(end)
    expressions.set(start, expression)
  }
  return { markup, expressions }
}

function readTemplate(template: TaggedTemplateExpression, source: string): Template {
  const { expressions, markup } = markupOf(template, source)
  const additions: Addition[] = []
  const elements = new Map<string, number>()
  const check = (about: number, text: string) =>
    additions.push({ at: source.length, text: `\n;${text}`, about })

  function checkAttribute(tag: string, [whole, name = '', value = '']: string[], at: number) {
    const element = `${ownElements}['${tag}']`
    const expression = value.startsWith(filler) && expressions.get(at + whole!.indexOf(filler))
    const checkValue = (type: string) => {
      if (!expression) return
      const { pos, end } = unwrapped(expression)
      additions.push({ at: pos, text: '(', about: at })
      additions.push({ at: end, text: `) satisfies ${type}`, about: at })
    }
    if (name.startsWith('.')) return checkValue(`${element}['${name.slice(1)}']`)
    if (name.startsWith('@')) return checkValue(`${types}.Listener<${element}, '${name.slice(1)}'>`)
    const plain = name.replace('?', '')
    if (!isOwn(tag) || name.startsWith(filler) || common.test(plain)) return
    const type = `${element}['${properties.get(plain) ?? plain}']`
    check(at, `null! as ${type}`)
    if (name === plain) checkValue(`${types}.Attribute<${type}>`)
    if (value && !value.includes(filler)) {
      check(at, `${value} satisfies ${types}.Attribute<${type}>`)
    }
  }

  tagPattern.lastIndex = template.template.pos
  for (const { 1: tag = '', 2: attributes = '', index } of markup.matchAll(tagPattern)) {
    if (isOwn(tag) && !elements.has(tag)) elements.set(tag, index)
    check(index, `null! as (${isOwn(tag) ? ownElements : allElements})['${tag}']`)
    for (const attribute of attributes.matchAll(attributePattern)) {
      checkAttribute(tag, attribute, index + 1 + tag.length + attribute.index)
    }
  }
  return { additions, elements }
}

/** The value itself in `live(value)`. */
const unwrapped = (expression: Expression): Expression =>
  isCallExpression(expression) && expression.getText().startsWith('live(')
    ? expression.arguments[0]!
    : expression

function templatesIn(file: Node, source: string): Template[] {
  const found: Template[] = []
  const visit = (node: Node) => {
    if (isTaggedTemplateExpression(node) && node.tag.getText() === 'html') {
      found.push(readTemplate(node, source))
    }
    node.forEachChild(visit)
  }
  visit(file)
  return found
}

/** The files as the compiler reads them. */
const extended = new Map<string, { text: string; additions: readonly Addition[] }>()

const compiler = new API()

const mistakes = new Set<string>()
function report(name: string, position: number, message: string) {
  const line = sources.get(name)!.slice(0, position).split('\n').length
  mistakes.add(`${name}:${line}: ${message}`)
}

for (const [name, source] of sources) {
  if (!source.includes('html`')) continue
  const { sourceFile } = compiler.createSourceFile(resolve(name), source)
  const templates = templatesIn(sourceFile, source)
  const imported = [name, ...importsOf(name, source)]
  for (const [tag, position] of templates.flatMap(({ elements }) => [...elements])) {
    const definition = definitions.get(tag)
    if (definition && !imported.includes(definition)) {
      report(name, position, `import ${definition}, which defines <${tag}>`)
    }
  }
  const additions = templates.flatMap(template => template.additions).sort((a, b) => a.at - b.at)
  let text = ''
  let end = 0
  for (const addition of additions) {
    text += source.slice(end, addition.at) + addition.text
    end = addition.at
  }
  extended.set(resolve(name), { text: text + source.slice(end), additions })
}

/** The position in the source for one in the extended file. */
function sourcePosition(additions: readonly Addition[], position: number) {
  let added = 0
  for (const { about, at, text } of additions) {
    if (position < at + added) break
    added += text.length
    if (position < at + added) return about
  }
  return position - added
}

const { program } = compiler
  .createSnapshot({
    openProjects: [resolve('tsconfig.json')],
    fileSystem: createFileSystemLayer([...extended].map(([name, { text }]) => [name, text])),
  })
  .getProjects()[0]!
for (const { fileName = '', pos, text } of program.getSemanticDiagnostics()) {
  const { additions } = extended.get(fileName) ?? {}
  if (additions) report(relative('.', fileName), sourcePosition(additions, pos), text)
}
compiler.close()

for (const mistake of mistakes) console.error(mistake)
console.log(mistakes.size ? `${mistakes.size} mistakes in templates` : 'Templates are right')
process.exit(mistakes.size ? 1 : 0)
