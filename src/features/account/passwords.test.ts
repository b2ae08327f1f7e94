/*
 * Tests both length limits and the order of the checks: six spaces are long enough but count as
 * empty, while a space among digits counts as a character.
 */
import { expect, test } from 'vitest'
import { newPasswordFault } from './passwords'

test.each([
  ['      ', '      ', '密码不能为空'],
  ['12345', '12345', '登录密码不能少于6位!'],
  ['1234 6', '1234 6', ''],
  ['1234567890123456', '1234567890123456', ''],
  ['12345678901234567', '12345678901234567', '登录密码不能多于16位!'],
  ['abcdef', 'abcdeF', '两次输入密码不一致!'],
])('the new password "%s", repeated as "%s"', (password, repeat, fault) => {
  expect(newPasswordFault(password, repeat)).toBe(fault)
})
