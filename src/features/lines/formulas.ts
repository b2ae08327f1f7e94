import { getAction } from '@/common/http/interface'
import { getFormulaText } from '@rules/goods/formula'
import { showText } from '@/common/utils/toast'
import { whileReading } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import type { Side } from '@rules/bill/types'
import type { Formula } from '@rules/goods/types'
import type { GoodsEntry } from './entry'
import { changeLine } from './billLine'

export const formulaPath = '/hmxGoodsExtendFormula/hmxGoodsExtendFormula'

type List = Pick<GoodsEntry, 'side' | 'lines' | 'layout'>

interface FormulaChange {
  formulaId: string
  formulaName: string
  goodsId: string
}

/** The calculation formulas of a bill's lines. */
export function useFormulas(lists: List[]) {
  const page = usePage()
  const allLines = () => lists.flatMap(({ lines }) => lines.value)

  /** Applies a formula to the lines of the goods in the list. Those in other lists only get the changed formulas. */
  async function updateFormulaList({ id, name, goodsId }: { id: string; name: string; goodsId: string }, list: List) {
    // Without the mask, a late reply could replace a formula that was chosen afterwards, or come after the save.
    const { success, message, result } = await getAction<Formula[] | null>(
      `${formulaPath}/list`,
      { goodsId },
      'reading',
    )
    if (!success) return showText(message)
    const formulaList = result ?? []
    const formula = getFormulaText(id, { formulaList }, list.layout.columns.value)
    for (const line of allLines().filter((one) => one.goodsId === goodsId))
      changeLine(line, { formulaList, ...(line.side === list.side && { formulaId: id, formulaName: name, formula }) })
  }

  function deleteFormula(id: string) {
    const using = allLines().filter(({ formulaId }) => formulaId === id)
    using.forEach((line) => changeLine(line, { formulaId: '', formulaName: '', formula: '' }))
  }

  page.on('updateFormula', async ({ formulaId: id, formulaName: name, goodsId }: FormulaChange, side?: Side) => {
    await whileReading(Promise.all(lists.map(({ layout }) => layout.reload())))
    updateFormulaList({ id, name, goodsId }, lists.find((list) => list.side === side) ?? lists[0])
  })
  page.on('deleteFormula', deleteFormula)

  return { updateFormulaList, deleteFormula }
}
