/*
 * Takes each kind in billKinds through a bill's life over the request interface and then asks the
 * ledger for faults. The table roads says for each bill type how its requests look, what must
 * exist beforehand and what happens between audit and reversal. openShop creates a new business
 * with goods and partners and returns functions that close over it: save adds or corrects, run
 * sends the requests of one command, and ask repeats a refused request with consent. A bill has to
 * be saved before it can be run, because run needs the id in the head that save read back. Two
 * further tests check corrected prices and serial numbers.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes, refusalCodes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { findLedgerFaults } from '../ledger/consistency'
import { bookedMoves } from '../ledger/postings'
import { serialsIn } from '../ledger/serials'
import { toUnits } from '../ledger/units'
import { carriers } from '../records/carriers'
import { costNames } from '../records/costNames'
import { goods } from '../records/goods'
import { otherTypes } from '../records/otherTypes'
import { createBusiness } from '../testing'

/**
 * Other programs send only the basic fields of a bill, send back what they have read, and know no questions but those about
 * stock, costs and prices. Here such a client saves, corrects, audits and takes back a bill of each kind, while others call
 * it in and its goods are sold.
 */

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- Bills of all kinds, as they are sent and received.
type Sent = Record<string, any>

const { audit, unaudit, reverse, cancel } = commandCodes
const t = billTypes
/**
 * The UTC day, taken once when the module loads, so it can differ from the local day around
 * midnight.
 */
const today = new Date().toISOString().slice(0, 10)

/** The flag that answers a refusal. The client knows it only where its request has denied it before. */
const answers: Record<number, string> = {
  [refusalCodes.shortStock]: 'negativeInventory',
  [refusalCodes.goodsGone]: 'negativeInventory',
  [refusalCodes.noCost]: 'allowZeroCost',
  [refusalCodes.belowCost]: 'compulsory',
}
/**
 * The flags are the text '0', not a number, because ask searches the JSON for exactly
 * "negativeInventory":"0". A command that lacks a flag cannot be given that consent, so the
 * matching refusal fails the test.
 */
const [short, free, both] = [
  { negativeInventory: '0' },
  { allowZeroCost: '0' },
  { negativeInventory: '0', allowZeroCost: '0' },
]

/** The requests of each command, with their parameters. What has no entry is not offered. */
type Commands = Record<number, Record<string, object>>

/**
 * All commands go to the one action changeStatus and differ by the number sent under `name`.
 * Without unauditFlags there is no unaudit entry and the test skips that stage. An empty object is
 * truthy, so it does offer unaudit, but with no consent to give.
 */
const byCode = (flags: object, unauditFlags?: object, name = 'code'): Commands => ({
  [audit]: { changeStatus: { [name]: audit, ...flags } },
  [reverse]: { changeStatus: { [name]: reverse, ...flags } },
  [cancel]: { changeStatus: { [name]: cancel, ...flags } },
  ...(unauditFlags && { [unaudit]: { changeStatus: { [name]: unaudit, ...unauditFlags } } }),
})
/**
 * Reversal and unaudit share the action reverse here, and only operationFlag tells them apart: 0
 * reverses, 1 takes back the audit.
 */
const byName = (flags: object, unauditFlags?: object): Commands => ({
  [audit]: { audit: flags },
  [reverse]: { reverse: { operationFlag: 0, ...flags } },
  [cancel]: { cancel: {} },
  ...(unauditFlags && { [unaudit]: { reverse: { operationFlag: 1, ...unauditFlags } } }),
})
const settling: Commands = {
  [audit]: { verify: {} },
  [reverse]: { redRush: {} },
  [cancel]: { changeStatus: { code: cancel } },
}
/**
 * Auditing a count takes three requests. run sends them in the order written here, so the order of
 * these keys matters. There is no reverse entry, so an audited count stays in the books until the
 * final check.
 */
