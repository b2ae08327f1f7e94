import { billKinds } from '@rules/bill/kinds'
import { tradeWires } from '@rules/bill/trade'
import { fromWire, toWire } from '@rules/bill/wire'
import { paging, Refusal, Said, text, type Call, type Route, type Routes } from '../core/api'
import { members } from '../access/books'
import { billOf, changeStatus, need, refuseOutdated, saveBill } from './commands'
import { steps } from './log'
import { hidesPrices, withoutPrices } from './prices'
import { bills, type KeptBill } from './store'
import { goods, units } from '../records/goods'
import { fromUnits } from '../ledger/figures'
import { usableStock } from '../ledger/stock'
import { formulas } from '../records/formulas'
import { partners } from '../records/partners'

/** Bills that buy and sell, under the paths of their entities. */

const yes = (value: unknown) => text(value) === '1'

/** A bill on its way to a page, with the names and stocks of today. What it holds itself it can use. */
function shown(call: Call, bill: KeptBill) {
  need(call, bill.kind, 'view')
  const usable = usableStock(bill.id)
  const lines = bill.lines.map((line) => {
    const { goodsId, hmxStorehouseId, goodsManyNorms } = line
    const record = goods.get(goodsId)
    return {
      ...line,
      goodsManyNorms: (record?.goodsManyNorms ?? goodsManyNorms) as typeof goodsManyNorms,
      baseUnit_dictText: text(units.get(record?.baseUnit)?.unitName),
      formulaList: line.formulaId ? (formulas.find({ goodsId }) as []) : [],
      useNumber: fromUnits(usable(goodsId, hmxStorehouseId)),
    }
  })
  const hmxCompanyName = text(partners.get(bill.hmxCompanyId)?.companyName) || bill.hmxCompanyName
  const sysUserName = members.first({ hmxAccountBookId: call.book.id, userId: bill.sysUserId })?.realname ?? ''
  const wire = toWire(
    bill.kind,
    { ...bill, lines, hmxCompanyName, sysUserName, draft: '' },
    { accountBookId: bill.hmxAccountBookId },
  )
  return hidesPrices(call, bill.kind) ? withoutPrices(bill.kind, wire) : wire
}

/** Which of the kinds that share a path the sent bill is. */
function kindOf(data: Call['data'], kinds: number[]): number {
  const kind = kinds.find((type) => {
    const { head, fields } = tradeWires[type]
    return text((data[head] as Record<string, unknown> | undefined)?.[fields.type]) === String(type)
  })
  if (!kind) throw new Refusal('单据类型不正确')
  return kind
}

const save =
  (kinds: number[]) =>
  (call: Call): unknown => {
    const kind = kindOf(call.data, kinds)
    const sent = fromWire(kind, call.data)
    const head = call.data[tradeWires[kind].head] as Record<string, unknown>
    const consent = {
      compulsory: sent.lines.some((line) => line.compulsory),
      compulsoryCredit: yes(head.compulsoryCredit),
      negativeInventory: yes(head.negativeInventory),
    }
    return shown(call, saveBill(call, kind, sent, consent))
  }

function step(call: Call, kinds: number[]) {
  const { data, book } = call
  const kind = kinds.includes(Number(data.type)) ? Number(data.type) : kinds[0]
  const filter = { hmxAccountBookId: book.id, kinds: [kind] }
  const { total } = bills.sums(filter)
  const { pageNo } = paging(data)
  const place = text(data.orderFlag) === '2' ? total - pageNo + 1 : pageNo
  const { records } = place > 0 ? bills.page(filter, { pageNo: place, pageSize: 1 }) : { records: [] }
  return { records: records.map(({ id }) => shown(call, bills.get(id)!)), total, pages: total, size: 1 }
}

function routesOf(path: string, kinds: number[]): Record<string, Route['answer']> {
  const { read } = tradeWires[kinds[0]]
  return {
    [`POST ${path}/add`]: save(kinds),
    [`ANY ${path}/edit`]: save(kinds),
    [`GET ${path}/${read}`]: (call) => shown(call, billOf(call, call.data.id)),
    [`GET ${path}/changeStatus`]: (call) => {
      const { id, code, revision, negativeInventory, allowZeroCost, compulsoryCredit } = call.data
      refuseOutdated(billOf(call, id), Number(revision))
      const consent = {
        negativeInventory: yes(negativeInventory),
        allowZeroCost: yes(allowZeroCost),
        compulsoryCredit: yes(compulsoryCredit),
      }
      changeStatus(call, id, Number(code), consent)
    },
    [`GET ${path}/preOrNextOrder`]: (call) => step(call, kinds),
    [`GET ${path}/addPostScript`]: (call) => {
      const { id, kind, revision } = billOf(call, call.data.orderId)
      need(call, kind, 'edit')
      const changed = bills.change(id, { postscript: text(call.data.postscript), revision: revision + 1 })
      return new Said('附记修改成功！', changed.revision)
    },
  }
}

const paths = new Map<string, number[]>()
for (const type of Object.keys(tradeWires).map(Number)) {
  const { path } = billKinds[type]
  paths.set(path, [...(paths.get(path) ?? []), type])
}

export default {
  ...Object.assign({}, ...[...paths].map(([path, kinds]) => routesOf(path, kinds))),

  'GET /hmxProcessingProcessLog/hmxProcessingProcessLog/queryList': (call) => {
    const { id, kind } = billOf(call, call.data.orderId)
    need(call, kind, 'view')
    return steps.find({ orderId: id })
  },
} satisfies Routes as Routes
