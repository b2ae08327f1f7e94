/*
 * Registers a template for each set of goods and then, day by day, writes the bills that turn
 * materials into sets or sets back into materials. The day handler chooses a template and runs the
 * full production chain, a single assembly or disassembly, or the unaudited bills of the last day.
 * These share one workshop object with the warehouse, customer, department and random sequence. In
 * the full chain each bill is built from the lines of an earlier one: sales order, plan, picking,
 * then material return and finished goods.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine, Side } from '@rules/bill/types'
import { accAddMoreParam } from '@rules/exact'
import { templateState } from '@rules/states'
import { departments } from '../../access/departments'
import { changeStatus } from '../../bills/bill/commands'
import { saveBill } from '../../bills/bill/saving'
import type { ProductionBill } from '../../bills/production/productionLines'
import type { Call } from '../../core/api'
import { goods, type StoredGoods } from '../../records/goods'
import { partners } from '../../records/partners'
import { amountOf, templateCategories, templates } from '../../records/productionTemplates'
import type { Template } from '../../records/productionTemplates'
import { warehouses } from '../../records/warehouses'
import { calledInLine, isInStock, lineOf, partOf, type Terms } from '../billLines'
import type { Day, SampleBills } from '../days'
import { seededRandom } from '../seededRandom'
import { writeTrade } from '../trading'

/** The business assembles sets from its goods: for a sales order with a production plan, or directly. */

const { salesOrder, disassembly, plan, picking, materialReturn, finishedGoods } = billTypes

/**
 * The keys and the material names must match goods names exactly, since templates find their goods
 * by name. The numbers are pieces for one set.
 */
