import { on } from '../core/events'
import { onSession } from '../core/session'
import { type LiveChange, type LiveLine, mostPaths } from '../model/wire/live'
import { sessionHeader } from '../model/wire/wire'
import { connection } from './connection'

/** Without news, something may have been missed: ask for what the path is about. */
type Listener = (news?: unknown) => void

/** Longer than the service is ever silent. */
const silenceMs = 60_000
/** How often the listeners ask by themselves while there is no stream. */
const askingMs = 30_000
/** A page that nobody looks at needs no news, and a browser opens only few connections. */
const hiddenMs = 20_000
const firstPauseMs = 1000
const longestPauseMs = 60_000

const listeners = new Map<string, Set<Listener>>()
const forever = new AbortController().signal
/** Runs while somebody listens and the page is looked at. */
let running: AbortController | undefined
let stream: Stream | undefined
let isHidden = false
let isPlanned = false

/**
 * Hears what happens on a path of the service until the signal ends. The listener is called without news
 * once the path is heard, after each gap, and now and then while there is no stream.
 */
export function listen(path: string, listener: Listener, signal: AbortSignal) {
  if (signal.aborted) return
  // A wrapper of its own for each call, so that two owners may share one function.
  const own: Listener = news => listener(news)
  const known = listeners.get(path) ?? new Set()
  listeners.set(path, known.add(own))
  signal.addEventListener('abort', () => {
    known.delete(own)
    if (!known.size && listeners.get(path) === known) listeners.delete(path)
    plan()
  })
  plan()
}

/** What changes together is told together. */
function plan() {
  if (isPlanned) return
  isPlanned = true
  setTimeout(() => {
    isPlanned = false
    if (!listeners.size || isHidden) stop()
    else if (running) void stream?.tellPaths()
    else void run()
  })
}

function stop() {
  running?.abort()
  running = undefined
}

/** Keeps a stream open, with longer and longer pauses while that fails. */
async function run() {
  running = new AbortController()
  const { signal } = running
  const asking = setInterval(
    () => !stream && [...listeners.keys()].map(path => tell(path)),
    askingMs,
  )
  signal.addEventListener('abort', () => clearInterval(asking))
  let pause = firstPauseMs
  while (!signal.aborted) {
    const start = Date.now()
    if (connection.isOnline()) await new Stream(signal).hear().catch(() => {})
    if (Date.now() - start > longestPauseMs) pause = firstPauseMs
    // Not all devices at the same moment, when the service starts again.
    await wait(pause * (0.5 + Math.random()), signal)
    pause = Math.min(pause * 2, longestPauseMs)
  }
}

function tell(path: string, news?: unknown) {
  for (const listener of [...(listeners.get(path) ?? [])]) {
    try {
      listener(news)
    } catch (error) {
      reportError(error)
    }
  }
}

class Stream {
  private readonly ending = new AbortController()
  private readonly signal: AbortSignal
  /** As the service named it. */
  private id = ''
  private told = new Set<string>()

  constructor(signal: AbortSignal) {
    this.signal = AbortSignal.any([signal, this.ending.signal])
  }

  /** Ends when the connection does. */
  async hear() {
    const end = () => this.ending.abort()
    let timer = setTimeout(end, silenceMs)
    try {
      const { body } = await this.post('', '')
      const reader = body!.pipeThrough(new TextDecoderStream()).getReader()
      for (let rest = ''; ; ) {
        const { done, value } = await reader.read()
        if (done) return
        clearTimeout(timer)
        timer = setTimeout(end, silenceMs)
        const lines = (rest + value).split('\n')
        rest = lines.pop()!
        for (const line of lines)
          if (line.startsWith('data: ')) this.take(JSON.parse(line.slice(6)))
      }
    } finally {
      clearTimeout(timer)
      end()
      if (stream === this) stream = undefined
    }
  }

  private take(line: LiveLine) {
    if (this.signal.aborted) return
    if ('path' in line) return tell(line.path, line.news)
    this.id = line.stream
    stream = this
    void this.tellPaths()
  }

  async tellPaths() {
    const add = [...listeners.keys()].filter(path => !this.told.has(path))
    const remove = [...this.told].filter(path => !listeners.has(path))
    this.told = new Set(listeners.keys())
    try {
      while (add.length || remove.length) {
        const most = mostPaths / 2
        const change: LiveChange = {
          stream: this.id,
          add: add.splice(0, most),
          remove: remove.splice(0, most),
        }
        await this.post('/paths', JSON.stringify(change))
      }
    } catch {
      // A stream that doesn't know its paths is worth nothing.
      this.ending.abort()
    }
  }

  private async post(path: string, body: string) {
    await connection.settle()
    const response = await connection.fetch(`${connection.base}tavrin/live${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'text/plain', [sessionHeader]: connection.session },
      body,
      signal: this.signal,
    })
    if (!response.ok) throw new Error(`${response.status} ${response.statusText}`)
    return response
  }
}

const wait = (ms: number, signal: AbortSignal) =>
  new Promise<void>(resolve => {
    const timer = setTimeout(resolve, ms)
    signal.addEventListener('abort', () => {
      clearTimeout(timer)
      resolve()
    })
  })

function beginAnew() {
  stop()
  plan()
}

/** Another learner has another session at the service. */
onSession(beginAnew, forever)
// The stream may be dead without having noticed, or wait for its next try.
on('OnlineAgainEvent', beginAnew, forever)

let hiding: ReturnType<typeof setTimeout> | undefined
globalThis.document?.addEventListener('visibilitychange', () => {
  clearTimeout(hiding)
  const change = (hidden: boolean) => {
    isHidden = hidden
    plan()
  }
  if (document.hidden) hiding = setTimeout(() => change(true), hiddenMs)
  else change(false)
})
