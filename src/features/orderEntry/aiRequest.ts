import { defaultDeviceId, speechUrl } from '@/common/http/config'
import { checkSession, sessionHeaders, type Reply } from '@/common/http/interface'
import { sampleRate } from '@/platform/recorder'
import { delays, timeLimit } from '@/platform/timing'

/** The two requests to the speech service. They go through our own server, which adds the credentials. */

type Answer = Partial<Reply<string[] | null>> & { access_token?: string }

const shortSpeechModel = 80001

/** Resolves with any response, also after an HTTP error. Rejects if there is none or the session has ended. */
async function post(address: string, body?: string): Promise<Answer> {
  const response = await fetch(address, {
    method: 'POST',
    body,
    headers: { ...sessionHeaders(), 'content-type': 'application/json', Accept: 'application/json' },
    signal: timeLimit(delays.requestTimeout),
  })
  const answer = await response.json().catch(() => undefined)
  await checkSession(response.status, answer)
  return answer ?? {}
}

const requestToken = () => post(`${speechUrl}/oauth/2.0/token?grant_type=client_credentials`)

export const getAccessToken = async () => (await requestToken()).access_token

/** The server's message if it has no speech service, else undefined. */
export async function whyNoSpeech(): Promise<string | undefined> {
  const { success, message } = await requestToken().catch((): Answer => ({}))
  return success === false ? message : undefined
}

/** Recognises a recording: `speech` in Base64, `len` its size in bytes. The first entry of `result` is the text. */
export async function main(speech: string, len: number, userId: string | undefined, format: 'wav'): Promise<Answer> {
  const token = await getAccessToken()
  const cuid = userId || defaultDeviceId
  const request = { format, rate: sampleRate, channel: 1, cuid, token, speech, len, dev_pid: shortSpeechModel }
  return post(`${speechUrl}/pro_api`, JSON.stringify(request))
}
