/*
 * Defines the bills for other goods coming in and going out, including their checks, commands,
 * line lists and call-in sources. `otherMove` and `listOf` supply what both directions share, and
 * each definition adds its own picker, serial number handling and price checks. Reading and
 * writing are delegated to the wire functions, with the side bound in advance. A called-in bill is
 * read in its own format first and then copied line by line into the direction of the new bill.
 */
import { nameInList } from '@/features/goods/names'
import { sysConfig } from '@/common/utils/session'
import type { Source } from '@/features/bill/callIn'
import { chosen, mayEdit, mayEnter } from '@/features/bill/checks'
import { declined, type Check } from '@/features/bill/definition'
import { inDocuments } from '@/features/bill/domains'
import { commonHead } from '@/features/bill/printData'
import { commandsByAction, commandsByCode } from '@/features/bill/statusCommands'
import { record, text, type Wire } from '@/features/bill/wire'
import { priceLine } from '@/features/goods/pickedLine'
import { hasGoods, hasSerials, partnerMissing, pricesAccepted, purchasePricesAccepted } from '@/features/lines/checks'
import { unitCost } from '@/features/lines/linesAtCost'
import type { LineList } from '@/features/lines/definition'
import { copyLine } from '@/features/lines/billLine'
import { printedLine } from '@/features/lines/printData'
import { takeRetailPrice } from '@/features/trade/sources'
import { readTrade } from '@/features/trade/wire'
import { showDialog } from '@/platform/dialogs'
import { seesCosts } from '@/common/utils/permissions'
import { sumOfLines } from '@rules/bill/amounts'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { pricesInUnit } from '@rules/bill/lineQuantities'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { readOtherMove, writeOtherMove, type OtherMove, type MoveSide } from './otherMovesWire'
import { yesNoDialog } from './refusals'
import { quantitiesFrom, stockRequests, type StockDefinition } from './stockBill'
import { noGoods } from './wire'

/** The definitions of other inbound (其他入库单) and other outbound (其他出库单) bills. */

export interface OtherDefinition extends StockDefinition<OtherMove> {
  kind: BillKind
  /** The title of the partner, such as 供应商. */
  partner: string
  /** The first character of the other titles, such as 入货仓库 and 入库类型. */
  titlePrefix: '入' | '出'
  sources: Source<OtherMove>[]
}

/** Asks before a sale below cost. New lines are left out, because the server compares them when the bill is saved. */
const belowCostAccepted: Check<OtherMove> = async ({ lines }) => {
  // A line counts as unconfirmed only if its stored flag is '0' and the user has not accepted it
  // in this session. A line without a stored flag is therefore never asked about here.
  const isUnconfirmed = (line: BillLine) => !line.compulsory && text(line.passthrough?.compulsory) === '0'
  // The comparison is strict: at a unit cost of 10, a price of 9 asks and a price of 10 does not.
  const below = lines.filter((line) => isUnconfirmed(line) && line.salePrice < unitCost(line))
  if (!sysConfig().sell_below_cost_alarm || !below.length) return false
  const names = below.map(nameInList).join('，')
  if (!(await showDialog(yesNoDialog(`商品[${names}]销售单价低于成本价`)))) return declined
  // The consent goes onto all lines, not just those named in the dialog. The writer sends it with
  // each line, and a second save of the same lines does not ask again.
  lines.forEach((line) => (line.compulsory = true))
}

/**
 * A missing number is refused like 0. An empty list has nothing to refuse here and passes.
 */
const allHaveQuantities: Check<OtherMove> = ({ lines }) => lines.some(({ number }) => !number) && '商品数量不能为0'

function commandsOf() {
  const flags = ['negativeInventory', 'allowZeroCost'] as const
  // Requests come from the commands by code, but audit and reverse are taken out so that their
  // questions can be replaced by those of the commands by action. The flags are spread because `as
  // const` makes the tuple readonly.
  const { audit, reverse, ...others } = commandsByCode({ flags: [...flags], unauditFlags: [...flags] })
  const byAction = commandsByAction()
  return {
    ...others,
    audit: { ...audit, question: byAction.audit.question, stays: true },
    reverse: { ...reverse, question: byAction.reverse.question },
  }
}

