import { renderSVG } from 'uqr'

/** The address of a picture that holds the text as a QR code. */
export const qrPicture = (text: string) =>
  `data:image/svg+xml;base64,${Buffer.from(renderSVG(text, { border: 2 })).toString('base64')}`
