/** Coded fields of a goods with the texts that users know them by. */

const choices = (texts: string[]) => texts.map((text, index) => ({ value: String(index + 1), text }))

export const natures = choices(['商品', '商品(服务、劳务)', '商品（无成本）'])
export const seasons = choices(['春', '夏', '秋', '冬'])
export const styles = choices(['通用款', '男款', '女款'])
/** The codes of the natures. Services lie in no warehouse. */
export const nature = { goods: '1', service: '2', costless: '3' }
export const stockedNatures = [nature.goods, nature.costless]

/** How a goods is counted where a plain quantity is not enough. */
export const specialFunction = { colorSize: '1', serialNumbers: '2' }

/** What `doOrder` says once a bill has used the goods. */
export const usedInBills = '1'

export const costMethod = '移动加权平均法'
