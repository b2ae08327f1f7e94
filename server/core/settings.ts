/** What can be set from outside, with what holds otherwise. */
export const settings = {
  port: Number(process.env.PORT ?? 8080),
  /** Only this machine reaches the server unless another address is named. */
  host: process.env.HOST ?? '127.0.0.1',
  dataFolder: process.env.DATA_FOLDER ?? 'data',
  samplePassword: process.env.SAMPLE_PASSWORD,
  speech: {
    authUrl: process.env.SPEECH_AUTH_URL,
    url: process.env.SPEECH_URL,
    clientId: process.env.SPEECH_CLIENT_ID,
    clientSecret: process.env.SPEECH_CLIENT_SECRET,
  },
  /** The business that has a contract with a payment provider, and what its collection code holds. */
  merchant: { name: process.env.MERCHANT_NAME, number: process.env.MERCHANT_NUMBER, link: process.env.MERCHANT_LINK },
  /** Where the QR codes of the contact and feedback pages lead. */
  links: {
    feedback: process.env.FEEDBACK_LINK,
    news: process.env.NEWS_LINK,
    mall: process.env.MALL_LINK,
    service: process.env.SERVICE_LINK,
  },
}
