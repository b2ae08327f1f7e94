/** The milliseconds of a day. */
export const dayLength = 24 * 3600_000

/** Every delay of the application, in milliseconds. */
export const delays = {
  /** A second tap within this time neither opens the same page again nor reaches what has come to its place since. */
  doubleTap: 400,
  /** The longest time between the taps of a double tap. After a page was closed, taps are ignored this long, too. */
  secondTap: 300,
  /** How long the loading mask stays after the reply. The back key works meanwhile. */
  maskEnd: 100,
  requestTimeout: 60_000,
  /** Wait before a request without a reply is sent again. */
  repetition: 2000,
  /** Wait before a page reads again what it could not read. */
  askAgain: 2000,
  toast: 1000,
  longToast: 1500,
  noticeToast: 2000,
  /** A toast stays at least this long for each of its characters. */
  readingOneCharacter: 150,
  afterPicker: 500,
  /** The sales order report opens an order this long after a tap, and ignores further taps for `orderTaps`. */
  beforeOrder: 500,
  orderTaps: 2000,
  /** When loading the code of a page takes longer, a loading state is shown. */
  pageCode: 100,
  /** The longest wait for an animation frame. Hidden windows get none. */
  drawing: 500,
  /** The longest wait for idle time of the browser. */
  spareTime: 30,
  /** How long to wait for `popstate` after going back, if an iframe may have swallowed it. */
  historyStep: 500,
  /** The same without iframes, when `popstate` always comes, though late on a busy phone. */
  slowHistoryStep: 10_000,
  /** A second press of the back key within this time quits the application. */
  quitPress: 1000,
  banner: 1500,
  /** How long the cost prices of a goods are shown. */
  costPrices: 3000,
  /**
   * How long the rows of the previous search or filter stay while a list loads those of the new one. A tap on a row also
   * leaves the search box, which can start a search: the row must still be there when the finger is lifted.
   */
  oldRows: 500,
  /** Debounce of the search while the user types. */
  search: 1000,
  /** The same for searches by number. */
  numberSearch: 500,
  /** How long the layout for a search stays after the user has left its box. Slow phones close their keyboard late. */
  searchEnd: 1000,
  /** Wait between saving a bill and its automatic audit. */
  autoAudit: 1000,
  second: 1000,
  /** Within this time after the broadcast of a scan, further ones are ignored. */
  scanGuard: 150,
  /** The longest time between two keys typed by a barcode scanner; people type slower. */
  scannerKey: 50,
  /** Interval at which camera pictures are searched for a barcode. */
  cameraLook: 150,
  /** After this time, a barcode still in front of the camera counts as a new scan. */
  sameCode: 1000,
  /** How long a file stays in memory for the browser to save it. */
  fileSaving: 40_000,
  /** Wait between two chunks of data sent to a receipt printer. */
  printerPiece: 20,
  /** Timeout for a printer to accept a chunk of data. */
  printerAnswer: 10_000,
  /** Wait after connecting a printer, before it can list its services. */
  printerWaking: 2000,
  /** How long a shared bill waits for the logo of the business. */
  logo: 5000,
  exportToast: 3000,
  longPress: 500,
  /** One frame of an animation. */
  frame: 1000 / 60,
  /** The speech service takes no more than a minute. */
  longestRecording: 59_500,
  /** How long another application may take to come to the front. */
  otherApplication: 2000,
  updateToast: 3000,
  beforeLeaving: 2000,
  /** The minimum time between two runs of a throttled function. */
  throttle: 200,
  /** How long a debounced function waits for further calls. */
  debounce: 5000,
}

declare global {
  /** Set by tests before the application starts: 0.1 makes every delay ten times shorter. */
  var delayPace: number | undefined
}

/** The delay as tests shorten it. */
export const paced = (delay: number) => delay * (globalThis.delayPace ?? 1)

export const after = (delay: number, action: () => void) => setTimeout(action, paced(delay))
export const every = (delay: number, action: () => void) => setInterval(action, paced(delay))
export const wait = (delay: number) => new Promise<void>((resolve) => after(delay, resolve))

/** A request timeout, as many phones lack `AbortSignal.timeout`. `delayPace` of tests does not shorten it. */
export function timeLimit(time: number): AbortSignal {
  const controller = new AbortController()
  setTimeout(() => controller.abort(), time)
  return controller.signal
}

/** Resolves at the next animation frame, or after a timeout, since hidden windows get no frames. */
export const nextFrame = () =>
  new Promise<void>((resolve) => {
    globalThis.requestAnimationFrame?.(() => resolve())
    after(delays.drawing, resolve)
  })

/** Resolves when the browser is idle or, where it lacks `requestIdleCallback`, at the next frame. */
export const spareTime = (): Promise<unknown> =>
  'requestIdleCallback' in globalThis
    ? new Promise((resolve) => requestIdleCallback(resolve, { timeout: delays.spareTime }))
    : nextFrame()

let nextPaint: Promise<void> | undefined
/** Resolves when the browser has painted the current document. */
export const drawn = () =>
  (nextPaint ??= nextFrame().then(() => {
    nextPaint = undefined
    return wait(0)
  }))
