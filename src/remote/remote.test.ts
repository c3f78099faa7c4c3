import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { Course, Topic, UserInfo } from '../../shared/records'
import { text } from '../../shared/texts'
import { markHeader, requestHeader, sessionHeader } from '../../shared/wire/headers'
import { refusals } from '../../shared/wire/refusals'
import { readRequest, writeException, writeRefusal, writeReply } from '../../shared/wire/wire'
import { beginAsGuest } from '../core/session'
import { attempt, setUi } from '../core/ui'
import { ask, type CallFailure, call, connect, isServiceThere, loadFormat } from '.'

type Step = () => Response | Promise<Response>

/**
 * Returns a function and not a `Response`, since a body can be read only once and some tests queue
 * the same step several times.
 */
const ok =
  (text: string, headers = {}) =>
  () =>
    new Response(text, { headers })
const topics = ok(writeReply('getTopicByIds', [Topic.create({ id: '7' })]))
const broken = () => new Response('Bad gateway', { status: 502 })
const unreachable = () => Promise.reject(new TypeError('fetch failed'))

let requests: { headers: Record<string, string>; body: string }[]
/**
 * The index of the button that is pressed in a dialog. `undefined` presses none, and 0 is the
 * update in the dialog about versions.
 */
let answer: number | undefined
let said: string[]
let isOnline: boolean

/** Each step answers one request. */
function answerWith(...steps: Step[]) {
  connect({
    base: 'https://study.example/',
    session: 'this device',
    isOnline: () => isOnline,
    fetch: async (_, { headers, body }) => {
      // Recorded before the step is taken, so a request too many is counted even when no step is
      // left. It then fails with a `TypeError`, as `unreachable` does.
      requests.push({ headers: headers as Record<string, string>, body: String(body) })
      return steps.shift()!()
    },
  })
}

// Without the format, the first call would go through `waitForFormat`, which shows a loading
// dialog of its own and so adds words to `said`.
beforeAll(loadFormat)
beforeEach(() => {
  requests = []
  said = []
  answer = undefined
  isOnline = true
  setUi({
    toast: text => said.push(text),
    ask: async ({ title }) => {
      said.push(`${title}?`)
      return answer
    },
    loading: () => {
      said.push('loading')
      return () => said.push('done')
    },
  })
})
afterEach(() => {
  setUi(undefined)
  vi.useRealTimers()
})

/**
 * Gives the `problem` of a failed call, or 'none' if it succeeds. The handlers are attached at
 * once, so a call that fails while a test is still running its timers isn't reported as an
 * unhandled rejection.
 */
const failureOf = (made: Promise<unknown>) =>
  made.then(
    () => 'none',
    (failure: CallFailure) => failure.problem,
  )

test('a lost answer is asked for again with the same request', async () => {
  answerWith(unreachable, topics)
  expect(await call('getTopicByIds', { ids: ['7'] })).toEqual([Topic.create({ id: '7' })])
  const [first, second] = requests
  // Compares the headers too, and with them the request id, by which the service recognizes a
  // repetition.
  expect(second).toEqual(first)
  expect(first!.headers).toMatchObject({ [sessionHeader]: 'this device' })
  expect(readRequest(first!.body)).toEqual({ name: 'getTopicByIds', args: { ids: ['7'] } })
  // One dialog spans both attempts, because `send` opens it outside `withRetries`.
  expect(said).toEqual(['loading', 'done'])

  answerWith(topics)
  await call('getTopicByIds', { ids: ['7'] })
  expect(requests[2]!.headers[requestHeader]).not.toBe(first!.headers[requestHeader])
})