const counting: Commands = {
  [audit]: {
    preAudit: { billOrderStatus: 0 },
    buildPlusOrMinus: { billOrderStatus: 1, ...short },
    audit: { billOrderStatus: 1, ...short },
  },
  [cancel]: { cancel: {} },
}

/** How a kind of bill is sent. */
interface Wire {
  /** The name of the head in the request, unless the request itself is the head. */
  page?: string
  /**
   * The name under which save sends the lines. A correction of a kind with sendsChanges puts them
   * under updateList instead.
   */
  list: string
  /**
   * save reads these too: if negativeInventory occurs in any command, the saving request carries
   * that flag as well.
   */
  commands: Commands
  /**
   * The action that writes a postscript on an audited bill. If left out it is addPostScript, and
   * an empty string skips the step. It is reached only for kinds that offer unaudit.
   */
  postscript?: string
  /** Whether a correction is posted, and not put. */
  posts?: boolean
  /** Whether a correction names only the lines that have changed. */
  sendsChanges?: boolean
}

/** What a request to save a bill has. `parts` are those beside the head. */
interface Entered {
  /**
   * Once read back it has an id, and that alone makes save correct the bill instead of adding one.
   */
  head: Sent
  lines: Sent[]
  parts?: Sent
}

interface Road extends Wire {
  /** The request, which can need other bills before. */
  enter: Entered | ((shop: Shop) => Promise<Entered>)
  /** What happens between the audit and the red-reversal. */
  since?(shop: Shop, bill: Entered): Promise<void>
}

/**
 * These ids match the order in which openShop adds the goods, the partner and the carrier, so
 * something added before them there would shift the ids.
 */
const [board, shelf, drill, partner, carrier] = ['1', '2', '3', '1', '1']

/** A line as bills with prices have it. */
const priced = (goodsId: string, number: number, price: number, more: Sent = {}) => ({
  goodsId,
  number,
  unit: '1个',
  unit_id: '1',
  unitScale: '1',
  hmxStorehouseId: '1',
  salePrice: price,
  goodsPrice: price,
  discountRate: 100,
  discountUnitPrice: price,
  taxRate: 0,
  taxUnitPrice: price,
  allPrice: price * number,
  isGive: '1',
  isGift: '1',
  compulsory: '0',
  ...more,
})
/** A line as bills about stock alone have it. */
const plain = (goodsId: string, number: number, more: Sent = {}) => ({
  goodsId,
  number,
  unit: '1个',
  unitId: '1',
  scale: '1',
  hmxStorehouseId: '1',
  costPrice: 10,
  price: 10 * number,
  ...more,
})

/** The list of lines in the head of a reply, whose name differs from that in the request for some kinds. */
const listIn = (head: unknown): Sent[] | undefined =>
  Object.entries(head ?? {}).find(([name]) => /infoList$/i.test(name) && name !== 'hmxCollectionPayInfoList')?.[1]

