/*
 * Converts goods lines between the server's loose records and the typed lines of the editor.
 * readLine accepts several names for the same value, fills in missing prices and keeps most of the
 * raw reply in `passthrough`. writeGoodsLine lays the line's present values over that remainder,
 * so fields the editor does not know go back to the server. Serial numbers are left out there and
 * written by writeSerials.
 */
import { hasColorSize } from '@rules/goods/record'
import { nature } from '@rules/goods/choices'
import { getFormulaText } from '@rules/goods/formula'
import { formatNumber } from '@/common/utils/numbers'
import { getAccountBookId } from '@/common/utils/session'
import { figure, isYes, withoutFields, records, text, type Wire } from '@/features/bill/wire'
import { priceLine } from '@/features/goods/pickedLine'
import type { BillLine, Side } from '@rules/bill/types'
import { getAttributeOrderInfoRequest, getUnitId, type ColorSizeRow } from '@rules/goods/goodsLine'
import type { Formula, GoodsUnit, SerialNumber } from '@rules/goods/types'

/** Reads goods lines from replies and writes them into requests, with the usual field names. */

const optionalFields =
  /^(extendField\d|orderInfoExtendField\d|extendValue\d|outerGoods\w+|baseUnit|baseUnit_dictText|callDocumentId_dictText|templateId|productKey|neededFor)$/

/** Reads the serial numbers. If the reply has only ids, the numbers are loaded when they are first shown. */
function readSerials({ serialNumberList, serialNumberJson, serialNumberId }: Wire): SerialNumber[] {
  // The first source with content wins: the list, then the JSON text, then the ids. Splitting an
  // empty text gives one empty entry, which the filter drops, so a line without numbers gets none.
  // The ids "7,,9" become two entries, for 7 and 9.
  const listed = records<SerialNumber>(serialNumberList)
  if (listed.length) return listed
  if (serialNumberJson) return records(JSON.parse(text(serialNumberJson)))
  const ids = text(serialNumberId).split(',').filter(Boolean)
  return ids.map((id) => ({ id }))
}

/**
 * An empty `attributeGoodsResponse` array still takes precedence, since arrays are truthy.
 */
export const readCells = ({ attributeGoodsResponse, attributeOrderInfoRequest }: Wire): ColorSizeRow[] =>
  attributeGoodsResponse
    ? getAttributeOrderInfoRequest(records(attributeGoodsResponse))
    : records(attributeOrderInfoRequest)

function readFormula(line: Wire) {
  const formulaId = text(line.formulaId)
  const formulaList = records<Formula>(line.formulaList)
  // Ids are compared as text because a reply may hold them as numbers. The name sent with the line
  // is used only if the list yields none.
  const formulaName = text(formulaList.find(({ id }) => text(id) === formulaId)?.name ?? line.formulaName)
  return { formulaId, formulaList, formulaName, formula: getFormulaText(formulaId, { formulaList }, []) }
}

const computedPrices = ['discountUnitPrice', 'taxUnitPrice', 'taxPrice', 'allPrice'] as const
type ComputedPrice = (typeof computedPrices)[number]

/** Reads the prices, and computes missing ones from the unit price. */
function readPrices(line: Wire) {
  // Only a missing discount becomes 100, the full price. A discount of 0 that was sent stays 0.
  const terms = {
    salePrice: figure(line.salePrice ?? line.goodsPrice),
    discountRate: figure(line.discountRate ?? 100),
    taxRate: figure(line.taxRate),
  }
  // A price of 0 counts as sent. Only null or undefined has to be computed.
  const sentFields = computedPrices.filter((field) => line[field] != null)
  const sentPrices = Object.fromEntries(sentFields.map((field) => [field, figure(line[field])])) as Record<
    ComputedPrice,
    number
  >
  // Sent prices are spread last, so they win over computed ones. If a line of 3 at 10 arrives with
  // only an `allPrice` of 29.99, that amount stays and the other prices are filled in. With all
  // four sent, nothing is computed.
  return sentFields.length < computedPrices.length
    ? { ...priceLine(terms, figure(line.number), sentPrices), ...sentPrices }
    : { ...terms, ...sentPrices }
}

