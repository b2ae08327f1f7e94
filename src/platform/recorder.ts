import { after } from './timing'

/** Records the microphone as a WAV file of one channel. */

export const sampleRate = 16_000

export interface Recording {
  pause(): void
  resume(): void
  /** Lets go of the microphone and drops what it heard. */
  cancel(): void
  finish(): Promise<Blob>
}

/** A browser gives the microphone only to a page that came over https. */
export const canRecord = () => Boolean(navigator.mediaDevices && globalThis.MediaRecorder)

function wav(samples: Float32Array): Blob {
  const size = samples.length * 2
  const words = (...values: number[]) => new Uint32Array(values)
  const halves = (...values: number[]) => new Uint16Array(values)
  const [uncompressed, channels, bytesEach] = [1, 1, 2]
  const format = [halves(uncompressed, channels), words(sampleRate, sampleRate * bytesEach), halves(bytesEach, 16)]
  const sound = Int16Array.from(samples, (sample) => Math.max(-1, Math.min(1, sample)) * 0x7fff)
  return new Blob(['RIFF', words(36 + size), 'WAVEfmt ', words(16), ...format, 'data', words(size), sound], {
    type: 'audio/wav',
  })
}

/** Each browser records in a format of its own; decoding brings it to our rate. What is too short to decode is silence. */
async function samplesOf(recorded: Blob): Promise<Float32Array> {
  const decoder = new OfflineAudioContext(1, 1, sampleRate)
  const sound = await decoder.decodeAudioData(await recorded.arrayBuffer()).catch(() => undefined)
  return sound?.getChannelData(0) ?? new Float32Array()
}

/** Rejects when the microphone is refused. `onEnd` tells that the time is up, pauses not counted, or the microphone gone. */
export async function startRecording(longest: number, onEnd: () => void): Promise<Recording> {
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  const recorder = new MediaRecorder(microphone)
  const recorded = new Promise<Blob>((resolve) => (recorder.ondataavailable = ({ data }) => resolve(data)))
  let [left, since] = [longest, 0]
  let limit: ReturnType<typeof after> | undefined

  function run() {
    since = performance.now()
    limit = after(left, onEnd)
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
      left -= performance.now() - since
      recorder.pause()
    },
    resume() {
      recorder.resume()
      run()
    },
    async finish() {
      cancel()
      return wav((await samplesOf(await recorded)).subarray(0, (longest * sampleRate) / 1000))
    },
  }
}
