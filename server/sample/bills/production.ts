import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine, Side } from '@rules/bill/types'
import { accAddMoreParam } from '@rules/exact'
import { templateState } from '@rules/states'
import { departments } from '../../access/staff'
import { changeStatus } from '../../bills/commands'
import { saveBill } from '../../bills/saving'
import type { ProductionBill } from '../../bills/manufacturing'
import type { Call } from '../../core/api'
import { goods, type StoredGoods } from '../../records/goods'
import { partners } from '../../records/partners'
import { amountOf, templateCategories, templates } from '../../records/productionTemplates'
import type { Template } from '../../records/productionTemplates'
import { warehouses } from '../../records/warehouses'
import { calling, canLeave, lineOf, partOf, type Terms } from '../billLines'
import type { Day, SampleBills } from '../days'
import { dice } from '../dice'
import { writeTrade } from '../trading'

/** The business puts sets together from what it sells: to order by a plan, or on the spot. */

const { salesOrder, disassembly, plan, picking, materialReturn, finishedGoods: receipt } = billTypes

const recipes: Record<string, [category: string, materials: Record<string, number>]> = {
  '家用工具套装 6件': [
    '工具套装',
    {
      '塑料工具箱 14寸': 1,
      '十字螺丝刀 PH2×100': 1,
      '一字螺丝刀 6×100': 1,
      '羊角锤 0.5kg': 1,
      '钢丝钳 175mm': 1,
      '钢卷尺 5m': 1,
    },
  ],
  '成套配电箱 8回路': [
    '电气成套',
    { '配电箱 8回路': 1, '漏电保护器 2P 32A': 1, '空气开关 1P 16A': 4, '单芯铜线 2.5mm²': 3 },
  ],
}

function ingredient(goodsName: string) {
  const { id: goodsId, goodsManyNorms } = goods.first({ goodsName }) as StoredGoods
  const [{ unit: goodsUnit, presetBidPrice }] = goodsManyNorms
  return { goodsId, goodsUnit, price: Number(presetBidPrice), attributeOrderInfoRequest: [] }
}

function addTemplate([name, [categoryName, counts]]: [string, (typeof recipes)[string]]): Template {
  const materials = Object.entries(counts).map(([part, count]) => ({ ...ingredient(part), count, materialRemark: '' }))
  return templates.add({
    ...ingredient(name),
    templateName: `${name.split(' ')[0]}模板`,
    templateRemark: '',
    status: templateState.on,
    materials,
    templateCategoryId: templateCategories.add({ pid: '0', categoryName }).id,
    price: accAddMoreParam(materials.map(amountOf)),
  })
}

/** Who makes the sets, where, and for whom. */
const workshopOf = (call: Call) => ({
  call,
  chance: dice(37),
  place: warehouses.find({})[0].id,
  customer: partners.first({ companyName: '宏图装饰工程公司' })!.id,
  department: departments.find().find(({ deptName }) => deptName === '仓储部')!.id,
})
type Workshop = ReturnType<typeof workshopOf>

function line(
  { place }: Workshop,
  goodsId: string,
  side: Side,
  number: number,
  price: Terms['price'] = 'presetBidPrice',
) {
  const one = { number: 1, attributeOrderInfoRequest: [], serialNumberList: [] }
  const terms = { price, discountRate: 100, taxRate: 0 }
  return partOf(lineOf(goods.get(goodsId) as StoredGoods, side, place, one, terms), side, number)
}

const materialsFor = (shop: Workshop, { materials }: Template, side: Side, runs: number) =>
  materials.map(({ goodsId, count }) => line(shop, goodsId, side, count * runs))

function audited<B extends { id: string }>({ call }: Workshop, bill: B, time: string): B {
  changeStatus(call, bill.id, commandCodes.audit, {}, time)
  return bill
}

function write({ call, place, department }: Workshop, kind: number, lines: BillLine[], time: string) {
  const places = { hmxStorehouseId: place, hmxOutStorehouseId: kind === disassembly ? place : '' }
  return saveBill<ProductionBill>(call, kind, { ...places, department, sysUserId: call.member.userId, lines }, {}, time)
}

function planned(shop: Workshop, { goodsId }: Template, runs: number, time: string) {
  const { call, chance, customer: partner } = shop
  const ordered = { partner, lines: [line(shop, goodsId, 'none', runs, 'presetPriceOne')] }
  const order = audited(shop, writeTrade(call, chance, salesOrder, ordered, time), time)
  const lines = order.lines.map((one) => calling(salesOrder, one, 'none', runs))
  return writeTrade(call, chance, plan, { partner, lines }, time)
}

/** The materials of one run too many are picked, and come back. */
function produce(shop: Workshop, template: Template, { at }: Day, finished: number) {
  const runs = 4
  const needed = materialsFor(shop, template, 'out', runs + 1)
  if (!needed.every(canLeave)) return
  const book = (kind: number, lines: BillLine[], time: string) => audited(shop, write(shop, kind, lines, time), time)
  const [product] = audited(shop, planned(shop, template, runs, at(8)), at(8)).lines
  const picked = book(picking, [calling(plan, product, 'none', runs), ...needed], at(9))
  const spare = picked.lines.slice(1).map((one) => calling(picking, one, 'in', one.number / (runs + 1)))
  const atCost = line(shop, template.goodsId, 'in', runs * finished)
  book(materialReturn, spare, at(15))
  book(receipt, [{ ...atCost, callDocumentId: product.id, callDocumentType: String(plan) }], at(16))
}

function onTheSpot(shop: Workshop, template: Template, [whole, parts]: Side[], time: string) {
  const lines = [line(shop, template.goodsId, whole, 1), ...materialsFor(shop, template, parts, 1)]
  return lines.filter(({ side }) => side === 'out').every(canLeave) ? write(shop, disassembly, lines, time) : undefined
}

function leaveWaiting(shop: Workshop, template: Template, time: string) {
  const [spare] = materialsFor(shop, template, 'out', 1).filter(canLeave)
  planned(shop, template, 6, time)
  if (spare) write(shop, picking, [spare], time)
  write(shop, materialReturn, materialsFor(shop, template, 'in', 1).slice(0, 1), time)
  write(shop, receipt, [line(shop, template.goodsId, 'in', 1)], time)
  onTheSpot(shop, template, ['out', 'in'], time)
}

export default ((call) => {
  const made = Object.entries(recipes).map(addTemplate)
  const shop = workshopOf(call)
  return (day) => {
    const { left, at } = day
    const template = made[Math.floor(left / 15) % made.length]
    if (left % 15 === 2) produce(shop, template, day, left < 15 ? 0.5 : 1)
    const sides: Side[] = left % 2 ? ['in', 'out'] : ['out', 'in']
    const assembled = left % 25 === 1 && onTheSpot(shop, template, sides, at(11))
    if (assembled) audited(shop, assembled, at(11))
    if (!left) leaveWaiting(shop, made[0], at(10))
  }
}) satisfies SampleBills
