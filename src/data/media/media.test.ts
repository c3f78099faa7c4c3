/*
 * Checks how media reach the device and how the player reports the fate of a sound. In these tests
 * a map takes the place of the device's file storage and a mock that of `fetch`, so a test queues
 * answers, calls the code and then compares requests and stored names. The player tests add a fake
 * `Audio` element, whose events drive the real player through its states. Since the player is one
 * shared object, each run has to end before the next test relies on its status.
 */
import Database from 'better-sqlite3'
import { zipSync } from 'fflate'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { mediaAddress, wordSound } from '../../../shared/basics/media'
import { speechPath } from '../../../shared/learning/speech'
import { Card, Topic } from '../../../shared/records'
import { mediaFiles } from '../../device/media-files'
import { network } from '../../device/network'
import { speech } from '../../device/speech'
import { databasePlans } from '../../storage/databases'
import { openMemoryDatabases } from '../../storage/memory'
import { useDatabases } from '../sync/databases'
import { archivesOf, downloadMedia, hasMedia } from './archives'
import { keepMedia, keepUploadsOf, mediaName, mediaSource } from './files'
import { player } from './player'

/**
 * What the mocked storage holds, by file name. Tests read it to see what was stored, and one puts
 * a file in directly.
 */
const kept = new Map<string, Blob>()
const answers = vi.fn<typeof fetch>()

beforeEach(async () => {
  kept.clear()
  answers.mockReset()
  vi.stubGlobal('fetch', answers)
  vi.spyOn(mediaFiles, 'areHere', 'get').mockReturnValue(true)
  vi.spyOn(mediaFiles, 'save').mockImplementation(async (name, file) => void kept.set(name, file))
  vi.spyOn(mediaFiles, 'has').mockImplementation(async name => kept.has(name))
  // The address contains the file's name, so an expectation can tell which file was chosen. A name
  // that isn't kept gives undefined, as the callers must expect.
  vi.spyOn(mediaFiles, 'find').mockImplementation(async name =>
    kept.has(name) ? `blob:${name}` : undefined,
  )
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  useDatabases(await openMemoryDatabases())
})
afterEach(() => void vi.unstubAllGlobals())

describe('pictures and sounds', () => {
  it('are kept under names of their own', () => {
    // A leading slash makes no difference to the name, and an extension in capitals still counts
    // as sound, while the name keeps its own spelling.
    const paths = ['a/1.png', '/b/1.png', 'a/1.mp3', 'a/1.MP3'].map(mediaAddress)
    expect(paths.map(mediaName)).toEqual([
      'images/a/1.png',
      'images/b/1.png',
      'sound/a/1.mp3',
      'sound/a/1.MP3',
    ])
  })

  it('come one after the other, each once, and a failure stops no other', async () => {
    let running = 0
    let most = 0
    answers.mockImplementation(async address => {
      // Remembers the highest number of requests that were open together. Each answer takes 5 ms,
      // so downloads running side by side would raise it above 1.
      most = Math.max(most, ++running)
      await new Promise(resolve => setTimeout(resolve, 5))
      running--
      return new Response('picture', { status: String(address).includes('lost') ? 404 : 200 })
    })
    const results = await Promise.allSettled(
      ['a/1.png', 'a/lost.png', 'a/1.png', 'a/2.png'].map(path => keepMedia(mediaAddress(path))),
    )
    expect(results.map(({ status }) => status)).toEqual([
      'fulfilled',
      'rejected',
      'fulfilled',
      'fulfilled',
    ])
    // One request at a time, and three for four calls: the second call for `a/1.png` succeeds
    // without a request of its own.
    expect([most, answers.mock.calls.length]).toEqual([1, 3])
    expect(await mediaSource('/media/a/1.png')).toBe('blob:images/a/1.png')
    // What isn't kept comes back unchanged. `/images/a/1.png` resembles the name under which a
    // picture was just kept, but it is not a media address and so is not looked up.
    for (const address of ['/media/a/lost.png', '/images/a/1.png', 'data:,', '']) {
      expect(await mediaSource(address)).toBe(address)
    }
  })

  it('of other devices come by themselves over a network that costs nothing', async () => {
    const [front, back, sound] = ['a', 'b', 'c'].map(sign => `uploads/${sign.repeat(40)}.png`)
    // Both cards share one front image, and the second upload stands between marks inside a text.
    // `a/1.png` is marked in the same way but is no upload, so it must not be fetched.
    const cards = [
      Card.create({ frontImage: front, backText: `@PS@${back}@PE@ and @PS@a/1.png@PE@` }),
      Card.create({ frontImage: front, backSound: sound }),
    ]
    answers.mockImplementation(async () => new Response('picture'))
    const { signal } = new AbortController()
    const cheap = vi.spyOn(network, 'isCheap').mockResolvedValue(false)
    await keepUploadsOf(cards, signal)
    expect(answers).not.toHaveBeenCalled()
    cheap.mockResolvedValue(true)
    // The second pass finds the files kept by the first, so the requests stay at three. The
    // addresses are sorted before they are compared, as their order doesn't matter here.
    for (let time = 0; time < 2; time++) await keepUploadsOf(cards, signal)
    expect(answers.mock.calls.map(([address]) => address).sort()).toEqual(
      [front, back, sound].map(path => `/${path}`),
    )
  })

  it('are not what a server says in their place', async () => {
    const page = { headers: { 'content-type': 'text/html' } }
    // The status is 200, so the content type alone gives the page away. The explicit header
    // replaces the `text/plain` that a response with a string body gets by itself, which other
    // tests here rely on being accepted.
    answers.mockImplementation(async () => new Response('<html>', page))
    await expect(keepMedia('/media/a/3.png')).rejects.toThrow('text/html')
    expect(kept.size).toBe(0)
  })
})

