import { anyOf } from '../../shared/basics/signals'
import { sessionHeader } from '../../shared/wire/headers'
import { type LiveChange, type LiveMessage, mostPaths } from '../../shared/wire/live'
import { refusals } from '../../shared/wire/refusals'
import { fire, on } from '../core/events'
import { panels } from '../core/panels'
import { onSession } from '../core/session'
import { connection } from './connection'

/** Called without an argument when events may have been missed; then the data must be loaded again. */
type Listener = (news?: unknown) => void

/** The service sends something more often than this, so after a longer silence the connection is broken. */
const silenceMs = 60_000
/** How often the listeners are told to reload while there is no connection. */
const askingMs = 30_000
/** When the page is hidden for this long, the connection is closed. Browsers allow only a few per server. */
const hiddenMs = 20_000
/** How long a new listener waits for its subscription before it is called without one. */
const subscribingMs = 1000
/** A connection that doesn't take a change of its paths for so long is given up. */
const takingMs = 15_000
const firstPauseMs = 1000
const longestPauseMs = 30_000

const listeners = new Map<string, Set<Listener>>()
const forever = new AbortController().signal
/** Set while there are listeners and the page is visible. */
let running: AbortController | undefined
let stream: Stream | undefined
let isHidden = false
let isPlanned = false
/** Whether the connection was lost and isn't open again yet. */
let isLost = false

/**
 * Receives the service's events for a path until the signal is aborted. The listener is called without
 * an argument as soon as it misses nothing more, after each reconnection, and regularly while there is
 * no connection, so that it reloads its data.
 */
export function listen(path: string, listener: Listener, signal: AbortSignal) {
  if (signal.aborted) return
  let isCalled = false
  // A new function for each call, so that the same listener can be added twice.
  const own: Listener = news => {
    isCalled = true
    listener(news)
  }
  const known = listeners.get(path) ?? new Set()
  listeners.set(path, known.add(own))
  signal.addEventListener('abort', () => {
    known.delete(own)
    if (!known.size && listeners.get(path) === known) listeners.delete(path)
    plan()
  })
  plan()
  // The service tells of a new subscription. Others may have subscribed to this path before.
  const isWaiting = connection.isOnline() && !stream?.hears(path)
  const callFirst = () => isCalled || signal.aborted || own()
  setTimeout(callFirst, isWaiting ? subscribingMs : 0)
}

/** Combines changes that are made at the same time. */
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

/** Keeps the connection open. After failures, waits longer and longer before the next attempt. */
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
    if (connection.isOnline()) {
      await new Stream(signal).hear().catch(() => {})
      isLost ||= !signal.aborted
    }
    if (Date.now() - start > longestPauseMs) pause = firstPauseMs
    // A random delay, so that not all devices reconnect at the same moment after a restart of the service.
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
  /** The id of this connection, assigned by the service. */
  private id = ''
  /** The paths that the service was told, and whether it has confirmed them. */
  private readonly paths = new Map<string, boolean>()
  private isTelling = false

  constructor(signal: AbortSignal) {
    this.signal = anyOf(signal, this.ending.signal)
  }

  /** Whether all events on this path arrive here. */
  hears(path: string) {
    return this.paths.get(path) === true
  }

  /** Reads events until the connection ends. */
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

  private take(line: LiveMessage) {
    if (this.signal.aborted) return
    if ('path' in line) {
      if (this.paths.has(line.path)) this.paths.set(line.path, true)
      return tell(line.path, line.news)
    }
    this.id = line.stream
    stream = this
    void this.tellPaths()
    // Devices notice when they lose their network, but not when only the service can't be reached.
    if (isLost) fire('OnlineAgainEvent')
    isLost = false
  }

  /** One request after the other, so that the service takes the changes in their order. */
  async tellPaths() {
    if (this.isTelling) return
    this.isTelling = true
    try {
      while (await this.tellSome()) {}
    } catch {
      // Without its paths the connection is useless, so it is opened again.
      this.ending.abort()
    }
    this.isTelling = false
  }

  /** Returns whether there was anything to tell. */
  private async tellSome() {
    const { paths } = this
    const most = mostPaths / 2
    const add = [...listeners.keys()].filter(path => !paths.has(path)).slice(0, most)
    const remove = [...paths.keys()].filter(path => !listeners.has(path)).slice(0, most)
    if (!add.length && !remove.length) return false
    for (const path of add) paths.set(path, false)
    for (const path of remove) paths.delete(path)
    const giveUp = setTimeout(() => this.ending.abort(), takingMs)
    const change: LiveChange = { stream: this.id, add, remove }
    await this.post('/paths', JSON.stringify(change)).finally(() => clearTimeout(giveUp))
    return true
  }

  private async post(path: string, body: string) {
    await connection.beforeRequest()
    const response = await connection.fetch(`${connection.base}tavrin/live${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'text/plain', [sessionHeader]: connection.session },
      body,
      signal: this.signal,
    })
    if (response.status === refusals.locked && !this.signal.aborted) panels.lockOut?.()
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

/** The connection belongs to the session, so it must be opened again for another learner. */
onSession(beginAnew, forever)
// The old connection may be broken without an error, or waiting for its next attempt. While
// `isLost` is set and a stream is open, the event comes from that new stream.
on('OnlineAgainEvent', () => (isLost && stream) || beginAnew(), forever)

let hiding: ReturnType<typeof setTimeout> | undefined
let hiddenAt = 0
globalThis.document?.addEventListener('visibilitychange', () => {
  clearTimeout(hiding)
  if (document.hidden) {
    hiddenAt = Date.now()
    hiding = setTimeout(() => {
      isHidden = true
      plan()
    }, hiddenMs)
    return
  }
  isHidden = false
  // The timer stands still while a phone sleeps, and its connection may be broken without an error.
  if (Date.now() - hiddenAt > hiddenMs) beginAnew()
  else plan()
})
