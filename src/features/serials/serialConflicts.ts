import { refusalCodes } from '@rules/bill/numbers'

/**
 * Reads the serial numbers from the message of a refusal, one line for each. The message is JSON, but may have
 * full-width commas if another server wrote it.
 */

type Conflict = Partial<Record<'goodsName' | 'serialNumberName1' | 'serialNumberName2' | 'errorMessage', string | null>>

function parse(message: string): Conflict[] | undefined {
  try {
    const list = JSON.parse(message.replaceAll('，', ',').trim())
    return Array.isArray(list) ? list : undefined
  } catch {
    return undefined
  }
}

const unreadable = '数据异常'

export function serialConflicts(code: number, message: string): string[] {
  const conflicts = parse(message) ?? [{ goodsName: unreadable, errorMessage: unreadable }]
  return conflicts.map(({ goodsName, serialNumberName1, serialNumberName2, errorMessage }) =>
    code === refusalCodes.serialsTaken
      ? `商品[${goodsName ?? ''}]序列号1[${serialNumberName1 ?? ''}],序列号2[${serialNumberName2 ?? ''}]`
      : (errorMessage ?? ''),
  )
}
