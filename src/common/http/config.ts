/** Addresses of the servers; each may be set when the application is built. */
export const BASE_URL: string = import.meta.env.VITE_BASE_URL ?? '/api'
export const upload_img_url = `${BASE_URL}/sys/common/upload`

/** The advert server, of the same form as the server itself. */
export const advertUrl: string = import.meta.env.VITE_ADVERT_URL ?? BASE_URL

/** The speech service is reached through the server, which alone knows its credentials. */
export const speechUrl: string = import.meta.env.VITE_SPEECH_URL ?? BASE_URL
/** Who speaks, where the user has no id. */
export const defaultDeviceId: string = import.meta.env.VITE_SPEECH_DEVICE_ID ?? '0'.repeat(32)

/** The documents that a user agrees to. */
export const agreementUrl: string = import.meta.env.VITE_AGREEMENT_URL ?? '/agreement.html'
export const privacyUrl: string = import.meta.env.VITE_PRIVACY_URL ?? '/privacy.html'

/** Paths that are sent without the account book. */
export const url_whiteList: string[] = []