test('each kind of failure reaches the caller, and is sent again only where that can help', async () => {
  const refusal = ok(writeRefusal('Other version'))
  // Three answers are ready for each case, so `sent` shows where the client stops by itself: 2
  // means one repetition, 1 means none. The dialog is closed without a choice, which resets
  // `asksForUpdate`, so the second case of another version can ask again. 'Notice?' comes before
  // 'done' because `send` tells of the failure before it hides the loading dialog.
  const cases: [Step, problem: string, sent: number, said: string[]][] = [
    [broken, 'network', 2, []],
    [unreachable, 'network', 2, []],
    [ok('<html>Sign in</html>'), 'network', 2, []],
    [ok(''), 'network', 2, []],
    [refusal, 'incompatible', 1, ['Notice?']],
    [ok('//OK[1,["com.example.Unknown/1"],0,7]'), 'incompatible', 1, ['Notice?']],
    [ok('//OK[9,[],0,7]'), 'damaged', 1, []],
    [ok(writeException(403, 'Not yours')), 'refused', 1, []],
  ]
  for (const [step, problem, sent, words] of cases) {
    requests = []
    said = []
    answerWith(step, step, step)
    expect(await failureOf(call('getTopicByIds', { ids: ['7'] }))).toBe(problem)
    expect(requests).toHaveLength(sent)
    expect(said).toEqual(['loading', ...words, 'done'])
  }
})

test('a failure is told as what it is, and a proxy’s refusal is not the service’s', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The first three refusals are exceptions inside a valid reply, so they carry the service's own
  // code. The bare statuses 400, 401 and 423 come without one and must be told as a service that
  // can't be reached.
  const cases: [Step, said: string][] = [
    [ok(writeException(refusals.impossible, 'Nobody')), 'Gone'],
    [ok(writeException(refusals.noRoom, 'Full')), text('accountFull')],
    [ok(writeException(refusals.notAllowed, 'Not yours')), text('errorOccurred')],
    ...[400, 401, 423].map((status): [Step, string] => [
      () => new Response('Bad Request', { status }),
      text('unreachable'),
    ]),
  ]
  for (const [step, words] of cases) {
    said = []
    answerWith(step, step)
    await attempt(() => call('getTopicByIds', { ids: ['7'] }), 'Gone')
    // The last word comes from `attempt`: by then `call` has said 'done', after any toast of its
    // own.
    expect(said.at(-1)).toBe(words)
  }
})

test('a vote, feedback and joining a course do not fail for one lost answer, and count once', async () => {
  const vote = { stars: 5, itemId: '7', userId: 'ann' }
  const about = { title: 'A blot', description: 'On the map', email: 'a@b.org', appName: 'VEK' }
  const report = { ...about, userId: 'ann', cardId: '7', appId: '1', userName: 'Ann', platform: 0 }
  const calls = [
    () => call('rate', vote),
    () => call('joinCourse', { userId: 'ann', courseId: '7', kind: 3, fee: 0 }),
    () => call('sendFeedback', report),
    () => call('sendFeedBackAboutApp', { text: 'Fine', appName: 'VEK', email: 'a@b.org' }),
  ]
  for (const run of calls) {
    requests = []
    answerWith(unreachable, unreachable)
    expect(await failureOf(run())).toBe('network')
    // Exactly two requests that are equal, id included, so that the service can repeat its
    // response and not count a vote twice.
    expect(requests).toEqual([requests[0], requests[0]])
  }
})

test('what creates something is sent once', async () => {
  // The second answer is a spare: a repetition would make two requests and fail the length check.
  answerWith(broken, broken)
  expect(await failureOf(call('addNewTopicServer', { topic: Topic.create() }))).toBe('network')
  expect(requests).toHaveLength(1)
})

