import { renderSVG } from 'uqr'

/** A QR code of the text, as the data URL of a picture. */
export const qrPicture = (text: string) =>
  `data:image/svg+xml;base64,${Buffer.from(renderSVG(text, { border: 2 })).toString('base64')}`
