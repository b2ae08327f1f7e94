/*
 * Defines how pickings, material returns and receipts of finished goods differ, as data that the
 * production editor turns into a working bill. A definition joins a wire format, titles, goods
 * lists, checks and the commands that need a cost check. The picking has two lists over the same
 * `lines`, told apart by side: `none` for products and `out` for materials. The two incoming bills
 * have one list on side `in`, and spread their common parts first so that they can add or replace
 * fields.
 */
import { sysConfig } from '@/common/utils/session'
import { chosen, firstChecks, inPeriod, mayEdit, mayEnter } from '@/features/bill/checks'
import { declined, type Check } from '@/features/bill/definition'
import { confirmation } from '@/features/bill/statusCommands'
import { hasGoods, hasSerials, linesHaveQuantity } from '@/features/lines/checks'
import { atPrice } from '@/features/lines/linesAtCost'
import type { LineList } from '@/features/lines/definition'
import { showDialog } from '@/platform/dialogs'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine, Side } from '@rules/bill/types'
import { pickingWire, receiptWire, returnWire, type ProductionBill } from './wire'
import type { ProductionDefinition } from './editor'

/** The definitions of pickings, material returns and receipts of finished goods. */

type List = LineList<ProductionBill>

/**
 * Gives `false` once a warehouse is set, and otherwise the message to show. An empty id counts as
 * not set.
 */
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

/**
 * Asks only if the picking has no product lines, and returns `declined` when the user does not
 * confirm. With products, `&&` stops before the dialog opens.
 */
const confirmsMissingProducts: Check<ProductionBill> = async (bill) =>
  !hasLines(bill, 'none') && !(await showDialog(confirmation('成品明细为空，是否继续保存？', ''))) && declined

/**
 * `products` stands before `materials` because the last list supplies the amount of the bill.
 * Materials are mandatory, while missing products need just a confirmation. `mayEnter` is asked
 * only for bills without an id, so it does not hold up a bill that is already stored.
 */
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
  checks: [...firstChecks, chosen('hmxStorehouseId', '入库仓库'), hasGoods, hasSerials],
  costChecked: { [commandCodes.unaudit]: 'in', [commandCodes.reverse]: 'in' },
} satisfies Partial<ProductionDefinition>

const [returnKind, receiptKind] = [billKinds[billTypes.materialReturn], billKinds[billTypes.finishedGoods]]

/**
 * Unlike a receipt, a return strips discount and tax from its lines in `complete`.
 */
export const materialReturn: ProductionDefinition = {
  ...incomingBill,
  kind: returnKind,
  wire: returnWire,
  titles: { storehouse: '入库仓库', department: '退料部门', amount: '退料金额' },
  lists: [
    {
      ...incomingList(returnKind),
      // The handset gets no refusal here when the warehouse is missing, but `chosen` in
      // `incomingBill` still asks for one among the checks.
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
      // A function, so that the setting is read when the list asks for it and not when this module
      // loads.
      onlyTracked: () => sysConfig().enable_price_tracking,
      picker: ({ hmxStorehouseId: sid }) => ({ bid: 'cprkd', btype: 'cprkd', sid, sertialType: 'add' }),
    },
  ],
  flags: ['negativeInventory', 'allowZeroCost'],
}
