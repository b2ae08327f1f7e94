import { randomInt } from 'node:crypto'
import { Refusal } from '../core/api'
import { rateLimit } from '../core/limits'
import { elapsed } from '../core/time'
import { drawDigits } from './captchaPicture'

/** Captchas: pictures with four digits, stored under a key that the page chooses. */

interface Captcha {
  digits: string
  expires: number
  /** The purpose of its first use; it is not valid for any other. */
  purpose?: string
}

const captchas = new Map<string, Captcha>()
const lifetime = 10 * 60_000
/** For each IP address, so that nobody keeps the server busy with pictures. */
const drawn = rateLimit(100, lifetime)

export function drawCaptcha(key: string, address = ''): Promise<string> {
  if (!drawn.take(address)) throw new Refusal('获取图形验证码的次数过多，请10分钟后再试')
  for (const [oldKey, { expires }] of captchas) if (expires < elapsed()) captchas.delete(oldKey)
  const digits = String(randomInt(10_000)).padStart(4, '0')
  captchas.set(key, { digits, expires: elapsed() + lifetime })
  return drawDigits(digits)
}

/**
 * Checks the answer to a captcha. A wrong answer makes it invalid. A correct one can be used again for the same
 * purpose, so that the user can request another SMS code.
 */
export function useCaptcha(key: string, answer: string, purpose: string): void {
  const captcha = captchas.get(key)
  if (captcha?.digits !== answer || captcha.expires < elapsed() || (captcha.purpose ??= purpose) !== purpose) {
    captchas.delete(key)
    throw new Refusal('图形验证码错误')
  }
}
