import { sysConfig } from '@/common/utils/session'
import { chosen, firstChecks, inPeriod, mayEdit, mayEnter } from '@/features/bill/checks'
import { declined, type Check } from '@/features/bill/definition'
import { confirmation } from '@/features/bill/statusCommands'
import { linesHaveQuantity, hasGoods } from '@/features/lines/checks'
import { atPrice } from '@/features/lines/linesAtCost'
import type { LineList } from '@/features/lines/definition'
import { confirms, showDialog } from '@/platform/dialogs'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine, Side } from '@rules/bill/types'
import { pickingWire, receiptWire, returnWire, type ProductionBill } from './wire'
import type { ProductionDefinition } from './editor'

/** The definitions of pickings, material returns and receipts of finished goods. */

type List = LineList<ProductionBill>

const storehouseFirst: List['preventsAdding'] = ({ hmxStorehouseId }, method) =>
  !hmxStorehouseId && (method === 'handset' ? '请先选择出库仓库' : '请先选择出库仓库！')

/** Removes discount and tax from the lines, because materials are valued without them. */
export const withoutDiscountAndTax = (lines: BillLine[]) =>
  lines.map((line) => ({ ...line, ...atPrice(line.salePrice, line) }))

/** The list of products of a picking. They move no stock, and only record what the materials are for. */
const products: List = {
  side: 'none',
  title: '生产成品明细',
  layout: '生产成品明细',
  storehouse: 'hmxStorehouseId',
  inOneStorehouse: true,
  longRemarks: true,
  tracked: 'sales',
  preventsAdding: storehouseFirst,
  complete: withoutDiscountAndTax,
  picker: ({ hmxStorehouseId: sid }) => ({ from: 'in', bid: 'production', sid, sertialType: 'noserial' }),
}

/** The list of materials that a picking takes out of stock. */
const materials: List = {
  ...products,
  side: 'out',
  title: '领料明细',
  layout: '领料明细',
  longRemarks: false,
  serials: 'choose',
  limitedToStock: '数量已超出可用库存数量，已重置为最大可用库存数量',
  picker: ({ hmxStorehouseId: sid, passthrough }) => ({
    dr: passthrough?.orderRebate,
    from: 'out',
    hmxOutStorehouseId: sid,
    bid: 'production',
    sid,
    accessType: 'out',
  }),
}

const hasLines = ({ lines }: ProductionBill, side: Side) => lines.some((line) => line.side === side)

/** A part that is fetched for another one that broke is easily picked by itself, and then missing in the cost of the product. */
const confirmsMissingProducts: Check<ProductionBill> = async (bill) => {
  const content = '领用的材料不会计入任何成品的成本。如果用于生产计划，请先用“调单”调用该计划。'
  return (
    !hasLines(bill, 'none') && !(await showDialog(confirmation(content, '成品明细为空，是否继续保存？'))) && declined
  )
}

/**
 * All products of a picking share its materials. So one without a plan takes costs that the products of the plan then
 * lack. A template adds such a line: for the product of the plan a second time, or for a semi-finished product of it.
 */
const asksAboutUnplannedProducts: Check<ProductionBill> = async (bill) => {
  const products = bill.lines.filter(({ side }) => side === 'none')
  const planned = products.filter(({ callDocumentId }) => callDocumentId)
  const unplanned = products.filter(({ callDocumentId }) => !callDocumentId)
  if (!planned.length || !unplanned.length) return undefined
  const names = [...new Set(unplanned.map(({ goodsName }) => goodsName))].join('、')
  const content = `成品明细中的${names}没有调用生产计划，会分摊领料成本。领料是否全部用于生产计划？选择“是”会删除${names}；如果是材料，请选择“否”，再改到领料明细中。`
  if (!(await confirms({ content, cancelText: '否', confirmText: '是' }))) return undefined
  for (const line of planned)
    line.templateId = unplanned.find(({ goodsId }) => goodsId === line.goodsId)?.templateId ?? line.templateId
  bill.lines = bill.lines.filter((line) => !unplanned.includes(line))
  return undefined
}

export const picking: ProductionDefinition = {
  kind: billKinds[billTypes.picking],
  wire: pickingWire,
  titles: { storehouse: '出库仓库', department: '领料部门', amount: '领料金额' },
  lists: [products, materials],
  checks: [
    mayEdit,
    (bill, may) => !bill.id && mayEnter(bill, may),
    inPeriod,
    chosen('hmxStorehouseId', '出库仓库'),
    (bill) => !hasLines(bill, 'out') && '请选择领料商品',
    confirmsMissingProducts,
    asksAboutUnplannedProducts,
    linesHaveQuantity(() => '商品数量不能为0'),
  ],
  costChecked: { [commandCodes.audit]: 'out' },
  flags: ['negativeInventory', 'allowZeroCost'],
}

/** The common part of the goods list of material returns and receipts of finished goods. */
const incomingList = (kind: BillKind) =>
  ({ side: 'in', title: '单据明细', layout: kind.layouts[0], storehouse: 'hmxStorehouseId', serials: 'enter' }) as const

/** The common part of both definitions. */
const incomingBill = {
  checks: [...firstChecks, chosen('hmxStorehouseId', '入库仓库'), hasGoods],
  costChecked: { [commandCodes.unaudit]: 'in', [commandCodes.reverse]: 'in' },
} satisfies Partial<ProductionDefinition>

const [returnKind, receiptKind] = [billKinds[billTypes.materialReturn], billKinds[billTypes.finishedGoods]]

export const materialReturn: ProductionDefinition = {
  ...incomingBill,
  kind: returnKind,
  wire: returnWire,
  titles: { storehouse: '入库仓库', department: '退料部门', amount: '退料金额' },
  lists: [
    {
      ...incomingList(returnKind),
      preventsAdding: ({ hmxStorehouseId }, method) => method !== 'handset' && !hmxStorehouseId && '请先选择入库仓库！',
      complete: withoutDiscountAndTax,
      picker: ({ hmxStorehouseId: sid }) => ({
        hmxStorehouseId: sid,
        bid: 'production',
        sid,
        accessType: 'in',
        sertialType: 'add',
      }),
    },
  ],
  flags: ['allowZeroCost'],
}

export const receipt: ProductionDefinition = {
  ...incomingBill,
  kind: receiptKind,
  wire: receiptWire,
  titles: { storehouse: '入库仓库', department: '入库部门', amount: '入库金额' },
  lists: [
    {
      ...incomingList(receiptKind),
      tracked: 'cprkd',
      onlyTracked: () => sysConfig().enable_price_tracking,
      picker: ({ hmxStorehouseId: sid }) => ({ bid: 'cprkd', btype: 'cprkd', sid, sertialType: 'add' }),
    },
  ],
  flags: ['negativeInventory', 'allowZeroCost'],
}
