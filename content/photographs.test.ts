/*
 * Writes a small content folder to a temporary directory, packs it, and checks what arrives in the
 * database and the media. The first run must fail at a damaged picture; after that file is
 * replaced, the second one must succeed.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { unzipSync } from 'fflate'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { packForApp } from './build'
import { readContent } from './content'
import { bytesOf, readFiles } from './files'
import { shrinkPhotographs } from './photographs'

/**
 * The noise makes the picture compress badly, as a real photograph does.
 */
const photograph = (width: number, height: number) =>
  sharp({
    create: {
      width,
      height,
      channels: 3,
      background: 'green',
      noise: { type: 'gaussian', mean: 99, sigma: 9 },
    },
  })

test('photographs and recordings of a teacher become part of the cards', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'content-'))
  for (const name of ['pictures', 'sounds']) mkdirSync(join(folder, name))
  const write = (path: string, content: string | Buffer) =>
    writeFileSync(join(folder, path), content)
  write('outline.md', '# Tests (tests)\n- [Birds](birds.txt)\n- [Words](words.txt)')
  write(
    'birds.txt',
    'picture: owl.JPG\nsound: owl.mp3\nWho?\n= Owl\n- Duck\n\npicture: cut.png\nWho?\n= Duck\n- Owl',
  )
  write('words.txt', 'sound: hot.m4a => chaud.wav\nhot => chaud\ncold => froid')
  write('pictures/owl.JPG', await photograph(3000, 2000).jpeg().toBuffer())
  const whole = await photograph(300, 200).png().toBuffer()
  // Half of the bytes still begin like a PNG file, but the image data breaks off.
  write('pictures/cut.png', whole.subarray(0, whole.length / 2))
  // Each recording contains just its own name, so the checks below can tell which file arrived
  // where.
  for (const name of ['owl.mp3', 'hot.m4a', 'chaud.wav']) write(`sounds/${name}`, name)

  // Reads the folder again on each call, so that the second run sees the replaced picture.
  const pack = async () => {
    const files = await shrinkPhotographs(readFiles(folder))
    return packForApp(readContent(files), files)
  }
  await expect(pack()).rejects.toThrow(`birds.txt:7: the picture "cut.png" can't be read`)
  write('pictures/cut.png', whole)
  const packed = await pack()

  const [database] = [...packed].find(([path]) => /^content\/vek/.test(path))!.slice(1)
  const content = new Database(database as Buffer)
  const cardOf = (text: string) =>
    content.prepare('SELECT * FROM Card WHERE backText = ?').get(text) as Record<string, string>
  const { width, height } = await sharp(bytesOf(cardOf('Owl').frontImage!)).metadata()
  // The width shrinks from 3000 to 1000, and 2000 / 3 is rounded to 667.
  expect([width, height]).toEqual([1000, 667])
  expect(cardOf('Duck').frontImage).toMatch(/^data:image\/(png|webp)/)

  const { frontSound, backSound } = cardOf('chaud')
  // The names of packed recordings are made from hashes, so they are looked up through the card's
  // fields.
  expect(packed.get(`media/${frontSound}`)?.toString()).toBe('hot.m4a')
  expect(packed.get(`media/${backSound}`)?.toString()).toBe('chaud.wav')
  const archive = unzipSync(packed.get('media/birds.zip')!)
  expect(Object.values(archive).map(bytes => Buffer.from(bytes).toString())).toEqual(['owl.mp3'])
  rmSync(folder, { recursive: true })
})
