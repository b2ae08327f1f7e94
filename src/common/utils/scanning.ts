import { getAction, RequestFailed, SignedOut } from '@/common/http/interface'
import { showText } from './toast'
import { showDialog, showToast } from '@/platform/dialogs'
import { scanWithCamera } from '@/platform/scanner'
import { delays } from '@/platform/timing'
import type { UnitRow } from '@rules/goods/goodsLine'
import { hasColorSize } from '@rules/goods/record'

/** Scans barcodes and finds their goods. */

/** A record of the public barcode library. */
export interface LibraryGoods {
  barCode: string
  name?: string
  type?: string
  price?: string
  originplace?: string
  pic?: string
}

/** The dialog for a barcode that no goods of the account book has. */
export interface BarcodeHint {
  openPopup(barcode: string): void
  setBarcodeData(record: LibraryGoods): void
}

interface ScannedGoods {
  id: string
  unit?: string
  defaultUnit?: string
  goodsManyNorms?: UnitRow[]
  specialFunctionType?: string
  /** The quantity is entered by colour and size. */
  specialColorSize: boolean
  [field: string]: unknown
}

/**
 * Finds the goods with a barcode, if it is allowed on the type of bill. Else returns undefined, and the user is told: `refuse`
 * shows why the server has refused the code, for example because it is a serial number.
 */
export async function scanByPda(
  request: { storehouseId?: string; barCode: string; billType?: number },
  hint: BarcodeHint,
  refuse: (message: string) => unknown = showToast,
): Promise<ScannedGoods | undefined> {
  const { success, message, result } = await getAction<ScannedGoods | string | null>(
    '/hmxGoods/hmxGoods/queryByBarCode',
    request,
  )
  if (!success) refuse(message)
  else if (!result || typeof result === 'string') hint.openPopup(request.barCode)
  else return { ...result, specialColorSize: hasColorSize(result) }
}

/** What was scanned but not added, until the user has been told: why codes were refused, and barcodes to scan again. */
const refused: string[] = []
const missing: string[] = []
let isNaming = false

/** The texts, each once, with the number of its scans if there are several: each adds one piece. */
function countScans(texts: string[]): string[] {
  const withTimes = (text: string) => {
    const times = texts.filter((other) => other === text).length
    return times > 1 ? `${text}（${times}次）` : text
  }
  return [...new Set(texts)].map(withTimes)
}

/**
 * Names scanned goods that were not added. Those that follow while the dialog is open come together in the next one, which
 * must not look like the same one: it often names the same goods.
 */
async function nameAll(): Promise<void> {
  if (isNaming) return
  isNaming = true
  for (let title = '扫描的商品没有加入'; refused.length || missing.length; title = '还有扫描的商品没有加入') {
    const again = missing.length ? ['请在单据上重新扫描：', ...countScans(missing.splice(0))] : []
    await showDialog({ title, content: [...countScans(refused.splice(0)), ...again].join('\n') })
  }
  isNaming = false
}

export function nameMissing(barCode: string): Promise<void> {
  missing.push(barCode)
  return nameAll()
}

/** Tells why a scanned code has added nothing. A message that disappears on its own would be missed. */
export function nameRefused(message: string): Promise<void> {
  refused.push(message)
  return nameAll()
}

/**
 * Waits until scanned goods are read or added. If that fails for lack of a reply, a dialog names them: who scans looks at
 * the shelf, and would miss a message that disappears on its own, so that the quantity stays too low.
 */
export async function orNameMissing<T>(barCode: string, adding: Promise<T>): Promise<T | undefined> {
  try {
    return await adding
  } catch (error) {
    if (!(error instanceof RequestFailed) || error instanceof SignedOut) throw error
    void nameMissing(barCode)
  }
}

/** Says that another scan of goods in the list has added none: their colours and sizes, or serial numbers, tell how many. */
export function tellUncounted(line: { goodsName: string; specialFunctionType?: string }): void {
  const missingPart = hasColorSize(line) ? '颜色尺码' : '序列号'
  showText(`${line.goodsName}没有增加，请补充${missingPart}`, null, delays.noticeToast)
}

/** Scans a code with the camera. If that fails, shows a message and returns undefined. */
export async function scanCode(): Promise<string | undefined> {
  const code = await scanWithCamera().catch(() => undefined)
  if (code === undefined) showToast('扫码失败！')
  else if (!code) showToast('未识别到条码内容！')
  return code || undefined
}

/** Shows what the barcode library knows about a barcode. */
export async function queryGoodsInfo(barCode: string, hint: BarcodeHint): Promise<void> {
  const { success, message, result } = await getAction<LibraryGoods>('/hmxGoods/hmxGoods/barcode2/query', { barCode })
  if (success) hint.setBarcodeData(result)
  else showToast(message)
}
