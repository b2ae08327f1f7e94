/** Reads the addresses of the pictures and videos of goods, which are stored as one text. */

export const picturesOf = (addresses?: string) => (addresses ?? '').split(',').filter(Boolean)

const videoEnding = /\.(mp4|avi|mov|mkv|flv|wmv|webm|m3u8|ts|rm|rmvb|dat|asf|mpe?g|vob|m4v|3gp|3g2|ogg|ogv|f4v|swf)$/i
export const isVideo = (address: string) => videoEnding.test(address)
