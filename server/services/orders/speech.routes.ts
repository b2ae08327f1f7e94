import { Refusal, signedIn, type Call, type Routes } from '../../core/api'
import { field, read } from '../../core/input'
import { settings } from '../../core/settings'

/**
 * Forwards the two requests for speech recognition to an external service, adding the credentials from the settings.
 */

const timeout = 25_000
/** The maximum length of a recording: a little more than a minute, in Base64. */
const longestSpeech = 2_700_000
/** The volume, of at most 32767, up to which a recording counts as silence. */
const noiseLevel = 200
const wavHeader = 44

function serviceSettings() {
  const { authUrl, url, clientId, clientSecret } = settings.speech
  if (!authUrl || !url || !clientId || !clientSecret) throw new Refusal('服务器还没有设置语音识别，请改用图片或文本')
  return { authUrl, url, clientId, clientSecret }
}

/**
 * Calls the service. Errors are neither shown nor logged, since they contain the address, which may include the secret.
 */
async function callService(address: string, request?: object): Promise<Record<string, unknown>> {
  try {
    const response = await fetch(address, {
      method: 'POST',
      headers: { 'content-type': 'application/json', Accept: 'application/json' },
      body: request && JSON.stringify(request),
      signal: AbortSignal.timeout(timeout),
    })
    return { ...(await response.json()) }
  } catch {
    throw new Refusal('无法连接语音识别服务')
  }
}

async function fetchToken() {
  const { authUrl, clientId, clientSecret } = serviceSettings()
  const query = { grant_type: 'client_credentials', client_id: clientId, client_secret: clientSecret }
  const { access_token } = await callService(`${authUrl}/oauth/2.0/token?${new URLSearchParams(query)}`)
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
  for (let offset = wavHeader; offset + 1 < wav.length; offset += 2)
    if (Math.abs(wav.readInt16LE(offset)) > noiseLevel) return false
  return true
}

async function recognise({ data }: Call) {
  const { url } = serviceSettings()
  const request = read(recording, data)
  if (isSilent(Buffer.from(request.speech, 'base64'))) throw new Refusal('没有听到声音，请靠近麦克风再说一次')
  const { result } = await callService(`${url}/pro_api`, request)
  if (!Array.isArray(result)) throw new Refusal('识别语音失败')
  return result
}

export default {
  'POST /oauth/2.0/token': signedIn(fetchToken),
  'POST /pro_api': signedIn(recognise),
} satisfies Routes
