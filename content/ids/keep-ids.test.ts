/*
 * Checks that ids survive changes to the content, using small texts made up here. A published
 * version is edited in many ways, and each version is read together with the id list that came
 * from the one before, as in successive builds. Then the ids before and after are compared by the
 * text of their lines. Two more tests cover the advice for reworded questions and the reading of
 * committed files.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readContent } from '../reading/content'
import { publishedIds } from '../reading/history'
import { idFile } from './id-list'

const outline = `# Tests (tests)
- Signs
  - [Warnings](signs/warnings.txt)
  - [Orders](signs/orders.txt)
- [Reading](reading.txt)`

/**
 * All signs ask the same question, so only the picture and the answers can tell them apart.
 */
const sign = (picture: string, answer: string, ...wrong: string[]) =>
  `picture: ${picture}\nWhat does this sign mean?\n= ${answer}\n${wrong.map(each => `- ${each}`).join('\n')}`

const warnings = [
  sign('🚸', 'Children may cross', 'Playground'),
  sign('🦌', 'Wild animals', 'Zoo'),
  sign('🚧', 'Roadworks', 'End of the road'),
  'How long is the way to stop at 50 km/h?\n= 40 m\n- 20 m',
]
const orders = [
  sign('🛑', 'Stop', 'Slow down'),
  sign('⛔', 'No entry', 'No parking'),
  'May you overtake here?\n= No\n- Yes',
  'Who has to give way at a roundabout?\n= Whoever drives in\n- Whoever is in it',
]
const passage = `type: passage
A long way home.
Tom was tired when he left the garage.
It was raining.

How was the weather?
= Wet
- Dry

How was Tom?
= Tired
- Happy`

type Texts = Record<string, string>
const published: Texts = {
  'outline.md': outline,
  'signs/warnings.txt': warnings.join('\n\n'),
  'signs/orders.txt': orders.join('\n\n'),
  'reading.txt': passage,
}

/** The ids of all lines of the list, by their text. */
const idsIn = (list: string) =>
  new Map([...list.matchAll(/^ *(\d{16}) (.+)$/gm)].map(([, id = '', text = '']) => [text, id]))

/** Packs one version after another, each with the list that was written before. */
function publish(...versions: Texts[]) {
  // With an empty list, the first version gets new ids. These are hashes of names, so separate
  // calls that begin with the same texts can be compared.
  let list = ''
  for (const texts of versions) {
    list = readContent(new Map([...Object.entries(texts), [idFile, list]])).ids
  }
  // Lines of gone items start with "- " and don't match, so a lost id is missing here. The keys
  // include the answers after " => ", which keeps the signs apart.
  return idsIn(list)
}

const edit = (file: string, from: string, to: string, texts = published): Texts => {
  // If the text isn't found, replace changes nothing, and the case would pass without testing
  // anything.
  expect(texts[file]).toContain(from)
  return { ...texts, [file]: texts[file]!.replace(from, to) }
}

const { 'signs/warnings.txt': _, ...withoutWarnings } = published
const renamed = {
  ...withoutWarnings,
  'outline.md': outline.replace('signs/warnings', 'dangers').replace('- Signs', '- Traffic signs'),
  'dangers.txt': warnings.join('\n\n'),
}
/**
 * Three of the four questions go to b.txt, so that topic takes over the id of warnings.txt, and
 * a.txt gets a new one.
 */
const split = {
  ...withoutWarnings,
  'outline.md': outline.replace(
    '[Warnings](signs/warnings.txt)',
    '[A](signs/a.txt)\n  - [B](signs/b.txt)',
  ),
  'signs/a.txt': warnings.slice(0, 1).join('\n\n'),
  'signs/b.txt': warnings.slice(1).join('\n\n'),
}
const moved = {
  ...published,
  'signs/warnings.txt': warnings.slice(1).join('\n\n'),
  'signs/orders.txt': [...orders, warnings[0]].join('\n\n'),
}
/**
 * The id of the cut question stays in the list among those that are gone, where a later version
 * can find it.
 */
const cut = { ...published, 'signs/warnings.txt': warnings.slice(1).join('\n\n') }
const corrected = [
  edit('signs/orders.txt', 'Who has to give way at a roundabout', 'Who gives way at roundabouts'),
  edit('signs/warnings.txt', '= Wild animals', '= Animals cross'),
  edit('signs/warnings.txt', 'How long is the way to stop', 'What is the stopping distance'),
  edit('reading.txt', 'A long way home.\nTom was tired', 'Home.\nTom had a headache'),
  edit('reading.txt', 'How was the weather', 'What was the weather like'),
  edit(
    'signs/orders.txt',
    'May you overtake here?',
    'id: May you overtake here?\nWhat about overtaking?',
  ),
]

test.each<[string, ...Texts[]]>([
  ['the outline is sorted', edit('outline.md', '- Signs', '- Traffic signs')],
  ...corrected.map((version): [string, Texts] => ['a question is corrected', version]),
  ['a file and its folder are renamed', renamed],
  [
    'a question is corrected in a file that is renamed',
    edit('dangers.txt', '= 40 m', '= Forty metres', renamed),
  ],
  ['a file is split', split],
  ['a question moves to another file', moved],
  ['a question is cut, and pasted after the next build', cut, moved],
  ['a question is deleted and comes back', cut, published],
])('all keep their ids if %s', (_name, ...versions) => {
  const before = publish(published)
  const after = publish(published, ...versions)
  expect([...after.values()]).toEqual(expect.arrayContaining([...before.values()]))
  // A text that was there before must have its old id. A new text is compared with its own id, so
  // it passes.
  for (const [text, id] of after) expect(before.get(text) ?? id, text).toBe(id)
  expect(publish(published, ...versions, published)).toEqual(before)
})

test('a question that gets its old id back is not reported as gone', () => {
  let list = ''
  const pack = (question: string) => {
    const files = { 'outline.md': '# T (tests)\n- [A](a.txt)', 'a.txt': question, [idFile]: list }
    const { ids, warnings } = readContent(new Map(Object.entries(files)))
    list = ids
    return warnings
  }
  const reworded = 'Which corner is perfect?\n= A square one\n- A round one'
  expect(pack('How many degrees?\n= 90\n- 45')).toEqual([])
  // The new wording is too different to be recognised, so the question gets a new id, and the
  // warning names the old one to put before it.
  const [id = ''] = /id: \d+/.exec(pack(reworded).join()) ?? []
  // Now the id of the draft is gone, but this isn't reported, since the same question is still
  // there with the id that was set.
  expect(pack(`${id}\n${reworded}`)).toEqual([])
  expect(list).toContain(`${id.slice(4)} Which corner`)
})

test('published files are read like the present ones', () => {
  const folder = mkdtempSync(join(tmpdir(), 'content-'))
  const git = (...args: string[]) => execFileSync('git', args, { cwd: folder })
  writeFileSync(join(folder, 'outline.md'), '# T (tests)\r\n- [A](a.txt)')
  writeFileSync(join(folder, 'a.txt'), '\uFEFFlanguage: fr\r\n\r\nQui ?\r\n= a\r\n- b')
  git('init', '-q')
  git('add', '.')
  git('-c', 'user.name=A', '-c', 'user.email=a@example.org', 'commit', '-qm', 'A')
  // No list of ids was committed, so these items come from the content itself. Neither the byte
  // order mark nor the carriage returns may show up in their texts.
  expect(publishedIds(folder).map(({ text }) => text)).toEqual(['[T]', '[a.txt]', 'Qui ?'])
  rmSync(folder, { recursive: true })
})