function openShop() {
  const shop = createBusiness()
  shop.setParameter('allow_negative_inventory', '1')
  shop.addGoods('木板')
  shop.addGoods('书架')
  shop.addGoods('电钻', { specialFunctionType: '2' })
  shop.addPartner('老客户')
  carriers.add({ expressName: '快运', expressStatus: '0' } as never)
  // The expense road uses this cost name as '1' and the income road the next one as '2', so the
  // order of the two matters.
  costNames.add({ costName: '运杂费', costNameType: '1' } as never)
  costNames.add({ costName: '废料', costNameType: '2' } as never)
  for (const type of [1, 2]) otherTypes.add({ description: '借用', type })

  /** Sends a request, and again with each consent for which it is asked. */
  async function ask(request: string, data: object): Promise<Sent> {
    // A refusal is looked up by its code in answers, and the request is sent again with that flag
    // turned from '0' to '1'.
    const { success, code, message, result } = await shop.send(request, data)
    if (success) return result
    // For a belowCost refusal these are "compulsory":"0" and "compulsory":"1". A code without an
    // entry yields "undefined":"0", which no request contains, so it ends in the error below.
    const [denied, given] = ['0', '1'].map((flag) => `"${answers[code]}":"${flag}"`)
    const sent = JSON.stringify(data)
    // This also ends the recursion: after one consent no '0' of that flag is left, so the same
    // refusal a second time throws instead of looping.
    if (!sent.includes(denied)) throw new Error(`${request}: ${code} ${message}`)
    // Working on the JSON text changes the flag at every depth, in the head as well as in all
    // lines.
    return ask(request, JSON.parse(sent.replaceAll(denied, given)))
  }

  // Adds a bill, or corrects it when the head has an id, and returns what the server replied in
  // the same shape. The result can therefore go straight into run or into save again.
  async function save(kind: number, { head, lines, parts }: Entered): Promise<Entered> {
    const { page, list, commands, posts, sendsChanges } = roads[kind]
    const flags = JSON.stringify(commands).includes('negativeInventory') ? short : {}
    const listed = head.id && sendsChanges ? { updateList: lines } : { [list]: lines }
    // The order of the spreads matters. The flags come after the head, so a consent that was read
    // back is reset to '0', and the lines come last, so they replace an old list of the same name
    // in the head.
    const whole = { isReplacementOrder: '1', ...head, ...flags, ...listed }
    const request = head.id
      ? `${posts ? 'POST' : 'PUT'} ${billKinds[kind].path}/edit`
      : `POST ${billKinds[kind].path}/add`
    // With a page name the head is nested beside the parts, otherwise its fields lie directly in
    // the request and win over parts of the same name.
    const reply = await ask(request, { extendFields: [], ...parts, ...(page ? { [page]: whole } : whole) })
    // The head is either the reply itself or the first of its values that has a list of lines.
    // listIn passes over the payment list, since the payment page would otherwise pass for a head.
    const read = [reply, ...Object.values(reply)].find(listIn)!
    // A nested reply is kept whole as the parts, so a correction sends back everything that was
    // read. save then lays the changed head over the page of the same name.
    return { head: read, lines: listIn(read)!, parts: read === reply ? {} : reply }
  }

  // The requests go out one after another, each awaited, because an action may build on the one
  // before. A command that the kind does not offer throws here, so callers look into commands
  // first.
  async function run(kind: number, command: number, { head: { id } }: Entered) {
    for (const [action, parameters] of Object.entries(roads[kind].commands[command]))
      await ask(`GET ${billKinds[kind].path}/${action}`, { id, ...parameters })
  }

  // Returns the bill as it was read before the audit. Its lines have the ids that another bill
  // needs to call them in.
  async function audited(kind: number, entered: Entered) {
    const saved = await save(kind, entered)
    await run(kind, audit, saved)
    return saved
  }

  return { ask, save, run, audited }
}
type Shop = ReturnType<typeof openShop>

/**
 * What is called in is the line, not the bill: callDocumentId takes the id of the line. Spread
 * over a copy of that line, this also replaces the copy's own id.
 */
const calling = (kind: number, { id }: Sent) => ({ id: '', callDocumentId: id, callDocumentType: String(kind) })

/** Another bill calls this one in twice, and is taken back. */
const calledInTwice =
  (kind: number, caller: number, head: Sent): Road['since'] =>
  async ({ audited, run }, { lines }) => {
    // The copies keep the full number, so an order for 10 boards is called in for 10 twice, 20 in
    // all.
    const called = { head, lines: lines.map((line) => ({ ...line, ...calling(kind, line) })) }
    // Both callers are audited before either is reversed, so for a while the two calls stand
    // together.
    const callers = [await audited(caller, called), await audited(caller, called)]
    for (const one of callers) await run(caller, reverse, one)
  }