test('a busy service is asked again after a while, also for what is sent once', async () => {
  vi.useFakeTimers()
  const busy = () => new Response('Please try again in a moment', { status: 503 })
  const added = ok(writeReply('addNewTopicServer', Topic.create({ id: '7' })))
  answerWith(busy, busy, added)
  const adding = call('addNewTopicServer', { topic: Topic.create() })
  // The pause before the first repetition is longer than 400 ms, so only the first request has
  // gone out.
  await vi.advanceTimersByTimeAsync(400)
  expect(requests).toHaveLength(1)
  await vi.runAllTimersAsync()
  expect(await adding).toMatchObject({ id: '7' })
  expect(requests.map(({ headers }) => headers)).toEqual(Array(3).fill(requests[0]!.headers))

  requests = []
  // Five answers are ready but four requests are expected, the first and three repetitions. After
  // a 502 the same method is sent only once.
  answerWith(busy, busy, busy, busy, busy)
  const failing = failureOf(call('addNewTopicServer', { topic: Topic.create() }))
  await vi.runAllTimersAsync()
  expect(await failing).toBe('network')
  expect(requests).toHaveLength(4)
})

test('a call that waits for a busy service is not sent for the next learner', async () => {
  vi.useFakeTimers()
  const busy = () => new Response('Please try again in a moment', { status: 503 })
  answerWith(busy, topics)
  const failing = failureOf(call('getTopicByIds', { ids: ['7'] }))
  await vi.advanceTimersByTimeAsync(400)
  // The session changes during the pause. `topics` would answer a second request, so a 'network'
  // failure shows that the call was dropped and not sent under the new session.
  beginAsGuest('another')
  await vi.runAllTimersAsync()
  expect(await failing).toBe('network')
  expect(requests).toHaveLength(1)
})

test('a device without a network is told so before anything is sent', async () => {
  isOnline = false
  answerWith(unreachable)
  expect(await failureOf(call('getTopicByIds', { ids: ['7'] }))).toBe('offline')
  expect(requests).toEqual([])
  expect(said).toEqual(['loading', expect.stringContaining('off-line'), 'done'])
})

test('arguments that can not travel are told and nothing is sent', async () => {
  answerWith()
  expect(await failureOf(call('updateObjects', { records: [{ password: 'secret' }] }))).toBe(
    'serialization',
  )
  expect(requests).toEqual([])
  // `updateObjects` opens no loading dialog, so the message comes first in `said`. The lookahead
  // makes sure that the password isn't quoted in it.
  expect(said.join()).toMatch(/^A serialization error(?!.*secret)/)
})

test('calls that find another version at the same time ask for the update once, and get it', async () => {
  const update = vi.fn(async () => {})
  // Connected before `answerWith`, which connects again without `update`; the test needs the
  // earlier function to stay in place.
  connect({ update })
  answer = 0
  const refusal = ok(writeRefusal('Other version'))
  answerWith(refusal, refusal)
  await Promise.allSettled([
    call('getScoreData', { userId: 'me', appId: '1' }),
    call('getScoreData', { userId: 'me', appId: '2' }),
  ])
  // `getScoreData` shows no loading dialog, so 'loading' and 'done' belong to the update. The
  // second failure finds `asksForUpdate` set and asks nothing.
  expect(said).toEqual(['Notice?', 'loading', 'done'])
  expect(update).toHaveBeenCalledOnce()
})

test('marks travel in both directions, and a request can keep its id', async () => {
  answerWith(ok(writeReply('updateObjects', undefined), { [markHeader]: '1572000000001' }))
  const answer = await ask('updateObjects', { records: [] }, { request: 'earlier', mark: 5 })
  expect(answer.mark).toBe(1572000000001)
  expect(requests[0]!.headers).toMatchObject({ [requestHeader]: 'earlier', [markHeader]: '5' })
})

test('passwords and tokens of others are dropped', async () => {
  // Both fields hold the same word, so one search through the whole result covers them, however
  // deep the owner is nested.
  const owner = UserInfo.create({ id: 'other', password: 'secret', facebookToken: 'secret' })
  answerWith(ok(writeReply('getCoursesByIds', [Course.create({ owner })])))
  expect(JSON.stringify(await call('getCoursesByIds', { ids: ['1'] }))).not.toContain('secret')
})