describe('archives of a topic', () => {
  const address = 'http://media.example/words/100.zip'
  const topic = Topic.create({ id: '7', description: JSON.stringify({ audio: address }) })
  // The harmless file comes first and the given path second. With a bad path, this shows that the
  // good file before it isn't left behind either.
  const archive = (path: string) =>
    zipSync({ 'good.mp3': new Uint8Array(3), [path]: new Uint8Array(2) })

  it('are unpacked beside themselves, over https alone', async () => {
    answers.mockImplementation(async () => new Response(archive('inside/1.mp3')))
    const parts: number[] = []
    await downloadMedia(topic, ({ part }) => parts.push(part))
    // The topic names an `http` address, and the request goes to the same place over `https`.
    expect(answers.mock.calls[0]![0]).toBe('https://media.example/words/100.zip')
    expect([...kept.keys()].map(name => name.split('/words/')[1])).toEqual([
      'good.mp3',
      'inside/1.mp3',
    ])
    expect(await hasMedia(topic)).toBe(true)
    expect(await archivesOf(Topic.create({ description: 'A lesson' }))).toEqual([])
  })

  it('have recorded speech only for devices without a voice', async () => {
    const links = { audio: 'birds/owls.zip', speech: 'speech/birds-owls.zip' }
    const birds = Topic.create({ description: JSON.stringify(links) })
    // This topic has just an archive of vocabulary recordings. They count as recorded speech
    // although they are listed under `audio`, so a device with a voice needs no archive at all for
    // it.
    const words = Topic.create({ description: JSON.stringify({ audio: wordSound('100.zip') }) })
    const hasVoice = vi.spyOn(speech, 'hasVoice').mockResolvedValue(false)
    expect(await archivesOf(birds)).toEqual(Object.values(links).map(mediaAddress))
    expect(await archivesOf(words)).toEqual(['/media/vocabulary/audio_16/100.zip'])
    hasVoice.mockResolvedValue(true)
    expect(await archivesOf(birds)).toEqual([mediaAddress(links.audio)])
    expect(await archivesOf(words)).toEqual([])
  })

  it('are asked for once each, also when the first try ended between them', async () => {
    const both = JSON.stringify({ audio: address, image: 'https://media.example/pictures.zip' })
    const topic = Topic.create({ id: '8', description: both })
    // Both calls get the same set, so the second attempt can build on what the first one achieved.
    const known = new Set<string>()
    answers.mockResolvedValueOnce(new Response(archive('1.mp3')))
    answers.mockResolvedValueOnce(new Response('', { status: 503 }))
    await expect(downloadMedia(topic, () => {}, undefined, known)).rejects.toThrow('503')
    expect(await hasMedia(topic)).toBe(false)
    answers.mockResolvedValueOnce(new Response(archive('1.png')))
    await downloadMedia(topic, () => {}, undefined, known)
    // One request for the sounds, one for the pictures that ended with 503, and one more for the
    // pictures. A fourth would mean that the finished archive was fetched again.
    expect(answers).toHaveBeenCalledTimes(3)
    expect(await hasMedia(topic)).toBe(true)
  })

  it.each([
    ['a file that leaves the folder', () => new Response(archive('../../app/1.mp3'))],
    ['a file with a place of its own', () => new Response(archive('/etc/1.mp3'))],
    ['a damaged archive', () => new Response('no archive')],
    ['no archive', () => new Response('', { status: 500 })],
  ])('fail with %s, and leave nothing behind', async (_, answer) => {
    // Makes a new response for each request, because a body can be read just once.
    answers.mockImplementation(async () => answer())
    await expect(downloadMedia(topic, () => {})).rejects.toThrow()
    expect(kept.size).toBe(0)
    expect(await hasMedia(topic)).toBe(false)
  })
})