/** More of the last goods is sold than there is, and below cost. */
const sold: Road['since'] = async ({ audited }, { lines }) => {
  // The test starts with 100 boards at 10 and 20 shelves at 30, so 500 at a price of 5 is too many
  // and too cheap for either. This sale is not taken back, so the bill under test is reversed
  // while it stands.
  await audited(t.delivery, { head: sale(6), lines: [priced(lines.at(-1)!.goodsId, 500, 5)] })
}

/**
 * `more` is spread last and can replace the defaults, as byCarrier does with expressStatus. The
 * same holds for sale.
 */
const purchase = (buyType: number, more: Sent = {}) => ({
  buyType,
  hmxCompanyId: partner,
  hmxStorehouseId: '1',
  putTime: today,
  expressStatus: '1',
  ...more,
})
const sale = (orderType: number, more: Sent = {}) => ({
  orderType,
  hmxCompanyId: partner,
  hmxOutStorehouseId: '1',
  outTime: today,
  expressStatus: '1',
  ...more,
})
/**
 * The deposit of 30 goes with paid(-30) in the roads that use this head, so the two have to change
 * together.
 */
const order = { hmxCompanyId: partner, hmxStorehouseId: '1', orderTime: today, depositPrice: 30 }
/** The money that is paid with a bill. That of a deposit is negative. */
const paid = (price: number) => ({ collectionPayPage: { hmxCollectionPayInfoList: [{ bankId: '1', price }] } })
const byCarrier = {
  hmxExpressId: carrier,
  expressStatus: '0',
  expressPayStatus: '2',
  expressPrice: 8,
  expressPayPrice: 30,
}

/**
 * Unaudit carries only allowZeroCost. A refusal for short stock at that stage has no flag to turn
 * and fails the test.
 */
const purchases = { page: 'buyOrderPage', list: 'hmxBuyOrderInfoList', commands: byCode(both, free) }
const sales = {
  page: 'saleStorehouseOrderPage',
  list: 'hmxSaleStorehouseOrderInfoList',
  commands: byCode(both, {}),
}
/**
 * Has to be spread after purchases or sales, because its commands replace theirs and let unaudit
 * consent to negative stock too.
 */
const otherMoves = { commands: byCode(both, both), postscript: 'updatePostScript' }
const fees = { list: 'hmxGeneralCostOrderInfoList', commands: byCode({}) }

/** Settles all that the partner or the carrier owes for a bill of trade, or is owed. */
const settlement = (orderType: number, type: string, trade: number, head: Sent): Road => ({
  page: 'hmxSettlementOrderPage',
  list: 'hmxSettlementOrderInfoList',
  commands: settling,
  posts: true,
  // Audits a bill of trade first, so that something is open, then asks the server for the open
  // items and settles them in full.
  async enter({ ask, audited }) {
    await audited(trade, { head, lines: [priced(board, 5, 20)] })
    // Only heads built with byCarrier name a carrier, and that decides which query is asked and
    // for whom.
    const [action, party] = head.hmxExpressId
      ? ['queryExpressDsDfInfo', { companyType: '1', expressId: carrier, type }]
      : ['querySettlementOrderInfo', { companyType: '2', hmxCompanyId: partner }]
    const request = `POST ${billKinds[orderType].path}/${action}`
    const open = (await ask(request, { settlementTypeId: type, sysUserId: '', ...party })) as Sent[]
    const lines = open.map((one) => ({ ...one, thisPrice: one.surplusPrice, check: true }))
    // The payment has to equal the sum of the lines: remainders of 100 and 8 give 108.
    // surplusPrice must be a number, as a string would be appended to the 0.
    const price = lines.reduce((sum, { thisPrice }) => sum + thisPrice, 0)
    return {
      head: { orderType, settlementTypeId: type, hmxCompanyId: '1', collectionTime: today, discountPrice: 0 },
      lines,
      parts: paid(price),
    }
  },
})

/**
 * The empty postscript makes the test skip that step for these kinds, while unaudit is still
 * offered.
 */
