/** Addresses of the servers; each may be set when the application is built. */
export const BASE_URL: string = import.meta.env.VITE_BASE_URL ?? '/api'
export const upload_img_url = `${BASE_URL}/sys/common/upload`

/** The advert server, of the same form as the server itself. */
export const advertUrl: string = import.meta.env.VITE_ADVERT_URL ?? BASE_URL

/** The speech service is reached through the server, which alone knows its credentials. */
export const speechUrl: string = import.meta.env.VITE_SPEECH_URL ?? BASE_URL
/** Who speaks, where the user has no id. */
export const defaultDeviceId: string = import.meta.env.VITE_SPEECH_DEVICE_ID ?? '0'.repeat(32)

interface KnownServer {
  base?: string
  /** Where its web page for shared bills lies. */
  origin?: string
  /** The page that comes with the application only says that it shows no bills. */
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