function listOf(kind: BillKind, side: MoveSide, partner: string, storehouseTitle: string) {
  return {
    side,
    title: '单据明细',
    layout: kind.layouts[0],
    storehouse: 'hmxStorehouseId',
    oneLinePerGoods: true,
    // A function, so the setting is read when the list asks for it and not once when the module
    // loads.
    onlyTracked: () => sysConfig().enable_price_tracking,
    // The storehouse is demanded only for the picker, which searches in it. Other ways of adding
    // goods go straight to the partner check, and with both missing in the picker the storehouse
    // is reported first.
    preventsAdding: (bill, method) =>
      (method === 'picker' && !bill.hmxStorehouseId && `${storehouseTitle}不能为空，请选择！`) ||
      partnerMissing(bill, partner),
    /** The page shows neither discount nor tax, so all lines have the discount of the bill and no tax. */
    withoutTrackedDiscount: true,
    // `terms` overwrites the rate of each line with that of the bill, so a discount typed in the
    // picker would be lost if it stayed a rate. A line at 50 with a rate of 80 and a discounted
    // price of 40 goes in with a sale price of 40, and a bill rate of 90 then applies to those 40.
    complete(lines, _goods, { discountRate }) {
      // A discount that the user has typed in the picker becomes a part of the price.
      const priceOf = (line: BillLine) => (line.discountRate === 100 ? line.salePrice : line.discountUnitPrice)
      const terms = (line: BillLine) => priceLine({ salePrice: priceOf(line), discountRate, taxRate: 0 }, line.number)
      return lines.map((line) => ({ ...line, ...terms(line) }))
    },
    inUnit: pricesInUnit,
  } satisfies Partial<LineList<OtherMove>>
}

/**
 * Everything here depends only on kind and side. The list, the checks, the cost checks and the
 * sources are left to the two definitions.
 */
function otherMove(kind: BillKind, side: MoveSide, partner: string, titlePrefix: OtherDefinition['titlePrefix']) {
  return {
    kind,
    partner,
    titlePrefix,
    commands: commandsOf(),
    // Builds a new object for each blank bill. A discount rate of 100 means that the full price is
    // charged.
    blank: () => ({
      ...noGoods(),
      hmxCompanyId: '',
      hmxCompanyName: '',
      discountRate: 100,
      typeId: '',
      typeName: '',
      departmentId: '',
      departmentName: '',
    }),
    requests: stockRequests('getBuyOrderById', 'preOrNextOrder', { type: kind.type }),
    read: (reply) => readOtherMove(side, reply),
    write: (bill, consent) => writeOtherMove(side, bill, consent),
    printData(bill, nameOf) {
      // The head has a different key for each side, so it is taken by position as the first value
      // of the written bill. No consent is needed for printing, hence the empty object. The fields
      // spread after it below replace the written ones.
      const [written] = Object.values(writeOtherMove(side, bill, {}))
      const storehouseName = nameOf(bill.hmxStorehouseId)
      const total = sumOfLines(bill.lines)
      return {
        billId: bill.id,
        billType: kind.name as '其他入库单' | '其他出库单',
        head: {
          ...record(written),
          ...commonHead(bill),
          hmxCompanyId_dictText: bill.hmxCompanyName,
          hmxStorehouseId_dictText: storehouseName,
          hmxOutStorehouseId_dictText: storehouseName,
          allPrice: total,
          receivablePrice: total,
        },
        lines: bill.lines.map((line) => printedLine(line, nameOf)),
      }
    },
  } satisfies Partial<OtherDefinition>
}

/**
 * The prefix completes the titles: '入' gives 入货仓库 and 入库类型, '出' gives 出货仓库 and 出库类型.
 */
const headChecks = (partner: string, titlePrefix: string): Check<OtherMove>[] => [
  chosen('hmxCompanyId', partner),
  chosen('hmxStorehouseId', `${titlePrefix}货仓库`),
  chosen('typeId', `${titlePrefix}库类型`),
]

/**
 * The part that trade bills and other moves have in common, so that either reader can feed
 * `callInSource`.
 */
type CalledBill = Pick<OtherMove, 'orderNumber' | 'hmxCompanyId' | 'hmxCompanyName' | 'hmxStorehouseId' | 'lines'> &
  Pick<OtherMove, 'sysUserId' | 'sysUserName'>