const balance = (type: object, line: object): Road => ({
  list: 'infoList',
  commands: byName({}, {}),
  postscript: '',
  enter: { head: { remark: '更正', commitTime: today, ...type }, lines: [line] },
})
const funds = (billType: string) => balance({ billType, accountId: '1' }, { changeTypeName: '更正', changeMoney: 5 })
const debts = (orderType: string) => balance({ orderType, companyId: partner }, { feeTypeName: '更正', feeMoney: 5 })

/**
 * The keys are bill types, and the first test looks up every entry of billKinds here, so a new
 * kind needs a road. settlement, calledInTwice and the other helpers run while this table is built
 * and must be defined above it. openShop may refer to it earlier because its functions run only in
 * tests.
 */
const roads: Record<number, Road> = {
  [t.purchaseOrder]: {
    page: 'purchaseOrderPage',
    list: 'hmxPurchaseOrderInfoList',
    commands: byCode({}, {}),
    posts: true,
    enter: { head: order, lines: [priced(board, 10, 9)], parts: paid(-30) },
    since: calledInTwice(t.purchaseOrder, t.receipt, purchase(2)),
  },
  [t.receipt]: {
    ...purchases,
    enter: { head: purchase(2, { payPrice: 40 }), lines: [priced(board, 10, 9)], parts: paid(40) },
    since: sold,
  },
  [t.purchaseReturn]: {
    ...purchases,
    async enter({ audited }) {
      const { lines } = await audited(t.receipt, { head: purchase(2), lines: [priced(board, 10, 9)] })
      return { head: purchase(3), lines: [{ ...lines[0], ...calling(t.receipt, lines[0]) }] }
    },
    since: sold,
  },
  [t.purchaseExchange]: {
    ...purchases,
    enter: {
      head: purchase(4, { hmxOutStorehouseId: '1' }),
      lines: [priced(board, 3, 10, { status: '2' }), priced(shelf, 1, 30, { status: '1' })],
    },
    since: sold,
  },
  [t.salesOrder]: {
    page: 'saleOrderPage',
    list: 'hmxSaleOrderInfoList',
    commands: byCode({}, {}),
    posts: true,
    enter: { head: order, lines: [priced(board, 10, 20)], parts: paid(-30) },
    since: calledInTwice(t.salesOrder, t.delivery, sale(6)),
  },
  [t.delivery]: {
    ...sales,
    enter: { head: sale(6, { collectionPrice: 40 }), lines: [priced(board, 200, 5)], parts: paid(40) },
    since: calledInTwice(t.delivery, t.salesReturn, sale(7)),
  },
  [t.salesReturn]: { ...sales, enter: { head: sale(7), lines: [priced(board, 2, 20)] }, since: sold },
  [t.salesExchange]: {
    ...sales,
    enter: {
      head: sale(8, { hmxStorehouseId: '1' }),
      lines: [priced(shelf, 1, 50, { saleOrderType: '2' }), priced(board, 2, 20, { saleOrderType: '1' })],
    },
    since: sold,
  },
  [t.count]: {
    list: 'hmxCheckOrderInfoList',
    commands: counting,
    async enter({ save }) {
      // This delivery is saved but not audited, so it is still pending while the count runs.
      await save(t.delivery, { head: sale(6), lines: [priced(board, 5, 20)] })
      // The test has received 100 boards and 20 shelves, so the count finds 10 too few and 5 too
      // many, and both directions occur in one bill.
      return { head: { hmxStorehouseId: '1', checkTime: today }, lines: [plain(board, 90), plain(shelf, 25)] }
    },
  },
  [t.loss]: {
    list: 'hmxHmxProfitLossOrderInfoList',
    commands: byName(both, {}),
    postscript: 'updatePostScript',
    async enter({ audited }) {
      const { lines } = await audited(t.salesReturn, { head: sale(7), lines: [priced(board, 2, 20)] })
      // The loss calls in the line of the sales return, with 20 as cost instead of the 10 that
      // plain sets.
      const lost = plain(board, 2, { costPrice: 20, ...calling(t.salesReturn, lines[0]) })
      return { head: { billOrderType: '10', hmxStorehouseId: '1', commitTime: today }, lines: [lost] }
    },
  },
  [t.overflow]: {
    list: 'hmxHmxProfitLossOrderInfoList',
    commands: byName(both, free),
    postscript: 'updatePostScript',
    sendsChanges: true,
    enter: { head: { billOrderType: '11', hmxStorehouseId: '1', commitTime: today }, lines: [plain(board, 3)] },
    since: sold,
  },
  [t.transfer]: {
    list: 'hmxAllotOrderInfoList',
    commands: byName(both, free),
    postscript: 'updatePostScript',
    enter: {
      head: { hmxCStorehouseId: '2', hmxRStorehouseId: '1', commitType: '1', commitTime: today },
      lines: [plain(board, 4, { allotPrice: '10.00', allotAllprice: '40.00' })],
    },
    since: sold,
  },
  [t.costAdjustment]: {
    list: 'hmxAdjustOrderInfoList',
    commands: byName({}, {}),
    postscript: 'updatePostScript',
    sendsChanges: true,
    enter: {
      head: { billOrderType: '2', hmxStorehouseId: '1', commitTime: today },
      lines: [plain(board, 0, { newPrice: 12, oldPrice: '10.00', updateNumber: '100.00' })],
    },
    since: sold,
  },
  [t.collection]: settlement(14, '1', t.delivery, sale(6)),
  [t.payment]: settlement(15, '4', t.receipt, purchase(2)),
  [t.fundsRaised]: funds('19'),
  [t.fundsLowered]: funds('20'),
  [t.receivableRaised]: debts('21'),
  [t.receivableLowered]: debts('22'),
  [t.payableRaised]: debts('23'),
  [t.payableLowered]: debts('24'),
  [t.otherIn]: {
    ...purchases,
    ...otherMoves,
    enter: { head: purchase(25, { hmxInType: '1' }), lines: [priced(board, 5, 10)] },
    since: sold,
  },
  [t.otherOut]: {
    ...sales,
    ...otherMoves,
    enter: { head: sale(26, { hmxOutType: '2' }), lines: [priced(board, 5, 10)] },
    since: calledInTwice(t.otherOut, t.otherIn, purchase(25, { hmxInType: '1' })),
  },
  [t.expense]: {
    ...fees,
    enter: {
      head: { orderType: '27', hmxCompanyId: partner, bankId: '1', payTime: today, rebatePrice: '0' },
      lines: [{ costNameId: '1', price: 12 }],
    },
  },
  [t.income]: {
    ...fees,
    enter: {
      head: { orderType: '28', bankId: '1', payTime: today, rebatePrice: '0' },
      lines: [{ costNameId: '2', price: 12 }],
    },
  },
  [t.carrierCollection]: settlement(29, '7', t.delivery, sale(6, byCarrier)),
  [t.carrierPayment]: settlement(30, '8', t.receipt, purchase(2, byCarrier)),
  [t.freight]: settlement(31, '9', t.delivery, sale(6, byCarrier)),
  [t.accountTransfer]: {
    list: 'hmxTransferOrderInfoList',
    commands: byCode({}, undefined, 'status'),
    enter: {
      head: { isSupplement: '1', outBankId: '1', outPrice: 50, commissionPrice: 1, transferDate: today },
      lines: [{ inBankId: '2', inPrice: 50 }],
    },
  },
  [t.disassembly]: {
    list: 'hmxDisAssemblyOrderInfoList',
    commands: byName(both),
    enter: {
      head: { hmxCStorehouseId: '1', hmxRStorehouseId: '1', commitTime: today },
      lines: [priced(shelf, 1, 30, { commitGoodsType: '1' }), priced(board, 3, 10, { commitGoodsType: '2' })],
    },
    since: sold,
  },
  [t.plan]: {
    page: 'productionPlanPage',
    list: 'hmxProductionPlanInfoList',
    commands: byCode({}, {}),
    posts: true,
    enter: { head: order, lines: [priced(shelf, 2, 50)], parts: paid(-30) },
    since: calledInTwice(t.plan, t.finishedGoods, { hmxStorehouseId: '1', putTime: today }),
  },
  [t.picking]: {
    list: 'hmxClaimMaterialOrderInfoList',
    commands: byCode(both, free),
    enter: {
      head: { hmxOutStorehouseId: '1', outTime: today },
      lines: [priced(board, 6, 10, { claimMaterialType: 2 })],
    },
    since: calledInTwice(t.picking, t.materialReturn, { hmxStorehouseId: '1', inStorehouseDate: today }),
  },
  [t.materialReturn]: {
    list: 'returnedMaterialOrderInfoList',
    commands: byCode(free, free),
    postscript: '',
    enter: { head: { hmxStorehouseId: '1', inStorehouseDate: today }, lines: [priced(board, 1, 10)] },
  },
  [t.finishedGoods]: {
    page: 'productReceivePage',
    list: 'hmxProductReceiveInfoList',
    commands: byCode(both, free),
    async enter({ audited }) {
      // One picking holds the product, type 1, and its material, type 2. The values agree: 2
      // shelves at 30 and 6 boards at 10 both make 60.
      const lines = [priced(shelf, 2, 30, { claimMaterialType: 1 }), priced(board, 6, 10, { claimMaterialType: 2 })]
      await audited(t.picking, { head: { hmxOutStorehouseId: '1', outTime: today }, lines })
      return { head: { hmxStorehouseId: '1', putTime: today }, lines: [priced(shelf, 2, 50)] }
    },
    since: sold,
  },
  [t.serialAdjustment]: {
    list: 'hmxSerialNumberAdjustOrderInfoList',
    commands: byCode({}, {}),
    async enter({ ask }) {
      const request = 'GET /hmxserialnumber/hmxSerialNumber/listSerailNumber'
      // The drill received at the start has the one serial number S1, so the first entry is the
      // one to rename.
      const [{ id }] = (await ask(request, { goodsId: drill, hmxStorehouseId: '1' })) as Sent[]
      const renamed = { serialNumberId: id, beforeSerialNumberOne: 'S1', afterSerialNumberOne: 'S2' }
      return { head: { hmxStorehouseId: '1', adjustDate: today }, lines: [plain(drill, 1, renamed)] }
    },
  },
}