describe('the player', () => {
  // Has what the player uses of an audio element. The source decides how `play` goes: "broken"
  // rejects, "lost" never settles, and other sources report `playing` at once.
  class FakeAudio extends EventTarget {
    /**
     * The player creates its elements itself, so this is how a test gets hold of the newest one to
     * send it events.
     */
    static last: FakeAudio
    currentTime = 0
    duration = 0.4
    error = null
    constructor(readonly src: string) {
      super()
      FakeAudio.last = this
    }
    async play() {
      if (this.src.includes('broken')) throw new Error('no sound')
      if (this.src.includes('lost')) return new Promise<void>(() => {})
      this.dispatchEvent(new Event('playing'))
    }
    /**
     * Toggling shows this event as a pause. When a run is aborted, the player's listeners are
     * bound to the same signal and already gone, so the status doesn't change to paused then.
     */
    pause() {
      this.dispatchEvent(new Event('pause'))
    }
    /**
     * The player calls this and `load` whenever a run is over. If they were missing, its abort
     * listener would throw before it resolves, and a stopped sound would never end.
     */
    removeAttribute() {}
    load() {}
  }
  const playing = () => vi.waitFor(() => expect(player.status.state).toBe('playing'))

  beforeEach(() => void vi.stubGlobal('Audio', FakeAudio))

  it('answers how each sound ended, also when another takes its place', async () => {
    const first = player.play({ sound: 'a/1.mp3' })
    await playing()
    // The length of 0.4 seconds is rounded down to 0 and then raised to 1, so a very short sound
    // still has a duration. 0 stands for an unknown one.
    expect(player.status.duration).toBe(1)
    player.toggle()
    expect(player.status.state).toBe('paused')
    player.toggle()
    // Stops the first sound before it starts the second. When the first run then finishes, it sees
    // that it is no longer the current one and leaves the status alone.
    const second = player.play({ sound: 'a/2.mp3' })
    expect(await first).toBe('stopped')
    await playing()
    FakeAudio.last.dispatchEvent(new Event('ended'))
    expect(await second).toBe('ended')
    expect(player.status.state).toBe('idle')
    expect(await player.play({ sound: 'broken.mp3' })).toBe('failed')
    expect(player.status.state).toBe('idle')
  })

  it('gives up a recording of which nothing more arrives', async () => {
    vi.useFakeTimers()
    const endings: string[] = []
    const play = async (sound: string) => void endings.push(await player.play({ sound }))
    void play('a/lost.mp3')
    await vi.advanceTimersByTimeAsync(4000)
    // News after 4 seconds starts the wait of 5 seconds anew. At 8 seconds nothing has failed yet;
    // the limit is now reached at 9, within the next step.
    FakeAudio.last.dispatchEvent(new Event('progress'))
    await vi.advanceTimersByTimeAsync(4000)
    expect(endings).toEqual([])
    await vi.advanceTimersByTimeAsync(4000)
    expect(endings).toEqual(['failed'])

    void play('a/1.mp3')
    await vi.advanceTimersByTimeAsync(20_000)
    // No wait runs while a sound is playing, so the 20 seconds before this are no failure. Running
    // dry starts the wait again, and it ends after 5 of the next 8 seconds.
    FakeAudio.last.dispatchEvent(new Event('waiting'))
    await vi.advanceTimersByTimeAsync(8000)
    expect(endings).toEqual(['failed', 'failed'])
    vi.useRealTimers()
  })

  it('counts down before a sound, and stays silent when it is stopped meanwhile', async () => {
    vi.useFakeTimers()
    const seen: number[] = []
    const note = () => player.status.state === 'counting' && seen.push(player.status.countdown)
    player.addEventListener('change', note)
    const heard = player.play({ sound: 'a/1.mp3' }, 2)
    await vi.advanceTimersByTimeAsync(2900)
    // The count shows 2 at once, 1 after one second and 0 after two. Zero lasts a second as well,
    // so a countdown of 2 delays the sound by 3 seconds.
    expect(seen).toEqual([2, 1, 0])
    await vi.advanceTimersByTimeAsync(100)
    expect(player.status.state).toBe('playing')
    player.stop()
    expect(await heard).toBe('stopped')
    const silent = player.play({ sound: 'a/1.mp3' }, 2)
    // Stopping also ends the current second of the countdown, so the promise resolves although the
    // fake clock stands still.
    player.stop()
    expect(await silent).toBe('stopped')
    player.removeEventListener('change', note)
    vi.useRealTimers()
  })

  const parseText = () =>
    vi.stubGlobal(
      'DOMParser',
      class {
        /**
         * Returns the text as it came, with any tags still in it.
         */
        parseFromString = (textContent: string) => ({ body: { textContent } })
      },
    )

  it('says how speaking ended', async () => {
    parseText()
    vi.spyOn(speech, 'mayKnow').mockReturnValue(true)
    const spoken = vi.spyOn(speech, 'speak').mockRejectedValueOnce(new Error('no voice'))
    // Recordings are looked up for English alone, so in another language the error of the voice
    // decides the ending.
    expect(await player.play({ text: 'Hallo', languageId: 21 })).toBe('failed')
    // Speech that never reports its end. The player must not wait for it once it was stopped.
    spoken.mockReturnValueOnce(new Promise(() => {}))
    const stopped = player.play({ text: 'a', languageId: 16 })
    player.stop()
    expect(await stopped).toBe('stopped')
    spoken.mockResolvedValueOnce()
    expect(await player.play({ text: 'I ___ you ＿＿.', languageId: 16 })).toBe('ended')
    // Each gap becomes one space, whether its underscores are narrow or wide, and the spaces
    // around it stay: three after "I", two after "you". The undefined pitch of a line without a
    // speaker doesn't count in this comparison.
    expect(spoken).toHaveBeenLastCalledWith({ text: 'I   you  .', locale: 'en-US', rate: 1 })
  })

  it('plays the recordings of English texts where there is no voice', async () => {
    parseText()
    vi.spyOn(speech, 'speak').mockRejectedValue(new Error('no voice'))
    const vocabulary = new Database(':memory:')
    // The word is stored with a capital and asked for in small letters, so the lookup has to
    // ignore case.
    vocabulary.exec(
      "CREATE TABLE Language_16(mediaId, word); INSERT INTO Language_16 VALUES(7, 'Owl')",
    )
    const file = databasePlans.vocabulary.file
    useDatabases(await openMemoryDatabases(new Map([[file, vocabulary.serialize()]])))
    const hear = async (text: string) => {
      const before = FakeAudio.last
      const heard = player.play({ text, languageId: 16 })
      // Waits for a new element and not for the state, because the player already says `playing`
      // while it tries the voice and looks for a recording.
      await vi.waitFor(() => expect(FakeAudio.last).not.toBe(before))
      FakeAudio.last.dispatchEvent(new Event('ended'))
      expect(await heard).toBe('ended')
      return FakeAudio.last.src
    }
    // Neither candidate is on the device, so the first one, from the vocabulary, is played from
    // its address.
    expect(await hear('owl')).toBe('/media/vocabulary/audio_16/7.mp3')
    expect(await hear('Two owls.')).toBe(mediaAddress(speechPath('Two owls.')))
    // The archive of a topic has the words of its cards, but not those of the vocabulary.
    kept.set(mediaName(mediaAddress(speechPath('owl'))), new Blob())
    // The vocabulary still comes first, but a recording that is already here wins over one that
    // would have to be loaded. Markup and capitals lead to the same recording.
    expect(await hear('<b>Owl</b>')).toBe(`blob:sound/${speechPath('owl')}`)
  })
})
