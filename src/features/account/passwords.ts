import { inputValid } from '@/common/utils/util'

/** Returns an error message, or '' for a valid password. */
export function passwordFault(password: string): string {
  if (!inputValid(password)) return '密码不能为空'
  if (password.length < 6) return '登录密码不能少于6位!'
  if (password.length > 16) return '登录密码不能多于16位!'
  return ''
}

export const newPasswordFault = (password: string, repeat: string) =>
  passwordFault(password) || (password === repeat ? '' : '两次输入密码不一致!')
