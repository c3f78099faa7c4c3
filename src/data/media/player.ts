import { mediaAddress } from '../../../shared/basics/media'
import { speech } from '../../device/speech'
import { keepMedia, mediaSource } from './files'
import { speak, speakingRate } from './speak'

/** A recording of the content, or a text for speech synthesis. */
export type Heard = { readonly sound: string } | Spoken

/** In conversations, each line has the voice of its speaker. */
export interface Spoken {
  readonly text: string
  readonly languageId: number
}

export type Ending = 'ended' | 'stopped' | 'failed'

/** When nothing more of a recording arrives for so long, it fails, so that the learner can read instead. */
const timeoutMs = 5000

const silent = { state: 'idle', countdown: 0, position: 0, duration: 0 } as const

export interface Status {
  readonly state: 'idle' | 'counting' | 'loading' | 'playing' | 'paused'
  /** Seconds until playing starts. */
  readonly countdown: number
  /** In whole seconds; only recordings have a position. */
  readonly position: number
  readonly duration: number
}

/** Plays one recording or text at a time, and fires `change` whenever its status changes. */
class Player extends EventTarget {
  status: Status = silent
  private run?: AbortController
  private audio?: HTMLAudioElement

  /** Stops what is playing and plays this. Returns how it ended; never throws. */
  async play(heard: Heard, countdown = 0): Promise<Ending> {
    this.stop()
    const run = new AbortController()
    const { signal } = run
    this.run = run
    try {
      if (countdown > 0) await this.count(countdown, signal)
      if (!signal.aborted)
        await ('sound' in heard ? this.sound(heard.sound, signal) : this.say(heard, signal))
      return signal.aborted ? 'stopped' : 'ended'
    } catch (error) {
      if (signal.aborted) return 'stopped'
      console.warn('A sound was not played:', error)
      return 'failed'
    } finally {
      run.abort()
      if (this.run === run) this.show(silent)
    }
  }

  stop() {
    this.run?.abort()
    this.run = undefined
    if (this.status.state !== 'idle') void speech.stop().catch(console.warn)
    this.show(silent)
  }

  /** Pauses or resumes a recording. */
  toggle() {
    if (this.status.state === 'playing') this.audio?.pause()
    else if (this.status.state === 'paused') void this.audio?.play()
  }

  /** Ignores steps of up to two seconds, which are usually accidental touches. */
  seek(seconds: number) {
    const { audio } = this
    if (audio && Math.abs(seconds - audio.currentTime) > 2) audio.currentTime = seconds
  }

  private show(status: Partial<Status>) {
    this.status = { ...this.status, ...status }
    this.dispatchEvent(new Event('change'))
  }

  private async count(seconds: number, signal: AbortSignal) {
    for (let countdown = seconds; countdown >= 0 && !signal.aborted; countdown--) {
      this.show({ state: 'counting', countdown })
      await pause(1000, signal)
    }
  }

  private async say({ text, languageId }: Spoken, signal: AbortSignal) {
    this.show({ state: 'playing' })
    // On phones, speech that was stopped never reports its end.
    const stopped = new Promise<void>(resolve => {
      signal.addEventListener('abort', () => resolve())
    })
    try {
      await Promise.race([speak(text, languageId, signal), stopped])
    } catch (error) {
      if (signal.aborted) return
      const { findRecording } = await import('./recorded-speech')
      const recording = await findRecording(text, languageId)
      if (!recording) throw error
      if (!signal.aborted) await this.sound(recording, signal, speakingRate())
    }
  }

  private async sound(path: string, signal: AbortSignal, rate = 1) {
    this.show({ state: 'loading' })
    const address = mediaAddress(path)
    const source = await mediaSource(address)
    if (signal.aborted) return
    const audio = new Audio(source)
    audio.playbackRate = rate
    this.audio = audio
    const tell = (state: Status['state']) => () =>
      this.show({
        state,
        position: Math.floor(audio.currentTime),
        duration:
          audio.duration > 0 && Number.isFinite(audio.duration)
            ? Math.max(Math.floor(audio.duration), 1)
            : 0,
      })
    let silence: ReturnType<typeof setTimeout> | undefined
    const endWaiting = () => clearTimeout(silence)
    await new Promise<void>((resolve, reject) => {
      signal.addEventListener('abort', () => {
        endWaiting()
        audio.pause()
        // Otherwise the browser goes on waiting for the rest.
        audio.removeAttribute('src')
        audio.load()
        resolve()
      })
      const wait = () => {
        endWaiting()
        silence = setTimeout(() => reject(new Error(`${path} does not arrive`)), timeoutMs)
      }
      const listen = (name: string, listener: () => void) =>
        audio.addEventListener(name, listener, { signal })
      listen('ended', resolve)
      listen('error', () => reject(audio.error ?? new Error('This sound can not be played')))
      listen('waiting', tell('loading'))
      listen('waiting', wait)
      listen('progress', () => this.status.state === 'loading' && wait())
      listen('playing', endWaiting)
      listen('pause', endWaiting)
      listen('playing', tell('playing'))
      listen('playing', () => keepMedia(address).catch(console.warn))
      listen('pause', tell('paused'))
      listen('timeupdate', () => tell(this.status.state)())
      wait()
      audio.play().catch(reject)
    })
  }
}

export const player = new Player()

const pause = (ms: number, signal: AbortSignal) =>
  new Promise<void>(resolve => {
    const timer = setTimeout(resolve, ms)
    signal.addEventListener('abort', () => {
      clearTimeout(timer)
      resolve()
    })
  })
