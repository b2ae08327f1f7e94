import wasmAddress from 'zxing-wasm/reader/zxing_reader.wasm?url'
import { delays, wait } from './timing'

type Picture = HTMLVideoElement | Blob
type Reader = (picture: Picture) => Promise<string | undefined>

declare global {
  /** The barcode reader of the browser. Some browsers lack it, and on some phones it supports no format. */
  var BarcodeDetector:
    | {
        new (): { detect(picture: Picture): Promise<{ rawValue: string }[]> }
        getSupportedFormats(): Promise<string[]>
      }
    | undefined
}

const canvas = document.createElement('canvas')

function currentFrame(video: HTMLVideoElement): ImageData {
  canvas.width = video.videoWidth
  canvas.height = video.videoHeight
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.drawImage(video, 0, 0)
  return context.getImageData(0, 0, canvas.width, canvas.height)
}

async function createReader(): Promise<Reader> {
  const Detector = globalThis.BarcodeDetector
  if (Detector && (await Detector.getSupportedFormats()).length) {
    const detector = new Detector()
    return async (picture) => (await detector.detect(picture))[0]?.rawValue
  }
  const { prepareZXingModule, readBarcodes } = await import('zxing-wasm/reader')
  prepareZXingModule({ overrides: { locateFile: () => wasmAddress } })
  return async (picture) => (await readBarcodes(picture instanceof Blob ? picture : currentFrame(picture)))[0]?.text
}

let reader: Reader | undefined

/** Decodes a barcode or QR code in a picture. */
export async function readCode(picture: Picture): Promise<string | undefined> {
  reader ??= await createReader()
  return reader(picture)
}

/** Starts the camera and shows it in the video element until the signal is aborted. */
export async function openCamera(video: HTMLVideoElement, signal: AbortSignal) {
  const camera = await navigator.mediaDevices.getUserMedia({
    video: { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } },
  })
  const release = () => camera.getTracks().forEach((track) => track.stop())
  if (signal.aborted) release()
  signal.addEventListener('abort', release)
  video.srcObject = camera
  const [track] = camera.getVideoTracks()

  return {
    release,

    /** Waits for the next barcode or QR code. Resolves with undefined when the camera is closed. */
    async nextCode(): Promise<string | undefined> {
      while (!signal.aborted) {
        const code = video.readyState < video.HAVE_CURRENT_DATA ? undefined : await readCode(video)
        if (code) return code
        await wait(delays.cameraLook)
      }
    },

    /** Switches the torch on or off. Returns false if the browser cannot control one. */
    async light(torch: boolean): Promise<boolean> {
      if (!('torch' in (track.getCapabilities?.() ?? {}))) return false
      await track.applyConstraints({ advanced: [{ torch } as MediaTrackConstraintSet] })
      return true
    },
  }
}

/** Shows the camera until it has read one barcode or QR code, and resolves with its text. */
export async function watchForCode(video: HTMLVideoElement, signal: AbortSignal): Promise<string | undefined> {
  const { nextCode, release } = await openCamera(video, signal)
  return nextCode().finally(release)
}
