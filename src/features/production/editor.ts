/*
 * Turns a `ProductionDefinition` into a working editor: one function adapts it to the general bill
 * editor, and the other adds departments, goods lists, printing and the page for editing a whole
 * list. The reactive `bill` is the shared state, and its `lines` hold the goods of the lists
 * together, separated by `side`. The goods part is built on the editor, and printing reads
 * warehouse names from the goods part, so the order of the calls matters.
 */
import { showText } from '@/common/utils/toast'
import { seesCosts } from '@/common/utils/permissions'
import type { BillDefinition, Check } from '@/features/bill/definition'
import { useBillEditor } from '@/features/bill/editor'
import { nameById, useDepartments } from '@/features/bill/options'
import { printedHead, type BillPrintData } from '@/features/bill/printData'
import { commandsByCode } from '@/features/bill/statusCommands'
import type { LineList } from '@/features/lines/definition'
import { useGoods } from '@/features/lines/billGoods'
import { copyLine } from '@/features/lines/billLine'
import { printedLine } from '@/features/lines/printData'
import type { CostChecked } from '@/features/lines/refusals'
import type { PrintedProductionBill } from '@/features/print/printedBill'
import { withLoading } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import type { BillKind } from '@rules/bill/kinds'
import { execution, type Consent, type Side } from '@rules/bill/types'
import {
  readProductionBill,
  writeProductionBill,
  type ProductionBill,
  type ProductionLine,
  type ProductionFormat,
} from './wire'

/** The editor of pickings, material returns and receipts of finished goods. The prices on these bills are costs. */

export interface ProductionDefinition {
  kind: BillKind
  wire: ProductionFormat
  titles: { storehouse: string; department: string; amount: string }
  /** The goods lists. The last one holds the goods that move, so its total is the amount of the bill. */
  lists: LineList<ProductionBill>[]
  checks: Check<ProductionBill>[]
  costChecked: CostChecked
  /** The consent flags that are always sent with audit and red-reverse. */
  flags: (keyof Consent)[]
}

export const billDefinitionOf = ({
  kind,
  wire,
  checks,
  flags,
}: ProductionDefinition): BillDefinition<ProductionBill> => ({
  kind,
  // A function, so that no two new bills share one `lines` array.
  blank: () => ({
    hmxStorehouseId: '',
    hmxOutStorehouseId: '',
    planStorehouseId: '',
    lines: [],
    hmxCompanyId: '',
    hmxCompanyName: '',
    department: '',
    departmentName: '',
    execution: execution.open,
  }),
  // A copy starts as not executed and without the `callType` of its source. `copyLine` is told
  // whether the line moves stock, which products on side `none` do not.
  copy: ({ lines }) => ({
    lines: lines.map((line) => copyLine(line, line.side !== 'none')),
    execution: execution.open,
    callType: undefined,
  }),
  read: (reply) => readProductionBill(wire, reply),
  write: (bill, consent) => writeProductionBill(wire, bill, consent),
  requests: wire.requests,
  checks,
  commands: commandsByCode({ flags, unauditFlags: ['allowZeroCost'] }),
})

export function useProductionEditor(definition: ProductionDefinition) {
  const { kind, wire, lists, costChecked } = definition
  const page = usePage()
  const departments = useDepartments()
  // `printDataOf` is hoisted, but it reads `goods`, which is assigned below. Calling it before
  // `useGoods` has returned would throw.
  const editor = useBillEditor({ ...billDefinitionOf(definition), printData: printDataOf })
  const { bill, locked } = editor
  nameById(editor, 'department', 'departmentName', departments)
  const goods = useGoods(editor, {
    lists,
    defaultStorehouses: ['hmxStorehouseId'],
    costChecked,
    pricesHidden: () => !seesCosts(),
  })

  // The keys for date, warehouse and department are computed, because their names come from the
  // wire format. The warehouse and department names are also given under fixed keys. Products on
  // side `none` are printed as `in`, because a printed line gets one of two sides.
  function printDataOf(printed: ProductionBill): BillPrintData {
    const { date, storehouse, department } = wire.names
    const { nameOf } = goods.storehouses
    const [storehouseName, departmentName] = [nameOf(printed.hmxStorehouseId), printed.departmentName]
    return {
      billId: printed.id,
      billType: kind.name as PrintedProductionBill['billType'],
      head: {
        ...printedHead(printed),
        [date]: printed.date,
        [`${storehouse}_dictText`]: storehouseName,
        [`${department}_dictText`]: departmentName,
        hmxStorehouseName: storehouseName,
        sysOrgName: departmentName,
        sysUserName: printed.sysUserName,
      },
      lines: printed.lines.map((line): PrintedProductionBill['lines'][number] => ({
        ...printedLine(line, nameOf),
        side: line.side === 'out' ? 'out' : 'in',
      })),
    }
  }

  /** Opens the page on which all lines of a list are edited together. Its answer replaces them. */
  async function editGoods(side: Side) {
    // Waits before reading the lines, so that goods still being scanned get into `goodsData`. Left
    // out there, they would be lost when the answer replaces the list.
    await withLoading(goods.scansAdded())
    const { id: orderId, draft, lines } = bill.value
    const params = {
      inOneStorehouse: definition.lists.find((list) => list.side === side)?.inOneStorehouse,
      goodsData: lines.filter((line) => line.side === side),
      warehouseData: goods.storehouses.options.value,
      orderId,
    }
    const answer = await page.openForResult<[ProductionLine[]]>(
      '/pages/productionManage/goodsEdit/goodsEdit',
      params,
      'goodsEditResult',
    )
    // While the page was open, the bill may have been locked or its draft replaced. The answer is
    // then dropped, because its lines belong to the earlier state.
    if (!answer || locked.value || bill.value.draft !== draft) return
    // The answer stands for the whole list, so an empty one removes its lines. `bill.value` is
    // read again here, which keeps changes made to the other sides meanwhile.
    bill.value.lines = [...bill.value.lines.filter((line) => line.side !== side), ...answer[0]]
    showText('商品编辑成功')
  }

  return { definition, editor, goods, departments, editGoods }
}

export type ProductionEditor = ReturnType<typeof useProductionEditor>
