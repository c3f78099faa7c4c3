const devices = () => globalThis.navigator?.mediaDevices

/** Records with the microphone. */
export const recorder = {
  async isHere(): Promise<boolean> {
    if (!globalThis.MediaRecorder || !devices()) return false
    const all = await devices().enumerateDevices()
    return all.some(({ kind }) => kind === 'audioinput')
  },

  /**
   * Records until the signal is aborted, which may already be the case. Throws if the learner or the
   * device doesn't allow it.
   */
  async record(until: AbortSignal): Promise<Blob> {
    const stream = await devices().getUserMedia({ audio: true })
    try {
      return until.aborted ? new Blob() : await recordStream(stream, until)
    } finally {
      for (const track of stream.getTracks()) track.stop()
    }
  },
}

function recordStream(stream: MediaStream, until: AbortSignal) {
  const pieces: Blob[] = []
  const recording = new MediaRecorder(stream)
  return new Promise<Blob>((resolve, reject) => {
    recording.ondataavailable = ({ data }) => pieces.push(data)
    recording.onstop = () => resolve(new Blob(pieces, { type: recording.mimeType }))
    recording.onerror = () => reject(new Error('The recording broke off'))
    recording.start()
    const stop = () => recording.state === 'inactive' || recording.stop()
    until.addEventListener('abort', stop, { once: true })
  })
}
