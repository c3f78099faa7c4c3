/*
 * Calls the plugin's transform directly, with an `error` that throws, to check which calls of
 * `text` it refuses.
 */
import { expect, test } from 'vitest'
import { laterEntries } from './later-entries'

type Build = (this: { error(message: string): never }, code: string, id: string) => string
const { handler } = laterEntries().transform as unknown as { handler: Build }
const error = (message: string) => {
  throw new Error(message)
}

test.each([
  [`text('daysInARow', \`\${count}\`)`, true],
  [`text(\n  'daysInARow',\n  \`\${count}\`,\n)`, true],
  [`text(\`no\${side}\`)`, false],
  [`text(\n  isLeft ? \`no\${side}\` : 'none',\n  count,\n)`, false],
])('only the names of messages must be whole: %s', (code, isRight) => {
  const build = () => handler.call({ error }, code, 'src/widget.ts')
  // Without `buildStart`, no names count as later, so accepted code comes back without added
  // imports.
  if (isRight) expect(build()).toBe(code)
  else expect(build).toThrow('write the whole names')
})
