/*
 * Connects the requests for signing in and out, registering, changing or resetting a password and
 * uploading pictures to their handlers. Registration and reset share one path: the page draws a
 * captcha, `requestCode` exchanges it for an SMS code, and `registerOrReset` redeems that code
 * before it stores the new hash. Password hashes are awaited outside `inRequestTransaction`, so
 * sign-in and registration look the account up again inside it.
 */
import { anyMember, open, Refusal, Success, signedIn, text, type Call, type Routes } from '../core/api'
import { dictionaries } from '../core/dictionaries'
import { storePicture } from '../core/files'
import { field, read } from '../core/input'
import { sendCode, redeemCode } from '../core/smsCodes'
import { membershipInUse, permissionsOf } from './books'
import { drawCaptcha, useCaptcha } from './captcha'
import { noteOperation } from './operations'
import {
  endSession,
  hashPassword,
  isPassword,
  newPassword,
  phoneNumber,
  setPassword,
  startSession,
  users,
} from './users'
import { inRequestTransaction } from './requestTransaction'

/** Requests to sign up, sign in, sign out, and change or reset the password. */

const account = '/accountbookinfo/hmxAccountBook'
/**
 * The purpose belongs to the code that is sent: one requested with mode 1 can register a number,
 * but not reset its password.
 */
const purposes = { 1: 'register', 2: 'reset' } as const

async function signIn(call: Call) {
  const phone = field.text('手机号', 20)(call.data.username)
  const user = users.first({ phone })
  // The comparison also runs if no user has this number, so that an unknown number goes through
  // the same steps and ends in the same refusal as a wrong password.
  const isCorrect = await isPassword(user ?? { phone, password: '' }, text(call.data.password), call.address)
  if (!user || !isCorrect) throw new Refusal('手机号或密码输入错误')
  call.user = user
  noteOperation(call, { object: '账号', type: '登录' })
  const reply = inRequestTransaction(call, () => {
    // `user` dates from before the await. If the account is gone by now, `current?.password` is
    // undefined and the comparison below refuses the sign-in.
    const current = users.get(user.id)
    // The password may have been changed while its hash was compared.
    if (current?.password !== user.password) throw new Refusal('手机号或密码输入错误')
    const { id, phone, realname, accountBookId } = current
    const member = membershipInUse(current)
    return {
      token: startSession(id),
      userInfo: { id, username: phone, phone, realname },
      sysAllDictItems: dictionaries,
      userPerms: member ? permissionsOf(member) : {},
      sampleFlag: 0,
      accountBookId: member ? accountBookId : '',
    }
  })
  // A reply with a session token must not be stored.
  call.changed = undefined
  return reply
}

/** Refuses to register a known phone number, except if only the staff of a book created its account (`madeIn`). */
function checkAccount(purpose: 'register' | 'reset', phone: string): void {
  const existingUser = users.first({ phone })
  if (purpose === 'register' && existingUser && !existingUser.madeIn) throw new Refusal('该手机号已注册，请直接登录')
  if (purpose === 'reset' && !existingUser) throw new Refusal('该手机号尚未注册')
}

const codeRequest = {
  mobile: phoneNumber,
  smsMode: field.oneOf('验证码用途', [1, 2]),
  checkKey: field.text('图形验证码'),
  captcha: field.text('图形验证码'),
}

function requestCode({ data, address }: Call) {
  const { mobile, smsMode, checkKey, captcha } = read(codeRequest, data)
  const purpose = purposes[smsMode]
  // The captcha is bound to purpose and number. The same picture serves a repeated request for
  // this pair, but not one for another number.
  useCaptcha(checkKey, captcha, `${purpose}:${mobile}`)
  // Comes after the captcha, so that only a solved picture reveals whether a number is registered,
  // and before `sendCode`, so that a refused number gets no code.
  checkAccount(purpose, mobile)
  sendCode(purpose, mobile, address)
  // The code is only printed, and the page tells the user so.
  return { isSent: false }
}

const accountFields = { phone: phoneNumber, password: newPassword, smsCode: field.text('短信验证码') }

/** Registers or resets an account after the SMS code has proved the phone number. All its sessions end. */
async function registerOrReset(purpose: 'register' | 'reset', call: Call): Promise<void> {
  const { phone, password, smsCode } = read(accountFields, call.data)
  // Redeemed before the password is hashed, so a wrong code is refused without the cost of a hash.
  redeemCode(purpose, phone, smsCode, call.address)
  const hash = await hashPassword(password, call.address)
  inRequestTransaction(call, () => {
    // Checked again although `requestCode` did so, since the account may have been created or
    // removed after the code was sent.
    checkAccount(purpose, phone)
    // An account that the staff of a book created is reused with its id, and so keeps its
    // memberships. Only an unknown number gets a new record, with the phone number as its first
    // `realname`.
    const { id } = users.first({ phone }) ?? users.add({ phone, realname: phone, password: hash })
    setPassword(id, hash)
    // Without `madeIn` the number counts as confirmed, and `checkAccount` refuses to register it a
    // second time.
    call.user = users.change(id, { madeIn: undefined })
    noteOperation(call, { object: '登录密码' })
  })
}

async function changePassword(call: Call): Promise<void> {
  const { user, data, address } = call
  if (!(await isPassword(user, text(data.oldPassword), address))) throw new Refusal('旧密码不正确')
  // The new password is checked only after the old one has matched, so a wrong old password is the
  // first thing reported.
  const hash = await hashPassword(newPassword(data.password), address)
  noteOperation(call, { object: '登录密码' })
  inRequestTransaction(call, () => setPassword(user.id, hash))
}

export default {
  'POST /sys/login': open(signIn),
  'GET /sys/logout': signedIn(({ token }) => endSession(token)),
  'GET /sys/randomImage/:key': open(({ data, address }) =>
    drawCaptcha(field.text('图形验证码', 40)(data.key), address),
  ),
  'POST /sys/smsMessageNew': open(requestCode),

  [`POST ${account}/register`]: open((call) => registerOrReset('register', call).then(() => '注册成功')),
  [`POST ${account}/changePwdByCode`]: open((call) => registerOrReset('reset', call)),
  [`POST ${account}/changePwd`]: signedIn(changePassword),
  [`POST ${account}/checkPwd`]: signedIn(({ user, data, address }) => isPassword(user, text(data.pwd), address)),

  'POST /sys/scanCodeLogin': signedIn(() => {
    throw new Refusal('这台服务器没有网页版，无法扫码登录')
  }),

  'POST /sys/common/upload': anyMember(({ files, book }) => new Success(storePicture(files?.[0], book.id))),
  'POST /sys/common/uploadFiles': anyMember(({ files, book }) => files?.map((file) => storePicture(file, book.id))),
} satisfies Routes
