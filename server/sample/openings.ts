import { nature } from '@rules/goods/choices'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import { goods, type StoredGoods } from '../records/goods'
import { list } from '../core/api'
import { openingLineFields, saveOpeningBill } from '../records/openingStock'
import { moneyAccounts } from '../records/moneyAccounts'
import { partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { read } from '../core/input'

/** The opening balances of the sample business: accounts, receivables, payables and stock. */

const accountBalances: Record<string, number> = {
  门店现金: 3260.5,
  对公基本户: 186420,
  货款专户: 52000,
  扫码收款: 4815.3,
}

/** The opening receivables and payables of partners. */
const openingDebts: Record<string, [receivable: number, payable: number]> = {
  福满园五金店: [860, 0],
  宏图装饰工程公司: [7450.5, 0],
  安居物业管理处: [2380, 0],
  萧山五金批发部: [18600, 0],
  绍兴鑫达商贸: [12300, 0],
  湖州恒通贸易: [3200, 4100],
  永康利民工具厂: [0, 24800],
  海宁紧固件厂: [0, 9650],
}

/**
 * For each warehouse: the stock in per cent of the upper limit, and which goods it has, by the beginning of their
 * numbers.
 */
const stocks: Record<string, [percentage: number, goods: RegExp]> = {
  文三路主仓: [50, /^/],
  城北分仓: [30, /^(GC|FM|YQ)/],
  门店货架: [8, /^(GJ|LJ|KG|GY|SJ)/],
  滨江工地周转仓: [10, /^(ST|FH|ZT)/],
}

/** The stock of a goods, equally divided among its colours and sizes, or with serial numbers. */
function stockOf(record: StoredGoods, minimum: number, warehouseCode: string) {
  const { goodsNumber, specialFunctionColorId, specialFunctionSizeId } = record
  const colors = hasColorSize(record) ? list(specialFunctionColorId) : []
  const cells = colors.flatMap((colorId) => list(specialFunctionSizeId).map((sizeId) => ({ colorId, sizeId })))
  const perCell = Math.ceil(minimum / (cells.length || 1))
  const number = perCell * (cells.length || 1)
  const serialCount = hasSerialNumbers(record) ? number : 0
  return {
    number,
    costPrice: record.goodsManyNorms[0].presetBidPrice,
    attributeOrderInfoRequest: cells.map((cell) => ({ ...cell, number: perCell })),
    serialNumberList: Array.from({ length: serialCount }, (_, index) => ({
      hmxSerialNumber1: `${goodsNumber}${warehouseCode}${String(index + 1).padStart(3, '0')}`,
    })),
  }
}

/** Requires the goods, partners and accounts, and an account book that is not open yet. */
export function sampleOpenings(putTime: string): void {
  for (const [bankName, initialBalance] of Object.entries(accountBalances)) {
    const account = moneyAccounts.find().find((record) => record.bankName === bankName)!
    moneyAccounts.change(account.id, { initialBalance })
  }
  for (const [companyName, [beginReceivable, beginPayable]] of Object.entries(openingDebts))
    partners.change(partners.first({ companyName })!.id, { beginReceivable, beginPayable })

  const allGoods = (goods.find() as StoredGoods[]).filter(({ goodsNatureId }) => goodsNatureId === nature.goods)
  for (const [storehouseName, [percentage, numberPattern]] of Object.entries(stocks)) {
    const { id: hmxStorehouseId, storehouseCode } = warehouses.first({ storehouseName })!
    const lines = allGoods
      .filter(({ goodsNumber }) => numberPattern.test(goodsNumber!))
      .map((record, index) => {
        // Varies the stock from goods to goods.
        const share = (percentage * (60 + ((index * 37) % 80))) / 10_000
        const minimum = Math.max(1, Math.round(Number(record.goodsWarnings[0].highStock) * share))
        return { goods: record, ...read(openingLineFields, stockOf(record, minimum, String(storehouseCode))) }
      })
    const head = { hmxStorehouseId, putTime, isReplacementOrder: 1, remark: '', postscript: '' }
    saveOpeningBill(head, lines, true)
  }
}