const materialsOfSets: Record<string, [category: string, materials: Record<string, number>]> = {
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

/**
 * Uses the unit and purchase price of the first norm, so the goods must exist and have at least
 * one. The price is converted to a number for the template.
 */
function templateLine(goodsName: string) {
  const { id: goodsId, goodsManyNorms } = goods.first({ goodsName }) as StoredGoods
  const [{ unit: goodsUnit, presetBidPrice }] = goodsManyNorms
  return { goodsId, goodsUnit, price: Number(presetBidPrice), attributeOrderInfoRequest: [] }
}

/**
 * The template price is the sum of its materials' amounts and replaces the price that templateLine
 * gave for the set, so it must stay after the spread. The template name keeps the part before the
 * first space: '成套配电箱 8回路' becomes '成套配电箱模板'.
 */
function addTemplate([name, [categoryName, counts]]: [string, (typeof materialsOfSets)[string]]): Template {
  const materials = Object.entries(counts).map(([part, count]) => ({
    ...templateLine(part),
    count,
    materialRemark: '',
  }))
  return templates.add({
    ...templateLine(name),
    templateName: `${name.split(' ')[0]}模板`,
    templateRemark: '',
    status: templateState.on,
    materials,
    templateCategoryId: templateCategories.add({ pid: '0', categoryName }).id,
    price: accAddMoreParam(materials.map(amountOf)),
  })
}

/** What all production bills share: the warehouse, the department, and the customer who orders the sets. */
const workshopOf = (call: Call) => ({
  call,
  random: seededRandom(37),
  warehouse: warehouses.find({})[0].id,
  customer: partners.first({ companyName: '宏图装饰工程公司' })!.id,
  department: departments.find().find(({ deptName }) => deptName === '仓储部')!.id,
})
type Workshop = ReturnType<typeof workshopOf>

/**
 * Builds a line for one piece and lets partOf give it the real side and number. Prices default to
 * the purchase price; only the sales order asks for another.
 */
function line(
  { warehouse }: Workshop,
  goodsId: string,
  side: Side,
  number: number,
  price: Terms['price'] = 'presetBidPrice',
) {
  const onePiece = { number: 1, attributeOrderInfoRequest: [], serialNumberList: [] }
  const terms = { price, discountRate: 100, taxRate: 0 }
  return partOf(lineOf(goods.get(goodsId) as StoredGoods, side, warehouse, onePiece, terms), side, number)
}

const materialsFor = (workshop: Workshop, { materials }: Template, side: Side, runs: number) =>
  materials.map(({ goodsId, count }) => line(workshop, goodsId, side, count * runs))

/**
 * Returns the bill it was given, not a fresh copy from the store, so that calls can be chained.
 */
function audit<B extends { id: string }>({ call }: Workshop, bill: B, time: string): B {
  changeStatus(call, bill.id, commandCodes.audit, {}, time)
  return bill
}

function write({ call, warehouse, department }: Workshop, kind: number, lines: BillLine[], time: string) {
  const places = { hmxStorehouseId: warehouse, hmxOutStorehouseId: kind === disassembly ? warehouse : '' }
  return saveBill<ProductionBill>(call, kind, { ...places, department, sysUserId: call.member.userId, lines }, {}, time)
}

/**
 * The sales order is audited before the plan calls in its lines. The plan itself is returned
 * unaudited, which lets produce audit it and writeUnaudited leave it open.
 */
function writePlan(workshop: Workshop, { goodsId }: Template, runs: number, time: string) {
  const { call, random, customer: partner } = workshop
  const ordered = { partner, lines: [line(workshop, goodsId, 'none', runs, 'presetPriceOne')] }
  const order = audit(workshop, writeTrade(call, random, salesOrder, ordered, time), time)
  const lines = order.lines.map((one) => calledInLine(salesOrder, one, 'none', runs))
  return writeTrade(call, random, plan, { partner, lines }, time)
}

/**
 * Writes a plan with its pickings and finished goods. Materials for one run too many are picked, and then returned.
 * `finishedShare` is the part of the plan that is finished.
 */
function produce(workshop: Workshop, template: Template, { timeAt }: Day, finishedShare: number) {
  const runs = 4
  const needed = materialsFor(workshop, template, 'out', runs + 1)
  // Checked before anything is written, so a shortage leaves no order or plan without its picking.
  if (!needed.every(isInStock)) return
  const writeAudited = (kind: number, lines: BillLine[], time: string) =>
    audit(workshop, write(workshop, kind, lines, time), time)
  const [product] = audit(workshop, writePlan(workshop, template, runs, timeAt(8)), timeAt(8)).lines
  const picked = writeAudited(picking, [calledInLine(plan, product, 'none', runs), ...needed], timeAt(9))
  // The first picked line is the product called in from the plan, so it is skipped. Dividing by
  // runs + 1 gives one run's worth: of a material needed 4 times per set, 20 are picked and 4
  // returned, which leaves 16 for the 4 runs.
  const surplus = picked.lines.slice(1).map((one) => calledInLine(picking, one, 'in', one.number / (runs + 1)))
  const atCost = line(workshop, template.goodsId, 'in', runs * finishedShare)
  writeAudited(materialReturn, surplus, timeAt(15))
  // The finished line is linked by hand to the plan's product line. With a share of 0.5 it books 2
  // of the 4 planned sets.
  writeAudited(finishedGoods, [{ ...atCost, callDocumentId: product.id, callDocumentType: String(plan) }], timeAt(16))
}

/** Assembles or disassembles one set, depending on which side its product and materials are. */
function writeAssembly(workshop: Workshop, template: Template, [productSide, materialSide]: Side[], time: string) {
  const lines = [line(workshop, template.goodsId, productSide, 1), ...materialsFor(workshop, template, materialSide, 1)]
  // Only what leaves the warehouse must be in stock: the materials when assembling, the set when
  // disassembling. Otherwise nothing is written and the caller gets undefined.
  return lines.filter(({ side }) => side === 'out').every(isInStock)
    ? write(workshop, disassembly, lines, time)
    : undefined
}

/** Writes one bill of each kind that is still to be audited. */
function writeUnaudited(workshop: Workshop, template: Template, time: string) {
  const [surplus] = materialsFor(workshop, template, 'out', 1).filter(isInStock)
  writePlan(workshop, template, 6, time)
  if (surplus) write(workshop, picking, [surplus], time)
  write(workshop, materialReturn, materialsFor(workshop, template, 'in', 1).slice(0, 1), time)
  write(workshop, finishedGoods, [line(workshop, template.goodsId, 'in', 1)], time)
  writeAssembly(workshop, template, ['out', 'in'], time)
}

export default ((call) => {
  const allTemplates = Object.entries(materialsOfSets).map(addTemplate)
  const workshop = workshopOf(call)
  return (day) => {
    const { daysLeft, timeAt } = day
    // The template changes every 15 days: with 2 days left it is the first, with 17 the second,
    // with 32 the first again.
    const template = allTemplates[Math.floor(daysLeft / 15) % allTemplates.length]
    if (daysLeft % 15 === 2) produce(workshop, template, day, daysLeft < 15 ? 0.5 : 1)
    // An odd number of days left assembles and an even one disassembles. Together with the 25-day
    // interval, 1 day left assembles a set and 26 days left takes one apart.
    const sides: Side[] = daysLeft % 2 ? ['in', 'out'] : ['out', 'in']
    const assembled = daysLeft % 25 === 1 && writeAssembly(workshop, template, sides, timeAt(11))
    if (assembled) audit(workshop, assembled, timeAt(11))
    if (!daysLeft) writeUnaudited(workshop, allTemplates[0], timeAt(10))
  }
}) satisfies SampleBills
