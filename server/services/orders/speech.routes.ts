import { Refusal, signedIn, type Call, type Routes } from '../../core/api'
import { field, read } from '../../core/input'
import { settings } from '../../core/settings'

/** The two requests of the speech service, passed on with the credentials that only this server knows. */

const patience = 25_000
/** A minute of sound in Base64, and a little more. */
const longestSpeech = 2_700_000
/** Of 32767: what stays below is the noise of a quiet room. */
const faintestVoice = 200
const wavHeader = 44

function service() {
  const { authUrl, url, clientId, clientSecret } = settings.speech
  if (!authUrl || !url || !clientId || !clientSecret) throw new Refusal('服务器还没有设置语音识别，请改用图片或文本')
  return { authUrl, url, clientId, clientSecret }
}

/** An error names the address, which may hold the secret: it is neither shown nor logged. */
async function ask(address: string, request?: object): Promise<Record<string, unknown>> {
  try {
    const response = await fetch(address, {
      method: 'POST',
      headers: { 'content-type': 'application/json', Accept: 'application/json' },
      body: request && JSON.stringify(request),
      signal: AbortSignal.timeout(patience),
    })
    return { ...(await response.json()) }
  } catch {
    throw new Refusal('无法连接语音识别服务')
  }
}

async function fetchToken() {
  const { authUrl, clientId, clientSecret } = service()
  const query = { grant_type: 'client_credentials', client_id: clientId, client_secret: clientSecret }
  const { access_token } = await ask(`${authUrl}/oauth/2.0/token?${new URLSearchParams(query)}`)
  if (!access_token) console.warn('The speech service refuses SPEECH_CLIENT_ID and SPEECH_CLIENT_SECRET')
  return new Response(JSON.stringify({ access_token }), { headers: { 'content-type': 'application/json' } })
}

const recording = {
  format: field.oneOf('录音格式', ['wav']),
  rate: field.figure('采样率'),
  channel: field.figure('声道'),
  cuid: field.text('设备'),
  token: field.optional(field.text('令牌')),
  speech: field.text('录音', longestSpeech),
  len: field.figure('录音长度'),
  dev_pid: field.figure('识别模型'),
}

function isSilent(wav: Buffer): boolean {
  for (let place = wavHeader; place + 1 < wav.length; place += 2)
    if (Math.abs(wav.readInt16LE(place)) > faintestVoice) return false
  return true
}

async function recognise({ data }: Call) {
  const { url } = service()
  const request = read(recording, data)
  if (isSilent(Buffer.from(request.speech, 'base64'))) throw new Refusal('没有听到声音，请靠近麦克风再说一次')
  const { result } = await ask(`${url}/pro_api`, request)
  if (!Array.isArray(result)) throw new Refusal('识别语音失败')
  return result
}

export default {
  'POST /oauth/2.0/token': signedIn(fetchToken),
  'POST /pro_api': signedIn(recognise),
} satisfies Routes
