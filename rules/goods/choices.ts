/** Codes of the choice fields of a goods, with the labels that the user sees. */

const choices = (texts: string[]) => texts.map((text, index) => ({ value: String(index + 1), text }))

export const natures = choices(['商品', '商品(服务、劳务)', '商品（无成本）'])
export const seasons = choices(['春', '夏', '秋', '冬'])
export const styles = choices(['通用款', '男款', '女款'])
/** Codes of `natures`. Services have no stock. */
export const nature = { goods: '1', service: '2', costless: '3' }
export const stockedNatures = [nature.goods, nature.costless]

/** Codes in `specialFunctionType`: the stock of the goods is kept by colour and size, or by serial number. */
export const specialFunction = { colorSize: '1', serialNumbers: '2' }

/** The value of the field `doOrder` of a goods that occurs in a bill. */
export const usedInBills = '1'

export const costMethod = '移动加权平均法'