test('a connection that hangs is given up before learners do, and later in the background', async () => {
  vi.useFakeTimers()
  let isThere = false
  // Returns the seconds on the fake clock until no timer is left. Requests for `alive` only probe
  // the service and are left out of the count; the call itself must be sent once. It hangs until
  // its signal is aborted.
  const giveUpAfter = async (ids: string[], hasLongTimeout = false) => {
    const sent: string[] = []
    connect({
      async fetch(address, { signal }) {
        sent.push(address.split('/').at(-1)!)
        if (address.endsWith('alive') && isThere) return new Response(null, { status: 204 })
        return new Promise((_, reject) => {
          // The browser's own time-out, which doesn't follow the clock of a test.
          if (address.endsWith('alive')) setTimeout(reject, 3000)
          signal!.addEventListener('abort', () => reject(new Error('Aborted')))
        })
      },
    })
    const start = Date.now()
    const failure = failureOf(ask('getTopicProgressByIds', { ids }, { hasLongTimeout }))
    await vi.runAllTimersAsync()
    expect(await failure).toBe('network')
    expect(sent.filter(name => name !== 'alive')).toHaveLength(1)
    return (Date.now() - start) / 1000
  }
  // With the probe failing, a normal call ends in under 10 seconds, one with a long time-out after
  // 30, and one with 300,000 characters of arguments after 60.
  expect(await giveUpAfter(['1'])).toBeLessThan(10)
  expect(await giveUpAfter(['1'], true)).toBe(30)
  expect(await giveUpAfter(['1'.repeat(300_000)], true)).toBe(60)
  isThere = true
  // Now the probe is answered, so even a normal call is given the full 30 seconds.
  expect(await giveUpAfter(['1'])).toBe(30)
})

test('an answer beyond all measure is not read to its end', async () => {
  let pieces = 0
  // A stream calls `pull` only while its reader wants more, so `pieces` follows how many mebibytes
  // were taken. Reading must stop before 40, or the call would never end.
  const endless = new ReadableStream({
    pull(controller) {
      pieces++
      controller.enqueue(new Uint8Array(1024 * 1024).fill(32))
    },
  })
  answerWith(() => new Response(endless))
  expect(await failureOf(call('getScoreData', { userId: 'me', appId: '1' }))).toBe('damaged')
  expect(pieces).toBeLessThan(40)
})

test('only the service itself counts as its answer', async () => {
  // The 204 counts as the service, while a page with text, such as a network's log-in, doesn't.
  // The third request finds the list empty and is rejected.
  const answers = [new Response(null, { status: 204 }), new Response('Please log in')]
  const asked = vi.fn(async () => answers.shift() ?? Promise.reject(new TypeError('no network')))
  connect({ fetch: asked })
  expect([await isServiceThere(), await isServiceThere(), await isServiceThere()]).toEqual([
    true,
    false,
    false,
  ])
  // A cached response would say nothing about whether the service can be reached now.
  expect(asked).toHaveBeenCalledWith(
    expect.stringContaining('alive'),
    expect.objectContaining({ cache: 'no-store' }),
  )
})

test('a call before the format of messages has arrived waits for it, or fails like one on a bad connection', async () => {
  // The copy imported at the top already has its format. A fresh one starts without it and has its
  // own connection, so it must be connected again.
  vi.resetModules()
  let isLost = true
  vi.doMock('./format', load => {
    if (isLost) throw new Error('lost')
    return load()
  })
  const fresh = await import('.')
  fresh.connect({ fetch: async () => topics() })
  const ids = ['7']
  // `call` fails in `waitForFormat` and `ask` inside `send`, and both must report 'network'. A
  // failed import leaves `format` unset, so the later call can load it.
  expect(await failureOf(fresh.call('getTopicByIds', { ids }))).toBe('network')
  expect(await failureOf(fresh.ask('getTopicByIds', { ids }))).toBe('network')
  isLost = false
  expect(await fresh.call('getTopicByIds', { ids })).toMatchObject([{ id: '7' }])
  vi.doUnmock('./format')
})
