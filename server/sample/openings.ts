import { nature } from '@rules/goods/choices'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import { goods, type StoredGoods } from '../records/goods'
import { list } from '../core/api'
import { openingLineFields, saveOpeningBill } from '../records/openingStock'
import { moneyAccounts } from '../records/moneyAccounts'
import { partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { read } from '../core/input'

/** What the business had when it began to keep its books here. */

const balances: Record<string, number> = { 门店现金: 3260.5, 对公基本户: 186420, 货款专户: 52000, 扫码收款: 4815.3 }

/** What partners owed, and what was owed to them. */
const debts: Record<string, [receivable: number, payable: number]> = {
  福满园五金店: [860, 0],
  宏图装饰工程公司: [7450.5, 0],
  安居物业管理处: [2380, 0],
  萧山五金批发部: [18600, 0],
  绍兴鑫达商贸: [12300, 0],
  湖州恒通贸易: [3200, 4100],
  永康利民工具厂: [0, 24800],
  海宁紧固件厂: [0, 9650],
}

/** How full the shelves of each warehouse are, in per cent, and with what the numbers of its goods begin. */
const shelves: Record<string, [full: number, goods: RegExp]> = {
  文三路主仓: [50, /^/],
  城北分仓: [30, /^(GC|FM|YQ)/],
  门店货架: [8, /^(GJ|LJ|KG|GY|SJ)/],
  滨江工地周转仓: [10, /^(ST|FH|ZT)/],
}

/** As much of every colour and size, or as many serial numbers, as the goods needs. */
function stockOf(record: StoredGoods, wanted: number, place: string) {
  const { goodsNumber, specialFunctionColorId, specialFunctionSizeId } = record
  const colors = hasColorSize(record) ? list(specialFunctionColorId) : []
  const cells = colors.flatMap((colorId) => list(specialFunctionSizeId).map((sizeId) => ({ colorId, sizeId })))
  const each = Math.ceil(wanted / (cells.length || 1))
  const number = each * (cells.length || 1)
  const numbered = hasSerialNumbers(record) ? number : 0
  return {
    number,
    costPrice: record.goodsManyNorms[0].presetBidPrice,
    attributeOrderInfoRequest: cells.map((cell) => ({ ...cell, number: each })),
    serialNumberList: Array.from({ length: numbered }, (_, index) => ({
      hmxSerialNumber1: `${goodsNumber}${place}${String(index + 1).padStart(3, '0')}`,
    })),
  }
}

/** Needs the goods, partners and accounts, and an account book that is not open yet. */
export function sampleOpenings(putTime: string): void {
  for (const [bankName, initialBalance] of Object.entries(balances)) {
    const account = moneyAccounts.find().find((record) => record.bankName === bankName)!
    moneyAccounts.change(account.id, { initialBalance })
  }
  for (const [companyName, [beginReceivable, beginPayable]] of Object.entries(debts))
    partners.change(partners.first({ companyName })!.id, { beginReceivable, beginPayable })

  const wares = (goods.find() as StoredGoods[]).filter(({ goodsNatureId }) => goodsNatureId === nature.goods)
  for (const [storehouseName, [full, numbers]] of Object.entries(shelves)) {
    const { id: hmxStorehouseId, storehouseCode } = warehouses.first({ storehouseName })!
    const lines = wares
      .filter(({ goodsNumber }) => numbers.test(goodsNumber!))
      .map((record, index) => {
        // Some shelves are fuller than others.
        const part = (full * (60 + ((index * 37) % 80))) / 10_000
        const wanted = Math.max(1, Math.round(Number(record.goodsWarnings[0].highStock) * part))
        return { goods: record, ...read(openingLineFields, stockOf(record, wanted, String(storehouseCode))) }
      })
    const head = { hmxStorehouseId, putTime, isReplacementOrder: 1, remark: '', postscript: '' }
    saveOpeningBill(head, lines, true)
  }
}