export function readLine(line: Wire, side: Side): BillLine {
  const goodsManyNorms = records<GoodsUnit>(line.goodsManyNorms)
  // The unit is found by its id, because it may have been renamed.
  const currentUnit = goodsManyNorms.find(({ id }) => id && id === text(line.unit_id ?? line.unitId))
  const unit = text(currentUnit?.unit ?? line.unit ?? line.defaultUnit)
  // A scale of 0 would turn every quantity in basic units into 0, so it becomes 1.
  const unitScale = figure(line.unitScale ?? line.scale) || 1
  // `useNumber` stays undefined if the reply has none, because 0 would mean that no stock is left.
  return {
    ...Object.fromEntries(Object.entries(line).filter(([field, value]) => optionalFields.test(field) && value != null)),
    ...(typeof line.wasPriceTyped === 'boolean' && { isPriceTyped: line.wasPriceTyped }),
    ...readPrices(line),
    ...readFormula(line),
    id: text(line.id),
    side,
    goodsId: text(line.goodsId),
    goodsName: text(line.goodsName || line.goodsId_dictText),
    goodsNumber: text(line.goodsNumber),
    goodsCode: text(line.goodsCode),
    goodsNatureId: text(line.goodsNatureId ?? nature.goods),
    norms: text(line.norms),
    number: figure(line.number),
    unit,
    unit_id: currentUnit?.id ?? getUnitId({ unit, unitScale, goodsManyNorms }),
    unitScale,
    goodsManyNorms,
    hmxStorehouseId: text(line.hmxStorehouseId),
    useNumber: line.useNumber == null ? undefined : figure(line.useNumber),
    costPrice: figure(line.costPrice),
    isGive: isYes(line.isGive ?? line.isGift),
    remark: text(line.remark),
    specialFunctionType: text(line.specialFunctionType),
    attributeOrderInfoRequest: readCells(line),
    serialNumberList: readSerials(line),
    callDocumentId: text(line.callDocumentId),
    callDocumentType: text(line.callDocumentType),
    passthrough: withoutFields(line, 'goodsManyNorms', 'formulaList', 'serialNumberList', 'serialNumberJson'),
  }
}

/** The fields about the bill that are sent with each colour and size. */
export interface CellBillFields {
  orderType: string
  mainId: string
  /**
   * Becomes part of field names in writeGoodsLine: 'out' gives `outStoreId` and `outNumber`.
   */
  side: 'in' | 'out'
}

/** Writes a line without its serial numbers. */
export function writeGoodsLine(line: BillLine, { orderType, mainId, side }: CellBillFields): Wire {
  const accountBookId = getAccountBookId()
  // These are removed only from the line's own values. `passthrough` is listed because its content
  // is spread separately.
  const clientFields = [
    'passthrough',
    'side',
    'executed',
    'terminated',
    'dueDate',
    'serialNumberList',
    'compulsory',
    'calledRebate',
  ]
  // Later entries replace earlier ones: the usable stock is only a default for `inventoryNumber`,
  // the line's values replace those of the reply, and the computed fields come last. A cell with 3
  // pieces on side 'out' is sent with `outNumber` 3 and the line's warehouse as `outStoreId`.
  return {
    inventoryNumber: line.useNumber,
    ...line.passthrough,
    ...withoutFields({ ...line }, ...clientFields),
    hmxAccountBookId: accountBookId,
    goodsPrice: line.salePrice,
    specialColorSize: hasColorSize(line),
    attributeOrderInfoRequest: line.attributeOrderInfoRequest.map((cell) => ({
      ...cell,
      orderType,
      mainId,
      accountBookId,
      price: line.taxUnitPrice,
      [`${side}StoreId`]: line.hmxStorehouseId,
      [`${side}Number`]: cell.number,
    })),
  }
}

/**
 * Numbers known only by id appear just in the joined ids, while newly entered ones without an id
 * appear just in the list. Loaded numbers with an id are in both.
 */
export function writeSerials({ serialNumberList, goodsId, hmxStorehouseId }: BillLine): Wire {
  const lineFields = { goodsId, hmxStorehouseId, hmxAccountBookId: getAccountBookId() }
  return {
    serialNumberId: serialNumberList.flatMap(({ id }) => id || []).join(),
    serialNumberList: serialNumberList.filter(isLoaded).map((serial) => ({ ...serial, ...lineFields })),
  }
}

/**
 * Looks at the field names, not their values, so an entry of the form { id } is not loaded, and
 * neither is an empty object.
 */
export const isLoaded = (serial: SerialNumber) => Object.keys(serial).some((field) => field !== 'id')

export const summaryOf = (lines: BillLine[]) =>
  lines.map(({ goodsName, number, unit }) => `[${goodsName},${formatNumber(number)}${unit}]`).join(';')
