/** Server settings from environment variables, with their defaults. */
export const settings = {
  port: Number(process.env.PORT ?? 8080),
  /** The address to listen on. By default only this machine can reach the server. */
  host: process.env.HOST ?? '127.0.0.1',
  dataFolder: process.env.DATA_FOLDER ?? 'data',
  samplePassword: process.env.SAMPLE_PASSWORD,
  /** The time zone of the business, from which the server takes every day and time. */
  timeZone: process.env.TIME_ZONE || 'Asia/Shanghai',
  speech: {
    authUrl: process.env.SPEECH_AUTH_URL,
    url: process.env.SPEECH_URL,
    clientId: process.env.SPEECH_CLIENT_ID,
    clientSecret: process.env.SPEECH_CLIENT_SECRET,
  },
  /** The merchant account at a payment provider: name, number, and the link in its payment QR code. */
  merchant: { name: process.env.MERCHANT_NAME, number: process.env.MERCHANT_NUMBER, link: process.env.MERCHANT_LINK },
  /** Links for the QR codes on the contact and feedback pages. */
  links: {
    feedback: process.env.FEEDBACK_LINK,
    news: process.env.NEWS_LINK,
    mall: process.env.MALL_LINK,
    service: process.env.SERVICE_LINK,
  },
}
