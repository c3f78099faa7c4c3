/*
 * Checks that a teacher's files get into the app intact, by writing them to a temporary folder and
 * sending them through reading, shrinking and packing. What comes out is opened again: the
 * database as SQLite, the archive as a ZIP and the pictures with sharp. Pictures and recordings
 * are made here from code, so the tests need no sample files. Two smaller tests cover a drawing
 * that is too large and text files with the traces of different systems.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { unzipSync } from 'fflate'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { packForApp } from '../packing/app-files'
import { readContent } from '../reading/content'
import { bytesOf, readFiles } from './files'
import { playNotes } from './melody'
import { shrinkPhotographs } from './photographs'
import { findPicture } from './pictures'

/**
 * The noise matters: a plain green area would compress to very little, unlike a real photograph.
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

/**
 * The size counts the eight bytes of the header too, so the default is an empty box. Whatever
 * follows the type stays zero.
 */
const box = (type: string, size = 8) => {
  const bytes = Buffer.alloc(size)
  bytes.writeUInt32BE(size)
  bytes.write(type, 4, 'latin1')
  return bytes
}
/**
 * The header stands for 128 kbit/s at 44,100 Hz without padding: 144,000 * 128 / 44,100, rounded
 * down, is 417 bytes, which is 4 + 413. With another length the next part wouldn't begin where the
 * check looks for it, and the check wants three in a row.
 */
const mp3Part = Buffer.concat([Buffer.from([0xff, 0xfb, 0x90, 0]), Buffer.alloc(413)])
const recordings = {
  'owl.mp3': Buffer.concat([mp3Part, mp3Part, mp3Part]),
  'hot.m4a': Buffer.concat([box('ftyp', 16), box('moov'), box('mdat', 100)]),
  'chaud.wav': playNotes('C4'),
}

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
  // Half a file still has its header, so the damage shows only when the whole picture is decoded.
  write('pictures/cut.png', whole.subarray(0, whole.length / 2))
  for (const [name, bytes] of Object.entries(recordings)) write(`sounds/${name}`, bytes)

  const pack = async () => {
    // Reads the folder anew each time, so that files rewritten between two calls count.
    const files = await shrinkPhotographs(readFiles(folder))
    return packForApp(readContent(files), files)
  }
  await expect(pack()).rejects.toThrow(`birds.txt:7: the picture "cut.png" can't be read`)
  write('pictures/cut.png', whole)
  for (const [name, bytes] of Object.entries(recordings)) {
    // 35 bytes break each kind differently: the second MP3 part is missing, the last M4A box ends
    // at 124, and the "data" of the WAV file would begin at byte 36.
    write(`sounds/${name}`, bytes.subarray(0, 35))
    await expect(pack()).rejects.toThrow(`the recording "${name}" is damaged`)
    write(`sounds/${name}`, bytes)
  }
  const packed = await pack()

  const [database] = [...packed].find(([path]) => /^content\/vek/.test(path))!.slice(1)
  const content = new Database(database as Buffer)
  const cardOf = (text: string) =>
    content.prepare('SELECT * FROM Card WHERE backText = ?').get(text) as Record<string, string>
  const { width, height } = await sharp(bytesOf(cardOf('Owl').frontImage!)).metadata()
  // 3000 x 2000 is scaled by a third, and 666.7 is rounded up.
  expect([width, height]).toEqual([1000, 667])
  // The small picture stays a PNG only if WebP wouldn't be shorter, so both are right.
  expect(cardOf('Duck').frontImage).toMatch(/^data:image\/(png|webp)/)

  const { frontSound, backSound } = cardOf('chaud')
  expect(packed.get(`media/${frontSound}`)).toEqual(recordings['hot.m4a'])
  expect(packed.get(`media/${backSound}`)).toEqual(recordings['chaud.wav'])
  const archive = unzipSync(packed.get('media/birds.zip')!)
  expect(Object.values(archive).map(bytes => Buffer.from(bytes))).toEqual([recordings['owl.mp3']])
  rmSync(folder, { recursive: true })
})

test('a large drawing becomes a photograph', async () => {
  // 29 characters * 6000 are 174,000, above the limit of 153,600 for drawings.
  const circles = '<circle cx="9" cy="9" r="8"/>'.repeat(6000)
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20">${circles}</svg>`
  const shrunk = await shrinkPhotographs(new Map([['pictures/a.svg', drawing]]))
  const { format, width } = await sharp(bytesOf(findPicture(shrunk, 'a.svg')!)).metadata()
  expect([format, width]).toEqual(['webp', 1000])
})

test('files are read as different systems leave them', () => {
  const folder = mkdtempSync(join(tmpdir(), 'content-'))
  // Only the last name is content, and its decomposed "Ü" has to come back as a single character.
  const files = [
    '.DS_Store',
    '._a.txt',
    'Thumbs.db',
    '~$a.docx',
    'a.txt~',
    'Übung.txt'.normalize('NFD'),
  ]
  for (const file of files) writeFileSync(join(folder, file), '\uFEFFWo?\r\n= hi\u00ADer\v- da')
  const text = 'Wo?\n= hier\n- da'
  expect([...readFiles(folder)]).toEqual([['Übung.txt', text]])
  // In this encoding the mark at the start becomes the bytes FF FE.
  writeFileSync(join(folder, 'Übung.txt'.normalize('NFD')), `\uFEFF${text}`, 'utf16le')
  expect([...readFiles(folder)]).toEqual([['Übung.txt', text]])
  rmSync(folder, { recursive: true })
})
