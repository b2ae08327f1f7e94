/** Addresses of the servers; each may be set when the application is built. */
export const BASE_URL: string = import.meta.env.VITE_BASE_URL ?? '/api'
export const upload_img_url = `${BASE_URL}/sys/common/upload`

/** The server for adverts, which has the same interface as the main server. */
export const advertUrl: string = import.meta.env.VITE_ADVERT_URL ?? BASE_URL

/** The speech service. By default it is reached through the main server, which has the credentials. */
export const speechUrl: string = import.meta.env.VITE_SPEECH_URL ?? BASE_URL
/** The device id for the speech service, if the user has no id. */
export const defaultDeviceId: string = import.meta.env.VITE_SPEECH_DEVICE_ID ?? '0'.repeat(32)

interface KnownServer {
  base?: string
  /** The address of the web page for shared bills. */
  origin?: string
  /** False for the page that comes with the application, which only says that it cannot show bills. */
  showsBills: boolean
}

export const knownServers = (): KnownServer[] => [
  { base: import.meta.env.VITE_PRODUCTION_URL, origin: import.meta.env.VITE_PRODUCTION_WEB_URL, showsBills: true },
  {
    base: import.meta.env.VITE_DEVELOPMENT_URL ?? '/api',
    origin: import.meta.env.VITE_DEVELOPMENT_WEB_URL ?? origin,
    showsBills: Boolean(import.meta.env.VITE_DEVELOPMENT_WEB_URL),
  },
]
/** The mini program in which a partner reads shared bills. */
export const miniProgramId: string = import.meta.env.VITE_MINI_PROGRAM_ID ?? ''

/** The documents that a user agrees to. */
export const agreementUrl: string = import.meta.env.VITE_AGREEMENT_URL ?? '/agreement.html'
export const privacyUrl: string = import.meta.env.VITE_PRIVACY_URL ?? '/privacy.html'

/** Paths that are sent without the account book. */
export const url_whiteList: string[] = []
