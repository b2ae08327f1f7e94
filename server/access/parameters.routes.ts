import { decimalPatterns, parameterDefaults, type ParameterCode } from '@rules/parameters'
import { anyMember, needs, Refusal, Success, text, type Call, type Routes } from '../core/api'
import { field, type Field } from '../core/input'
import { parameter, parameterEntry, setParameter } from './books'

/** Requests to read and change the parameters of an account book. */

const path = '/sysConfig/systemConfig'
const codes = Object.keys(parameterDefaults) as ParameterCode[]

const rate = (label: string) => (sent: unknown) => String(field.figure(label, { most: 100 })(sent))

/** Decimal places can only be increased, since stored numbers may already use all of them. */
const places = (label: string, code: ParameterCode) => (sent: unknown) => {
  const pattern = field.oneOf(label, decimalPatterns)(sent)
  if (pattern.length < parameter(code).length) throw new Refusal(`${label}不能改小`)
  return pattern
}

const switchValue: Field<string> = (sent) => (field.figure('开关')(sent) ? '1' : '0')

/** Parameters that are not switches, with their validation. */
const values: Record<string, Field<string>> = {
  tax_rate: rate('税率'),
  vat_rate: rate('增值税税率'),
  unit_price: places('单价小数位', 'unit_price'),
  num: places('数量小数位', 'num'),
  price: places('金额小数位', 'price'),
  store: field.text('商城地址', 64),
}

const counts: Record<string, string> = {
  salesman_not_received_payment_alarm: '逾期天数',
  prompt_print_limit: '打印次数',
}

const entries = field.list(
  '系统参数',
  field.record('系统参数', {
    code: field.text('系统参数'),
    value: field.text('参数值'),
    options: field.text('参数值'),
    shown: field.optional(field.text('参数值')),
  }),
)

/**
 * What a parameter is set to, as one text. The page sends all parameters back, each with this text of when it was read,
 * and those that the user has not changed may have been changed by somebody else since.
 */
const settingOf = ({ value, options }: { value?: unknown; options?: unknown }) => `${text(value)}/${text(options)}`

function save({ data }: Call) {
  for (const { code: sent, value, options, shown } of entries(data.sysConfigList)) {
    const code = codes.find((existingCode) => existingCode === sent)
    const typed = settingOf({ value, options })
    if (!code || shown === typed) continue
    const stored = settingOf(parameterEntry(code))
    if (shown !== undefined && ![shown, typed].includes(stored))
      throw new Refusal('您修改的系统参数已被他人修改，请重新打开后再修改')
    const count = counts[code] && options && String(field.figure(counts[code], { places: 0, most: 9999 })(options))
    setParameter(code, (values[code] ?? switchValue)(value), count)
  }
  return new Success('保存成功')
}

export default {
  [`GET ${path}/queryByHmxAccountBookId`]: anyMember(() => ({
    sysConfigList: codes.map(parameterEntry).map((entry) => ({ ...entry, shown: settingOf(entry) })),
  })),
  [`POST ${path}/edit`]: needs('系统配置', 'edit', save),
} satisfies Routes