/** Reads another bill for a call-in and copies its lines. With `withSerials`, they keep their serial numbers. */
function callInSource(side: MoveSide, read: (reply: Wire) => CalledBill, withSerials = false) {
  return {
    read: 'getBuyOrderById',
    // Prices have to be replaced before the lines are copied, since the copies take over what the
    // lines hold at that moment. Each copy gets the side of the new bill, not that of its source,
    // and remembers the source line in `callDocumentId`.
    bring(reply: Wire) {
      const { orderNumber, lines, hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId, sysUserName } = read(reply)
      // The prices of an outbound bill are shown to everybody.
      if (side === 'out' && !seesCosts()) lines.forEach(takeRetailPrice)
      const toNewLine = (line: BillLine) =>
        copyLine(line, false, {
          side,
          hmxStorehouseId,
          callDocumentId: line.id,
          ...(withSerials && { serialNumberList: line.serialNumberList }),
        })
      const head = { hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId, sysUserName }
      return { orderNumber, head, lines: lines.map(toNewLine) }
    },
  }
}

/**
 * The names are matched to the types by position, so both arrays must keep the same order. A swap
 * would still compile, as all three have the same type.
 */
const [receipt, inbound, outbound] = [billTypes.receipt, billTypes.otherIn, billTypes.otherOut].map(
  (type) => billKinds[type],
)

/**
 * Undoing an inbound bill takes its goods out again, so unaudit and reverse are the cost-checked
 * commands, not audit.
 */
export const otherInbound: OtherDefinition = {
  ...otherMove(inbound, 'in', '供应商', '入'),
  list: {
    ...listOf(inbound, 'in', '供应商', '入货仓库'),
    serials: 'enter',
    tracked: 'purchase',
    quantities: quantitiesFrom(0.01),
    // Built from the bill at the time of the call, so the picker gets the storehouse and the
    // supplier chosen now.
    picker: (bill) => ({
      hmxOutStorehouseId: bill.hmxStorehouseId,
      cid: bill.hmxCompanyId,
      bid: 'purchase',
      withoutTrackedDiscount: true,
      sertialType: 'add',
    }),
  },
  checks: [
    mayEdit,
    mayEnter,
    purchasePricesAccepted,
    ...headChecks('供应商', '入'),
    hasGoods,
    hasSerials,
    allHaveQuantities,
  ],
  costChecked: { [commandCodes.unaudit]: 'in', [commandCodes.reverse]: 'in' },
  sources: [
    {
      kind: outbound,
      text: '调其他出库单',
      picker: inDocuments('sales', 4, '其他出库'),
      ...callInSource('in', (reply) => readOtherMove('out', reply)),
    },
  ],
}

/**
 * Goods leave on audit, so that is where costs are checked. Serial numbers are chosen from
 * existing pieces, not entered, which is why an inbound bill called in here passes its numbers
 * along while a receipt does not.
 */
export const otherOutbound: OtherDefinition = {
  ...otherMove(outbound, 'out', '客户', '出'),
  list: {
    ...listOf(outbound, 'out', '客户', '出货仓库'),
    serials: 'choose',
    tracked: 'sales',
    quantities: quantitiesFrom(0),
    limitedToStock: '输入数量已超出库存数量，已重置为最大库存数量',
    picker: (bill) => ({
      hmxOutStorehouseId: bill.hmxStorehouseId,
      cid: bill.hmxCompanyId,
      bid: 'sales',
      withoutTrackedDiscount: true,
      accessType: 'out',
    }),
  },
  sellingPrices: true,
  checks: [
    mayEdit,
    mayEnter,
    ...headChecks('客户', '出'),
    pricesAccepted('销售单价', 'out'),
    belowCostAccepted,
    hasGoods,
    hasSerials,
    allHaveQuantities,
  ],
  costChecked: { [commandCodes.audit]: 'out' },
  sources: [
    {
      kind: receipt,
      picker: inDocuments('purchases', 1),
      ...callInSource('out', (reply) => readTrade(receipt.type, reply)),
    },
    {
      kind: inbound,
      text: '调其他入库单',
      picker: inDocuments('purchases', 4, '其他入库'),
      ...callInSource('out', (reply) => readOtherMove('in', reply), true),
    },
  ],
}