test.each(Object.values(billKinds))(
  '$name is entered and taken back with basic fields only',
  async ({ type, path }) => {
    const { ask, save, run, audited } = openShop()
    const numbered = { serialNumberList: [{ hmxSerialNumber1: 'S1' }] }
    // The opening stock has to be there before enter runs, since some roads already sell, pick or
    // look up a serial number in it.
    const lines = [priced(board, 100, 10), priced(shelf, 20, 30), priced(drill, 1, 90, numbered)]
    await audited(t.receipt, { head: purchase(2), lines })

    const { enter, since, commands, postscript = 'addPostScript' } = roads[type]
    const entered = typeof enter === 'function' ? await enter({ ask, save, run, audited }) : enter
    // A first bill is saved only to be cancelled. The next line enters the same data anew, which
    // works because save copies and does not change what it is given.
    await run(type, cancel, await save(type, entered))
    // The inner save adds the bill. The outer one gets a head with an id and so corrects it with
    // what was just read.
    let bill = await save(type, await save(type, entered))
    await run(type, audit, bill)
    if (commands[unaudit]) {
      const { id } = bill.head
      if (postscript) await ask(`GET ${path}/${postscript}`, { id, orderId: id, postscript: '已送' })
      await run(type, unaudit, bill)
      // Between the two audits the bill is corrected once more, with the head and lines read
      // before the first audit.
      bill = await save(type, bill)
      await run(type, audit, bill)
    }
    await since?.({ ask, save, run, audited }, bill)
    if (commands[reverse]) await run(type, reverse, bill)
    // Checked at the end, after all postings and reversals, so a trace left by any stage would
    // show here.
    expect(findLedgerFaults()).toEqual([])
  },
)

