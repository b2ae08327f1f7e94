import { open, Refusal, Said, signedIn, text, type Routes } from '../core/api'
import { membership, permissionsOf } from './books'
import { drawCaptcha, isCaptcha } from './captcha'
import { dictionaries } from '../core/dictionaries'
import { keepPicture } from '../core/files'
import { sendCode, useCode } from '../core/outbox'
import { endSession, hashPassword, isPassword, setPassword, startSession, users } from './users'

/** Signing up, in and out, and the password. */

function phoneNumber(value: unknown): string {
  const phone = text(value)
  if (!/^1\d{10}$/.test(phone)) throw new Refusal('请输入正确的手机号')
  return phone
}

function newPassword(value: unknown): string {
  const password = text(value)
  if (!password.trim() || password.length < 6 || password.length > 16) throw new Refusal('登录密码应为6-16位')
  return password
}

const purposes: Record<string, string> = { 1: 'register', 2: 'reset' }

export default {
  'POST /sys/login': open(({ data }) => {
    const user = users.first({ phone: text(data.username) })
    if (!user || !isPassword(user, text(data.password))) throw new Refusal('手机号或密码输入错误')
    const { id, phone, realname, accountBookId } = user
    const member = membership(id, accountBookId)
    return {
      token: startSession(id),
      userInfo: { id, username: phone, phone, realname },
      sysAllDictItems: dictionaries,
      userPerms: member ? permissionsOf(member) : {},
      sampleFlag: 0,
      accountBookId: member ? accountBookId : '',
    }
  }),

  'GET /sys/logout': signedIn(({ token }) => endSession(token)),

  'GET /sys/randomImage/:key': open(({ data }) => drawCaptcha(text(data.key))),

  'POST /sys/smsMessageNew': open(({ data }) => {
    const phone = phoneNumber(data.mobile)
    const purpose = purposes[text(data.smsMode)]
    if (!purpose || !isCaptcha(text(data.checkKey), text(data.captcha))) throw new Refusal('图形验证码错误')
    const known = Boolean(users.first({ phone }))
    if (purpose === 'register' && known) throw new Refusal('该手机号已注册，请直接登录')
    if (purpose === 'reset' && !known) throw new Refusal('该手机号尚未注册')
    sendCode(purpose, phone)
  }),

  'POST /accountbookinfo/hmxAccountBook/register': open(({ data }) => {
    const phone = phoneNumber(data.phone)
    const password = hashPassword(newPassword(data.password))
    useCode('register', phone, text(data.smsCode))
    if (users.first({ phone })) throw new Refusal('该手机号已注册，请直接登录')
    users.add({ phone, realname: phone, password })
    return '注册成功'
  }),

  'POST /accountbookinfo/hmxAccountBook/changePwdByCode': open(({ data }) => {
    const phone = phoneNumber(data.phone)
    const password = newPassword(data.password)
    useCode('reset', phone, text(data.smsCode))
    const user = users.first({ phone })
    if (!user) throw new Refusal('该手机号尚未注册')
    setPassword(user.id, password)
  }),

  'POST /accountbookinfo/hmxAccountBook/changePwd': signedIn(({ user, data }) => {
    if (!isPassword(user, text(data.oldPassword))) throw new Refusal('旧密码不正确')
    setPassword(user.id, newPassword(data.password))
  }),

  'POST /accountbookinfo/hmxAccountBook/checkPwd': signedIn(({ user, data }) => isPassword(user, text(data.pwd))),

  'POST /sys/scanCodeLogin': signedIn(() => {
    throw new Refusal('这台服务器没有网页版，无法扫码登录')
  }),

  'POST /sys/common/upload': signedIn(({ files }) => new Said(keepPicture(files?.[0]))),
  'POST /sys/common/uploadFiles': signedIn(({ files }) => files?.map(keepPicture)),
} satisfies Routes
