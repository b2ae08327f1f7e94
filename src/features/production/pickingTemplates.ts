import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { confirmation } from '@/features/bill/statusCommands'
import { figure, type Wire } from '@/features/bill/wire'
import { stockIn } from '@/features/lines/stock'
import { showDialog } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import type { BillLine } from '@rules/bill/types'
import { reactive } from 'vue'
import { readTemplate } from './template'
import { addMaterials, pickingLines } from './templateLines'
import { useTemplateMaterials } from './templateMaterials'
import type { ProductionEditor } from './editor'

/** Adds materials to a picking: from templates that the user chooses, or from the templates of the picked products. */
export function usePickingTemplates(editor: ProductionEditor['editor']) {
  const { bill, locked, definition, whenSaved } = editor
  const page = usePage()

  useTemplateMaterials(editor)

  /** Reads the usable stock of a line, because a template does not contain the stock in the warehouse of the bill. */
  async function readStock(line: BillLine) {
    const { success, result } = await stockIn(line.goodsId, line.hmxStorehouseId, bill.value.id)
    if (success) line.useNumber = figure(result?.useNumber ?? result?.number)
  }

  async function chooseTemplate() {
    const picker = '/pages/stockManage/dialogProductionTemplate'
    const answer = await page.openForResult<[Wire[]]>(picker, { from: 'productionPicking' }, 'billSelectTemplate')
    if (!answer || locked.value) return
    const { hmxStorehouseId, lines } = bill.value
    if (!answer[0]?.length) return showText('没有选择模板')
    if (!hmxStorehouseId) return showText('请先选择出库仓库！')
    for (const template of answer[0]) {
      const added = pickingLines(template, lines, hmxStorehouseId)
      const first = lines.push(...added) - added.length
      lines.slice(first).forEach((line) => line.side === 'out' && readStock(line))
    }
  }

  /** Offers to add the materials for the products that have a template. */
  async function offerMaterials(products: BillLine[]) {
    const { hmxStorehouseId, draft } = bill.value
    const names = new Map(products.map(({ goodsId, goodsName }) => [goodsId, goodsName]))
    if (!names.size || !hmxStorehouseId) return
    // The mask keeps the user from editing all materials together, which would replace those that are added meanwhile.
    const { code, result } = await getAction<Wire[] | null>(
      `${definition.kind.path}/queryTemplateByGoodsId`,
      { goodsIds: [...names.keys()].join(), hmxStorehouseId },
      'reading',
    )
    const templates = code === 200 ? (result ?? []).map(readTemplate) : []
    const productNames = [...names]
      .filter(([id]) => templates.some(({ main }) => main.goodsId === id))
      .map(([, name]) => name)
    const stillOpen = () => bill.value.draft === draft && !locked.value
    const offer = confirmation(`商品"${productNames.join('、')}"存在生产模板，是否根据生产模板生成领料明细？`, '')
    if (!productNames.length || !stillOpen() || !(await showDialog(offer))) return
    await whenSaved()
    // Products from the picker are not reactive yet, and could not be followed.
    const followed = products.map((line) => reactive(line))
    if (stillOpen()) addMaterials(bill.value.lines, followed, templates, hmxStorehouseId)
  }

  return { chooseTemplate, offerMaterials }
}
