/** Addresses of the servers; each may be set when the application is built. */
export const BASE_URL: string = import.meta.env.VITE_BASE_URL ?? '/api'
export const upload_img_url = `${BASE_URL}/sys/common/upload`

/** The advert server, of the same form as the server itself. */
export const advertUrl: string = import.meta.env.VITE_ADVERT_URL ?? BASE_URL

/** The speech service is reached through the server, which alone knows its credentials. */
export const speechUrl: string = import.meta.env.VITE_SPEECH_URL ?? BASE_URL
/** Who speaks, where the user has no id. */
export const defaultDeviceId: string = import.meta.env.VITE_SPEECH_DEVICE_ID ?? '0'.repeat(32)

/** The servers that have a web page for shared bills, each with the origin of that page. */
export const knownServers = (): { base?: string; origin?: string }[] => [
  { base: import.meta.env.VITE_PRODUCTION_URL, origin: import.meta.env.VITE_PRODUCTION_WEB_URL },
  { base: import.meta.env.VITE_DEVELOPMENT_URL ?? '/api', origin: import.meta.env.VITE_DEVELOPMENT_WEB_URL ?? origin },
]
/** The mini program in which a partner reads shared bills. */
export const miniProgramId: string = import.meta.env.VITE_MINI_PROGRAM_ID ?? ''

/** The documents that a user agrees to. */
export const agreementUrl: string = import.meta.env.VITE_AGREEMENT_URL ?? '/agreement.html'
export const privacyUrl: string = import.meta.env.VITE_PRIVACY_URL ?? '/privacy.html'

/** Paths that are sent without the account book. */
export const url_whiteList: string[] = []