test('a price that such a client corrects is the cost of a product, though the page has proposed the first one', async () => {
  const { save, run } = openShop()
  goods.change(shelf, { goodsManyNorms: [{ id: '1', unit: '1个', scale: 1, retailPrice: 50 }] })
  const proposed = { head: { hmxStorehouseId: '1', putTime: today }, lines: [priced(shelf, 1, 50)] }
  const { head, lines, parts } = await save(t.finishedGoods, proposed)
  // The copy keeps the line's id and whatever else the server added, while priced overwrites every
  // price field it knows with 42. Fields it does not know stay as read.
  const corrected = await save(t.finishedGoods, { head, lines: [{ ...lines[0], ...priced(shelf, 1, 42) }], parts })
  await run(t.finishedGoods, audit, corrected)
  // An array in toMatchObject must match in length too, so exactly one move may be booked, at 42
  // and not at 50.
  expect(bookedMoves(head.id)).toMatchObject([{ value: toUnits(42) }])
})

// The pages of trade send the ids of the chosen serial numbers, others the numbers. What they do not change stays as read.
test.each([
  [t.delivery, 'serialNumberId'],
  [t.loss, 'serialNumberList'],
  [t.transfer, 'serialNumberList'],
  [t.disassembly, 'serialNumberList'],
])('kind %s takes out the serial number that is chosen last, which its page sends as %s', async (kind, changed) => {
  const { save, run, audited } = openShop()
  const serialNumberList = ['S1', 'S2'].map((hmxSerialNumber1) => ({ hmxSerialNumber1 }))
  await audited(t.receipt, { head: purchase(2), lines: [priced(drill, 2, 90, { serialNumberList })] })
  const [first, second] = serialsIn(drill, '1')
  const sent = (serial: typeof first) => ({ serialNumberId: serial.id, serialNumberList: [serial] })
  // Fields of both line shapes are merged so that one line serves all four kinds. Where the two
  // share a name, plain wins.
  const line = { ...priced(drill, 1, 90), ...plain(drill, 1), ...sent(first), commitGoodsType: '1' }
  // A disassembly also needs a line for what comes out of it, here a board of type '2'.
  const part = kind === t.disassembly ? [priced(board, 1, 90, { commitGoodsType: '2' })] : []
  const heads: Record<number, Sent> = {
    [t.delivery]: sale(6),
    [t.loss]: { billOrderType: '10', hmxStorehouseId: '1' },
    [t.transfer]: { hmxCStorehouseId: '1', hmxRStorehouseId: '2', commitType: '1' },
    [t.disassembly]: { hmxCStorehouseId: '1', hmxRStorehouseId: '1' },
  }
  const { lines, ...saved } = await save(kind, { head: heads[kind], lines: [line, ...part] })
  // Only the field named by `changed` moves to S2. The other one is sent as it was read, so the
  // two can contradict each other, and the changed one has to win.
  const chosen = { [changed]: sent(second)[changed as keyof ReturnType<typeof sent>] }
  const corrected = lines.map((one) => (one.goodsId === drill ? { ...one, ...chosen } : one))
  await run(kind, audit, await save(kind, { ...saved, lines: corrected }))
  // Exactly one serial number may remain in storehouse 1. If the bill had followed the field left
  // as read, S1 would have gone and S2 stayed.
  expect(serialsIn(drill, '1')).toMatchObject([{ hmxSerialNumber1: 'S1' }])
})
