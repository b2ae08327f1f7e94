import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { seesCosts } from '@/common/utils/util'
import { usePage } from '@/platform/page'
import type { CallIn } from './definition'
import type { BillEditor } from './editor'
import { billKinds } from '@rules/bill/kinds'
import { changeLine } from './lines'
import { freshLine } from './newBill'
import { tradeWires } from '@rules/bill/trade'
import type { BillLine } from '@rules/bill/types'
import { fromWire } from '@rules/bill/wire'

/** What the goods were bought for is no price for who may not see it. */
function takeRetailPrice(line: BillLine) {
  const unit = line.goodsManyNorms.find(({ id }) => id === line.unit_id)
  changeLine(line, { salePrice: Number(unit?.retailPrice) || 0, discountRate: 100 })
}

/** Takes the goods of another bill over into the one on the page. */
export function useCallIn({ definition, bill, locked }: BillEditor) {
  const page = usePage()
  const { callIn, lists } = definition

  page.on('transferBill', async ({ billId, billName }: { billId: string; billName: string }) => {
    const source = callIn.map(({ type }) => billKinds[type]).find(({ name }) => name === billName)
    const wire = source && tradeWires[source.type]
    if (!wire || locked.value) return
    const { code, message, result } = await getAction<Record<string, unknown>>(
      `${source.path}/${wire.read}`,
      { id: billId },
      true,
    )
    if (code !== 200) return showText(message)
    const called = fromWire(source.type, result)
    if (source.trade === 'buys' && !seesCosts()) called.lines.forEach(takeRetailPrice)
    const { hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId, orderNumber } = called
    Object.assign(bill.value, { hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId })
    bill.value.remark = `调${billName}${orderNumber};${bill.value.remark}`
    const [{ side }] = lists
    const link = (id: string) => ({ side, callDocumentId: id, callDocumentType: String(source.type) })
    bill.value.lines.push(...called.lines.map((line) => freshLine(line, link(line.id))))
  })

  return ({ query }: CallIn) => {
    if (locked.value) return showText('当前状态不支持调单操作！')
    page.open('/pages/baobiao/AgencyDateils', { from: 'transfer', ...query })
  }
}
