/** What can be set from outside, with what holds otherwise. */
export const settings = {
  port: Number(process.env.PORT ?? 8080),
  /** Only this machine reaches the server unless another address is named. */
  host: process.env.HOST ?? '127.0.0.1',
  dataFolder: process.env.DATA_FOLDER ?? 'data',
  samplePassword: process.env.SAMPLE_PASSWORD,
}
