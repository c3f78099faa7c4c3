import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Unavailable } from '../../server/basics/refused'
import { Service } from '../../server/requests/service'
import { everyCall } from '../../server/testing/calls'
import { appId } from '../../server/testing/device'
import { startPostgres } from '../../server/testing/postgres'
import { numbersFrom } from '../../shared/basics/random'
import { Note, UserInfo } from '../../shared/records'
import { readReply, writeRequest } from '../../shared/wire/wire'

const requests = { SQLite: 100_000, PostgreSQL: 30_000 }
/** These would compute a slow hash each time, or leave the account. */
const slow = new Set(['signIn', 'signUp', 'updateUserInfor', 'logOut'])
const secret = 'only the victim may read this'

/** Damages valid requests in many ways. Throws if the service fails or reveals internal information. */
export async function fuzz() {
  const folder = mkdtempSync(join(tmpdir(), 'fuzz-'))
  const postgres = await startPostgres()
  try {
    await attack('SQLite', join(folder, 'study.sqlite'), folder)
    await attack('PostgreSQL', postgres.url, folder)
  } finally {
    await postgres.stop()
    rmSync(folder, { recursive: true })
  }
}

async function attack(engine: keyof typeof requests, database: string, folder: string) {
  const service = await Service.open({
    database,
    appFolder: folder,
    uploadFolder: join(folder, 'uploads'),
  })
  // A failure can be met again with the same seed.
  const seed = Date.now()
  console.log(`Fuzzing with the seed ${seed}`)
  const random = numbersFrom(seed)
  const session = (name: string) => ({ session: `session of the ${name}`, address: name })
  const enter = async (name: string) => {
    const account = UserInfo.create({ account: name, password: 'p', email: 'a@example.org' })
    const request = writeRequest('/', 'signUp', {
      session: session(name).session,
      user: account,
      wasSignedIn: false,
      appId,
    })
    const reply = readReply('signUp', (await service.answer(request, session(name))).text)
    if ('exception' in reply) throw new Error(reply.exception.message)
    return reply.result!.id!
  }
  try {
    const victim = await enter('victim')
    const attacker = await enter('attacker')
    const note = { id: '1', userId: victim, appId, cardId: '1', noteContent: secret }
    await service.answer(
      writeRequest('/', 'saveNote', { note: Note.create(note) }),
      session('victim'),
    )

    const calls = [...everyCall(attacker), ...everyCall(victim)]
    const seeds = calls.flatMap(({ name, request }) => (slow.has(name) ? [] : request))
    const outcomes = { done: 0, refused: 0 }
    for (let count = 0; count < requests[engine]; count++) {
      const request = damage(seeds[count % seeds.length]!, random)
      const text = await service
        .answer(request, session('attacker'))
        .then(reply => reply.text, waitInstead)
      if (text.includes(secret)) throw new Error(`The secret came for ${request}`)
      outcomes[text.startsWith('//OK') ? 'done' : 'refused']++
    }
    const get = writeRequest('/', 'getNoteFromServer', { cardId: '1', appId, userId: victim })
    const { text } = await service.answer(get, session('victim'))
    if (!text.includes(secret)) throw new Error('The note of the victim has changed')
    console.log(
      `${requests[engine]} damaged requests on ${engine}: ${outcomes.done} done, ${outcomes.refused} refused`,
    )
  } finally {
    await service.close()
  }
}

/** Whoever asks too often is sent away without a reply. */
function waitInstead(error: unknown) {
  if (error instanceof Unavailable) return ''
  throw error
}

const odd = [
  '',
  '0',
  '-1',
  '-2',
  '1e999',
  'NaN',
  '99999999999',
  "' OR 1=1 --",
  '\\',
  '\\u12',
  '\0',
  '\ud800',
]

/** Half of the requests stay well-formed but contain an unusual text; the others are changed anywhere. */
function damage(request: string, random: () => number) {
  const below = (count: number) => Math.floor(random() * count)
  const tokens = request.split('|')
  if (below(2)) {
    const texts = 3 + Number(tokens[2])
    tokens[texts - 1 - below(3)] = odd[below(odd.length)]!
    return tokens.join('|')
  }
  for (let times = 1 + below(2); times > 0; times--) {
    const at = below(tokens.length)
    const other = tokens[below(tokens.length)]!
    const changes = [
      () => tokens.splice(at, 1, odd[below(odd.length)]!),
      () => tokens.splice(at, 1, other),
      () => tokens.splice(at, 1, String(below(40) - 8)),
      () => tokens.splice(at, 1),
      () => tokens.splice(at, 0, other),
      () => tokens.splice(at + 1),
    ]
    changes[below(changes.length)]!()
  }
  return tokens.join('|')
}
