import { defaultDeviceId, speechUrl } from '@/common/http/config'
import { checkSession, sessionHeaders, type Reply } from '@/common/http/interface'
import { sampleRate } from '@/platform/recorder'
import { delays, timeLimit } from '@/platform/timing'

/** The two requests of the speech service. They go to our server, which adds the credentials and passes them on. */

type Answer = Partial<Reply<string[] | null>> & { access_token?: string }

const shortSpeechModel = 80001

/** Rejects only when there is no answer at all. */
async function post(address: string, body?: string): Promise<Answer> {
  const response = await fetch(address, {
    method: 'POST',
    body,
    headers: { ...sessionHeaders(), 'content-type': 'application/json', Accept: 'application/json' },
    signal: timeLimit(delays.requestTimeout),
  })
  const answer = await response.json().catch(() => undefined)
  checkSession(response.status, answer)
  return answer ?? {}
}

const askToken = () => post(`${speechUrl}/oauth/2.0/token?grant_type=client_credentials`)

export const getAccessToken = async () => (await askToken()).access_token

/** Why our server has no speech service to pass a recording on to, if so. */
export async function refusalOfSpeech(): Promise<string | undefined> {
  const { success, message } = await askToken().catch((): Answer => ({}))
  return success === false ? message : undefined
}

/** `speech` is the recording in Base64, `len` its size in bytes. The first of the answer's `result` is what was said. */
export async function main(speech: string, len: number, userId: string | undefined, format: 'wav'): Promise<Answer> {
  const token = await getAccessToken()
  const cuid = userId || defaultDeviceId
  const request = { format, rate: sampleRate, channel: 1, cuid, token, speech, len, dev_pid: shortSpeechModel }
  return post(`${speechUrl}/pro_api`, JSON.stringify(request))
}
