import { randomInt } from 'node:crypto'
import { Refusal } from '../core/api'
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
const mostKept = 1000
const lifetime = 10 * 60_000

export function drawCaptcha(key: string): Promise<string> {
  const digits = String(randomInt(10_000)).padStart(4, '0')
  captchas.set(key, { digits, expires: elapsed() + lifetime })
  if (captchas.size > mostKept) captchas.delete(captchas.keys().next().value!)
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
