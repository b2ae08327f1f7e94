import { templateState } from '@rules/states'
import { billTypes } from '@rules/bill/numbers'
import { billStatus, type BillLine, type Side } from '@rules/bill/types'
import { accAddMoreParam } from '@rules/exact'
import { departments } from '../../access/staff'
import { changeStatus } from '../../bills/commands'
import { saveBill } from '../../bills/saving'
import type { Work } from '../../bills/works'
import { goods, type KeptGoods } from '../../records/goods'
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
  const { id: goodsId, goodsManyNorms } = goods.first({ goodsName }) as KeptGoods
  const [{ unit: goodsUnit, presetBidPrice }] = goodsManyNorms
  return { goodsId, goodsUnit, price: Number(presetBidPrice), attributeOrderInfoRequest: [] }
}

function addTemplate([name, [categoryName, counts]]: [string, (typeof recipes)[string]]): Template {
  const materials = Object.entries(counts).map(([part, count]) => ({ ...ingredient(part), count, materialRemark: '' }))
  return templates.add({
    ...ingredient(name),
    ...{ templateName: `${name.split(' ')[0]}模板`, templateRemark: '', status: templateState.on, materials },
    templateCategoryId: templateCategories.add({ pid: '0', categoryName }).id,
    price: accAddMoreParam(materials.map(amountOf)),
  })
}

export default ((call) => {
  const chance = dice(37)
  const made = Object.entries(recipes).map(addTemplate)
  const [{ id: place }] = warehouses.find({})
  const customer = partners.first({ companyName: '宏图装饰工程公司' })!.id
  const department = departments.find().find(({ deptName }) => deptName === '仓储部')!.id

  function line(goodsId: string, side: Side, number: number, price: Terms['price'] = 'presetBidPrice') {
    const one = { number: 1, attributeOrderInfoRequest: [], serialNumberList: [] }
    const terms = { price, discountRate: 100, taxRate: 0 }
    return partOf(lineOf(goods.get(goodsId) as KeptGoods, side, place, one, terms), side, number)
  }
  const materialsFor = ({ materials }: Template, side: Side, runs: number) =>
    materials.map(({ goodsId, count }) => line(goodsId, side, count * runs))

  function audited<B extends { id: string }>(bill: B, time: string): B {
    changeStatus(call, bill.id, billStatus.audited, {}, time)
    return bill
  }

  function write(kind: number, lines: BillLine[], time: string) {
    const places = { hmxStorehouseId: place, hmxOutStorehouseId: kind === disassembly ? place : '' }
    return saveBill<Work>(call, kind, { ...places, department, sysUserId: call.member.userId, lines }, {}, time)
  }

  function planned({ goodsId }: Template, runs: number, time: string) {
    const ordered = { partner: customer, lines: [line(goodsId, 'none', runs, 'presetPriceOne')] }
    const { lines } = audited(writeTrade(call, chance, salesOrder, ordered, time), time)
    const deal = { partner: customer, lines: lines.map((one) => calling(salesOrder, one, 'none', runs)) }
    return writeTrade(call, chance, plan, deal, time)
  }

  /** The materials of one run too many are picked, and come back. */
  function produce(template: Template, day: Day, finished: number) {
    const runs = 4
    const needed = materialsFor(template, 'out', runs + 1)
    if (!needed.every(canLeave)) return
    const [product] = audited(planned(template, runs, day.at(8)), day.at(8)).lines
    const picked = audited(write(picking, [calling(plan, product, 'none', runs), ...needed], day.at(9)), day.at(9))
    const spare = picked.lines.slice(1).map((one) => calling(picking, one, 'in', one.number / (runs + 1)))
    const atCost = { ...line(template.goodsId, 'in', runs * finished), callDocumentId: product.id }
    audited(write(materialReturn, spare, day.at(15)), day.at(15))
    audited(write(receipt, [{ ...atCost, callDocumentType: String(plan) }], day.at(16)), day.at(16))
  }

  function onTheSpot(template: Template, [whole, parts]: Side[], time: string) {
    const lines = [line(template.goodsId, whole, 1), ...materialsFor(template, parts, 1)]
    return lines.filter(({ side }) => side === 'out').every(canLeave) ? write(disassembly, lines, time) : undefined
  }

  function leaveWaiting([template]: Template[], time: string) {
    const [spare] = materialsFor(template, 'out', 1).filter(canLeave)
    planned(template, 6, time)
    if (spare) write(picking, [spare], time)
    write(materialReturn, materialsFor(template, 'in', 1).slice(0, 1), time)
    write(receipt, [line(template.goodsId, 'in', 1)], time)
    onTheSpot(template, ['out', 'in'], time)
  }

  return (day) => {
    const { left, at } = day
    const template = made[Math.floor(left / 15) % made.length]
    if (left % 15 === 2) produce(template, day, left < 15 ? 0.5 : 1)
    const sides: Side[] = left % 2 ? ['in', 'out'] : ['out', 'in']
    const assembled = left % 25 === 1 && onTheSpot(template, sides, at(11))
    if (assembled) audited(assembled, at(11))
    if (!left) leaveWaiting(made, at(10))
  }
}) satisfies SampleBills
