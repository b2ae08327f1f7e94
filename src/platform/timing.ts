/** Every delay of the application, in milliseconds. */
export const delays = {
  /** Two taps this close on the same entry open one page. */
  doubleTap: 400,
  /** The second of two taps that closed a page is not meant for the page below. */
  secondTap: 250,
  /** How long the loading mask outlives its reply. */
  maskEnd: 100,
  requestTimeout: 60_000,
  /** From a failed request to the next try. */
  askAgain: 2000,
  toast: 1000,
  longToast: 1500,
  noticeToast: 2000,
  afterPicker: 500,
  /** From a tap on the record of a sales order to its editor, and until another tap counts. */
  beforeOrder: 500,
  orderTaps: 2000,
  /** A page whose code takes longer to come shows that it is loading. */
  pageCode: 100,
  /** How long a page may take to be drawn before it asks the server. */
  drawing: 500,
  /** What waits for spare time waits no longer than this. */
  spareTime: 30,
  /** How long the browser may take to go back in its history. */
  historyStep: 500,
  /** The same on a busy phone, where nothing says that the step may have got lost. */
  slowHistoryStep: 10_000,
  /** A second press of the back key within this time quits the application. */
  quitPress: 1000,
  banner: 1500,
  /** How long the costs of a goods stay in sight. */
  costPrices: 3000,
  /** From the last key in a search box to the search. */
  search: 1000,
  /** The same where a number is typed. */
  numberSearch: 500,
  /** From the saving of a bill to the audit that follows it by itself. */
  autoAudit: 1000,
  second: 1000,
  /** Two scans of a handset this close count as one. */
  scanGuard: 150,
  /** Keys this close to each other are typed by a scanner. */
  scannerKey: 50,
  /** Between two looks for a code in the camera's picture. */
  cameraLook: 150,
  /** A code that stays in front of the camera counts again after this time. */
  sameCode: 1000,
  /** How long a file stays in memory for the browser to save it. */
  fileSaving: 40_000,
  /** A receipt printer takes this long for each piece that it is sent. */
  printerPiece: 20,
  /** How long a printer may take to accept a piece. */
  printerAnswer: 10_000,
  /** From the connection of a printer until it answers what it can do. */
  printerWaking: 2000,
  /** How long a shared bill waits for the logo of the business. */
  logo: 5000,
  exportToast: 3000,
  longPress: 500,
  /** One picture of an animation. */
  frame: 1000 / 60,
  /** The speech service takes no more than a minute. */
  longestRecording: 59_500,
  /** How long another application may take to come to the front. */
  otherApplication: 2000,
  updateToast: 3000,
  beforeLeaving: 2000,
  /** The least time between two runs of a throttled action. */
  throttle: 200,
  /** How long a debounced action waits for further calls. */
  debounce: 5000,
}

declare global {
  /** Set by tests before the application starts: 0.1 makes every delay ten times shorter. */
  var delayPace: number | undefined
}

const pace = () => globalThis.delayPace ?? 1

export const after = (delay: number, action: () => void) => setTimeout(action, delay * pace())
export const every = (delay: number, action: () => void) => setInterval(action, delay * pace())
export const wait = (delay: number) => new Promise<void>((resolve) => after(delay, resolve))

/** Ends a request that takes too long. Many phones have no AbortSignal.timeout; the pace of tests leaves it alone. */
export function timeLimit(time: number): AbortSignal {
  const controller = new AbortController()
  setTimeout(() => controller.abort(), time)
  return controller.signal
}

/** A hidden window draws nothing. */
export const nextFrame = () =>
  new Promise<void>((resolve) => {
    globalThis.requestAnimationFrame?.(() => resolve())
    after(delays.drawing, resolve)
  })

/** Resolves when a frame has time left. Not every browser tells; there one frame is let pass. */
export const spareTime = (): Promise<unknown> =>
  'requestIdleCallback' in globalThis
    ? new Promise((resolve) => requestIdleCallback(resolve, { timeout: delays.spareTime }))
    : nextFrame()

let comingPicture: Promise<void> | undefined
/** Resolves when the browser has drawn what stands in the document. */
export const drawn = () =>
  (comingPicture ??= nextFrame().then(() => {
    comingPicture = undefined
    return wait(0)
  }))
