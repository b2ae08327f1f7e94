/** Addresses of the servers; each may be set when the application is built. */
export const BASE_URL: string = import.meta.env.VITE_BASE_URL ?? '/api'
export const upload_img_url = `${BASE_URL}/sys/common/upload`

/** The advert server, of the same form as the server itself. */
export const advertUrl: string = import.meta.env.VITE_ADVERT_URL ?? BASE_URL

/** The documents that a user agrees to. */
export const agreementUrl: string = import.meta.env.VITE_AGREEMENT_URL ?? '/agreement.html'
export const privacyUrl: string = import.meta.env.VITE_PRIVACY_URL ?? '/privacy.html'

/** Paths that are sent without the account book. */
export const url_whiteList: string[] = []
