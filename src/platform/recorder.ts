import { after } from './timing'

/** Records the microphone to a mono WAV file, for speech recognition. */

export const sampleRate = 16_000

export interface Recording {
  pause(): void
  resume(): void
  /** Stops the microphone and discards the recording. */
  cancel(): void
  finish(): Promise<Blob>
}

/** Whether recording is available. Browsers allow the microphone on https pages only. */
export const canRecord = () => Boolean(navigator.mediaDevices && globalThis.MediaRecorder)

function wav(samples: Float32Array): Blob {
  const size = samples.length * 2
  const uint32 = (...values: number[]) => new Uint32Array(values)
  const uint16 = (...values: number[]) => new Uint16Array(values)
  const [uncompressed, channels, bytesPerSample] = [1, 1, 2]
  const format = [
    uint16(uncompressed, channels),
    uint32(sampleRate, sampleRate * bytesPerSample),
    uint16(bytesPerSample, 16),
  ]
  const sound = Int16Array.from(samples, (sample) => Math.max(-1, Math.min(1, sample)) * 0x7fff)
  return new Blob(['RIFF', uint32(36 + size), 'WAVEfmt ', uint32(16), ...format, 'data', uint32(size), sound], {
    type: 'audio/wav',
  })
}

/** Decodes a recording, whose format depends on the browser, at our sample rate. One too short to decode is empty. */
async function samplesOf(recorded: Blob): Promise<Float32Array> {
  const decoder = new OfflineAudioContext(1, 1, sampleRate)
  const sound = await decoder.decodeAudioData(await recorded.arrayBuffer()).catch(() => undefined)
  return sound?.getChannelData(0) ?? new Float32Array()
}

/**
 * Starts a recording; rejects if the user denies the microphone. `onEnd` is called when the longest time, in
 * milliseconds without pauses, is over, or when the microphone is lost.
 */
export async function startRecording(maxTime: number, onEnd: () => void): Promise<Recording> {
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  const recorder = new MediaRecorder(microphone)
  const recorded = new Promise<Blob>((resolve) => (recorder.ondataavailable = ({ data }) => resolve(data)))
  let [remaining, startedAt] = [maxTime, 0]
  let limit: ReturnType<typeof after> | undefined

  function run() {
    startedAt = performance.now()
    limit = after(remaining, onEnd)
  }

  function cancel() {
    clearTimeout(limit)
    recorder.onstop = null
    recorder.stop()
    microphone.getTracks().forEach((track) => track.stop())
  }

  recorder.onstop = onEnd
  recorder.start()
  run()
  return {
    cancel,
    pause() {
      clearTimeout(limit)
      remaining -= performance.now() - startedAt
      recorder.pause()
    },
    resume() {
      recorder.resume()
      run()
    },
    async finish() {
      cancel()
      return wav((await samplesOf(await recorded)).subarray(0, (maxTime * sampleRate) / 1000))
    },
  }
}
