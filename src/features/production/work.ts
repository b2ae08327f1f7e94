/*
 * Builds the editor of a production bill from a `WorkDefinition`. `asBill` turns the definition
 * into what the general bill editor needs, with reading and writing left to the `wire`. `useWork`
 * runs that editor and adds departments, goods, printing and a separate page for editing the lines
 * of one side. All of them work on the editor's `bill`, whose `draft` and lock decide whether a
 * late answer may still be applied.
 */
import { showText } from '@/common/utils/toast'
import { seesCosts } from '@/common/utils/permissions'
import type { BillDefinition, Check } from '@/features/bill/definition'
import { useBillEditor } from '@/features/bill/editor'
import { nameById, useDepartments } from '@/features/bill/options'
import { printedHead, type BillPapers } from '@/features/bill/papers'
import { commandsByCode } from '@/features/bill/statusCommands'
import type { LineList } from '@/features/lines/definition'
import { useGoods } from '@/features/lines/goods'
import { freshLine } from '@/features/lines/lines'
import { printedLine } from '@/features/lines/papers'
import type { CostChecked } from '@/features/lines/refusals'
import type { ProductionBill } from '@/features/print/printedBill'
import { usePage } from '@/platform/page'
import type { BillKind } from '@rules/bill/kinds'
import { execution, type Consent, type Side } from '@rules/bill/types'
import { readWork, writeWork, type WorkBill, type WorkLine, type WorkWire } from './wire'

/** The editor of a bill on which materials are picked or come back, or finished goods come in. Its prices are costs. */

export interface WorkDefinition {
  kind: BillKind
  wire: WorkWire
  titles: { storehouse: string; department: string; amount: string }
  /** The last one holds what moves. */
  lists: LineList<WorkBill>[]
  checks: Check<WorkBill>[]
  costChecked: CostChecked
  /** What every command tells of the user's consent. */
  flags: (keyof Consent)[]
}

function commandsOf(flags: WorkDefinition['flags']) {
  const commands = commandsByCode({ flags, unauditFlags: ['allowZeroCost'] })
  // Only `audit` is altered; it keeps its other settings and gains `readsBack`.
  return { ...commands, audit: { ...commands.audit, readsBack: true } }
}

export const asBill = ({ kind, wire, checks, flags }: WorkDefinition): BillDefinition<WorkBill> => ({
  kind,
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
  // `freshLine` gets `false` for lines of side 'none' and `true` for those that move stock. The
  // copy is open again, even if its original was terminated, and `callType` is cleared.
  copy: ({ lines }) => ({
    lines: lines.map((line) => freshLine(line, line.side !== 'none')),
    execution: execution.open,
    callType: undefined,
  }),
  read: (reply) => readWork(wire, reply),
  write: (bill, consent) => writeWork(wire, bill, consent),
  requests: wire.requests,
  checks,
  commands: commandsOf(flags),
})

export function useWork(definition: WorkDefinition) {
  const { kind, wire, lists, costChecked } = definition
  const page = usePage()
  const departments = useDepartments()
  // `papers` can be passed here because function declarations are hoisted. It reads `goods`, which
  // is assigned further down, so it must not be called before this setup has finished.
  const editor = useBillEditor({ ...asBill(definition), papers })
  const { bill, locked } = editor
  nameById(editor, 'department', 'departmentName', departments)
  const goods = useGoods(editor, { lists, usual: ['hmxStorehouseId'], costChecked, pricesHidden: () => !seesCosts() })

  // The date, warehouse and department are printed under the field names of the `wire`, and the
  // two names also under fixed keys. Lines of side 'none' are printed as 'in'.
  function papers(printed: WorkBill): BillPapers {
    const { date, storehouse, department } = wire.names
    const { nameOf } = goods.storehouses
    const [place, departmentName] = [nameOf(printed.hmxStorehouseId), printed.departmentName]
    return {
      billId: printed.id,
      billType: kind.name as ProductionBill['billType'],
      head: {
        ...printedHead(printed),
        [date]: printed.date,
        [`${storehouse}_dictText`]: place,
        [`${department}_dictText`]: departmentName,
        hmxStorehouseName: place,
        sysOrgName: departmentName,
        sysUserName: printed.sysUserName,
      },
      lines: printed.lines.map((line) => ({ ...printedLine(line, nameOf), side: line.side === 'out' ? 'out' : 'in' })),
    }
  }

  /** All lines of a side are changed on one page. */
  async function editGoods(side: Side) {
    // `draft` is remembered before the page opens, to recognise afterwards whether the editor
    // still shows the same bill.
    const { id: orderId, draft, lines } = bill.value
    const params = {
      inOneStorehouse: definition.lists.find((list) => list.side === side)?.inOneStorehouse,
      goodsData: lines.filter((line) => line.side === side),
      warehouseData: goods.storehouses.options.value,
      orderId,
    }
    const answer = await page.ask<[WorkLine[]]>(
      '/pages/productionManage/goodsEdit/goodsEdit',
      params,
      'goodsEditResult',
    )
    // While the page was open, the user may have left it without an answer, or the bill may have
    // been locked or replaced. Applying the lines then would change the wrong bill.
    if (!answer || locked.value || bill.value.draft !== draft) return
    // The answer replaces the whole side, so an empty list removes all its lines. The edited side
    // moves to the end: editing 'out' in [out, none] gives [none, out].
    bill.value.lines = [...bill.value.lines.filter((line) => line.side !== side), ...answer[0]]
    showText('商品编辑成功')
  }

  return { definition, editor, goods, departments, editGoods }
}

export type Work = ReturnType<typeof useWork>
