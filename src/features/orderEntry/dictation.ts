/*
 * Runs a voice recording as a small state machine: `handleRecorderType` stores the new state and
 * runs the step that belongs to it. The steps share one recording, one ticker and the countdown.
 * Cancelling and submitting both go through `handleEnd`, which resets these, and only submitting
 * passes the sound on.
 */
import { showText } from '@/common/utils/toast'
import { canRecord, startRecording, type Recording } from '@/platform/recorder'
import { delays, every } from '@/platform/timing'
import { onUnmounted, ref } from 'vue'

/**
 * The values are positions in `operations`, so both must keep the same order.
 */
export const recorderTypes = { idle: 0, recording: 1, paused: 2, continued: 3, submitted: 4 } as const
type RecorderType = (typeof recorderTypes)[keyof typeof recorderTypes]

const maxSeconds = 60

/** A voice recording of at most a minute, which the user can pause, cancel or submit. */
export function useDictation(submit: (sound: Promise<Blob>) => Promise<void>) {
  const recorderType = ref<RecorderType>(recorderTypes.idle)
  const countdown = ref(maxSeconds)
  let ticker: ReturnType<typeof every> | undefined
  let recording: Recording | undefined
  /** Increases when a recording ends. If that happens before the microphone is granted, it is no longer needed. */
  let attempt = 0

  const finish = () => handleRecorderType(recorderTypes.submitted)
  // The 60th tick brings the countdown to 0 and submits.
  const tick = () => (ticker = every(delays.second, () => --countdown.value || finish()))

  function fail(message: string) {
    showText(message)
    recorderType.value = recorderTypes.idle
  }

  async function handleStart() {
    if (!canRecord()) return fail('浏览器只在 https 网址下提供麦克风')
    const thisAttempt = attempt
    const started = await startRecording(delays.longestRecording, finish).catch(() => undefined)
    if (thisAttempt !== attempt) return started?.cancel()
    if (!started) return fail('未开启麦克风权限！')
    recording = started
    // A pause during the wait for the microphone found no recording, so it is applied here.
    if (recorderType.value === recorderTypes.paused) recording.pause()
    else tick()
  }

  function handlePause() {
    clearInterval(ticker)
    recording?.pause()
  }

  function handleContinue() {
    // Without a recording yet, `handleStart` starts the countdown later; ticking here too would
    // leave two tickers running.
    if (recording) tick()
    recording?.resume()
  }

  function handleEnd(): Recording | undefined {
    const ended = recording
    // Cleared at once, so that a second call gets undefined and cannot submit or cancel the same
    // recording again.
    recording = undefined
    attempt++
    clearInterval(ticker)
    countdown.value = maxSeconds
    return ended
  }

  const handleCancel = () => handleEnd()?.cancel()

  async function handleSubmit() {
    const ended = handleEnd()
    if (ended) await submit(ended.finish())
    recorderType.value = recorderTypes.idle
  }

  function handleRecorderType(type: RecorderType): void {
    recorderType.value = type
    const operations = [handleCancel, handleStart, handlePause, handleContinue, handleSubmit]
    operations[type]()
  }

  onUnmounted(handleCancel)
  return { recorderType, countdown, handleRecorderType }
}
