/*
 * Turns a goods into the cards of its details page. `factsOf` starts with two cards that are
 * always there and adds those for further units, colours and sizes, stock warnings and opening
 * stock if the goods has them. The other functions each supply the facts or the card for one part,
 * and `prices` serves the basic unit as well as the further ones. The right to see costs is read
 * while the facts are built, so cards built before do not follow a later change.
 */
import { hiddenFigure } from '@rules/exact'
import { seesCosts } from '@/common/utils/permissions'
import { formatUnitPrice } from '@/common/utils/numbers'
import { titleOf, type ExtensionColumn } from './extension'
import { hasColorSize } from '@rules/goods/record'
import type { Goods, GoodsUnit, OpeningStock, StockWarning } from '@rules/goods/types'

/** The cards of the goods details page. A fact is a value with its title. */

export type Fact = [title: string, value: unknown]

interface FactCard {
  title: string
  note?: string
  facts: Fact[]
  /** The same facts about several units or warehouses. */
  each?: { title?: string; tabs: { name: string; facts: Fact[] }[] }
}

/**
 * Without the right to see costs, the purchase price keeps its title but shows `hiddenFigure`
 * instead of the figure.
 */
const prices = (unit: GoodsUnit): Fact[] => [
  ['零售价', formatUnitPrice(unit.retailPrice)],
  ['预设售价一', formatUnitPrice(unit.presetPriceOne)],
  ['预设售价二', formatUnitPrice(unit.presetPriceTwo)],
  ['预设进价', seesCosts() ? formatUnitPrice(unit.presetBidPrice) : hiddenFigure],
  ['预设折扣一', unit.discountRatioOne],
  ['预设折扣二', unit.discountRatioTwo],
]

const limits = ({ miniStock, highStock }: StockWarning): Fact[] => [
  ['最低库存', miniStock],
  ['最高库存', highStock],
]

/**
 * A quantity of 20 in the unit 箱 becomes “20 箱”. An empty or missing quantity, or the number 0, is
 * passed on without a unit.
 */
const opening = (row: OpeningStock): Fact[] => [
  ['仓库名称', row.storehouseId_dictText],
  // The quantity can be in another unit than the stock above.
  ['期初库存数', row.number && [row.number, row.unit].join(' ')],
  ['期初成本价', row.costPrice],
  ['期初总金额', row.stockPrice],
]

const colorsAndSizes = (goods: Goods): Fact[] => [
  ['颜色', goods.specialFunctionColorStr],
  ['尺码', goods.specialFunctionSizeStr],
  ['商品品牌', goods.colorSizeBrand_dictText],
  ['商品材质', goods.colorSizeMaterial_dictText],
  ['商品季节', goods.colorSizeSeason_dictText],
  ['波段', goods.colorSizeWaveRange_dictText],
  ['执行标准', goods.colorSizeStandard_dictText],
  ['安全类别', goods.colorSizeSafety_dictText],
  ['等级', goods.colorSizeRank_dictText],
  ['款式', goods.colorSizeStyle_dictText],
  ['上市日期', goods.colorSizeLaunchDate],
]

const basics = (goods: Goods, extensions: ExtensionColumn[]): Fact[] => [
  ['商品名称', goods.goodsName],
  ['商品编码', goods.goodsNumber],
  ['产地', goods.productionAddress],
  ['商品性质', goods.goodsNatureId_dictText],
  ['商品类别', goods.hmxGoodsTypeId_dictText],
  ['成本核算', goods.costCalculation_dictText],
  ...extensions.map((column): Fact => [titleOf(column), goods[column.props]]),
]

/**
 * The specification of the unit comes first, and that of the goods replaces it if it is empty.
 */
const baseUnit = (goods: Goods, base: GoodsUnit): Fact[] => [
  ['条形码', base.barCode],
  ['基本单位', base.unit],
  ['默认单位', goods.defaultUnit],
  ['规格', base.specs || goods.specs],
  ...prices(base),
]

/**
 * Expects the units without the basic one. A unit without a name is called by its position,
 * starting with 单位1.
 */
const unitsCard = (units: GoodsUnit[]): FactCard => ({
  title: '多单位及价格',
  facts: [],
  each: {
    tabs: units.map((unit, index) => ({
      name: unit.unit || `单位${index + 1}`,
      facts: [
        ['条形码', unit.barCode],
        ['辅助单位', unit.unit],
        ['换算比率', unit.scale],
        ['规格', unit.specs],
        ...prices(unit),
      ],
    })),
  },
})

/**
 * The order of the rows matters: the first holds the limits for all warehouses together, the
 * others those of single warehouses. The list must not be empty, since `limits` takes `total`
 * apart.
 */
const warningsCard = ([total, ...warnings]: StockWarning[]): FactCard => ({
  title: '库存预警',
  note: '总数量预警',
  facts: limits(total),
  each: {
    title: '分仓库预警',
    tabs: warnings.map((row, index) => ({
      name: row.hmxStorehouseName || `仓库${index + 1}`,
      facts: [['仓库名称', row.hmxStorehouseName], ...limits(row)],
    })),
  },
})

/**
 * Splits the rows like `warningsCard`: the first fills the card itself and the others become tabs,
 * so this list must not be empty either.
 */
const openingCard = ([first, ...others]: OpeningStock[]): FactCard => ({
  title: '期初库存',
  note: '期初开单后不可修改，后期可以通过调整单修改',
  facts: opening(first),
  each: {
    title: '分仓库期初',
    tabs: others.map((row, index) => ({ name: row.storehouseId_dictText || `仓库${index + 1}`, facts: opening(row) })),
  },
})

export function factsOf(goods: Goods, extensions: ExtensionColumn[]): FactCard[] {
  // The first unit is the basic one. There must be at least one, since `baseUnit` reads its fields
  // without a check.
  const [base, ...units] = goods.goodsManyNorms
  const cards: FactCard[] = [
    { title: '基本信息', facts: basics(goods, extensions) },
    { title: '基本单位价格', facts: baseUnit(goods, base) },
  ]
  if (units.length) cards.push(unitsCard(units))
  if (hasColorSize(goods)) cards.push({ title: '颜色尺码', facts: colorsAndSizes(goods) })
  if (goods.goodsWarnings?.length) cards.push(warningsCard(goods.goodsWarnings))
  if (goods.initialInventoryInfos?.length) cards.push(openingCard(goods.initialInventoryInfos))
  return cards
}
