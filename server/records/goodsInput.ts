/*
 * Maps the names of goods fields to readers that check a sent value and convert it into the form
 * to be stored. `goodsSaving` lays the results over the stored goods, so the keys must match those
 * of the record, and a field that was not sent keeps its stored value. Rows of units and stock
 * limits are read by nested tables of the same kind.
 */
import { goodsState } from '@rules/states'
import { hiddenFigure } from '@rules/exact'
import { nature, natures, seasons, specialFunction, styles } from '@rules/goods/choices'
import { field, type Field } from '../core/input'
import { attributes, dictionaryWords } from './attributes'
import { goodsCategories } from './goods'
import { extensionTexts, textFields } from './masters'
import { warehouses } from './warehouses'

/** Describes the fields of a goods in requests, for reading and checking them. */

const choice = (label: string, choices: { value: string }[], fallback = '') =>
  field.oneOf(
    label,
    choices.map(({ value }) => value),
    fallback,
  )

const price = (label: string) => field.optional(field.figure(label))

/** Reads ids of colours or sizes, and joins them by commas. */
const attributeIds =
  (label: string): Field<string> =>
  (sent) =>
    [
      ...new Set(
        field
          .list(
            label,
            field.found(label, attributes),
          )(sent)
          .map(({ id }) => id),
      ),
    ].join()

export const priceFields = {
  retailPrice: price('零售价'),
  presetPriceOne: price('预设售价1'),
  presetPriceTwo: price('预设售价2'),
  // The placeholder for a cost that the member may not see counts as no price instead of being
  // read as a figure. `keepPurchasePrices` then fills in the price for such members.
  presetBidPrice: (sent: unknown) => price('预设进价')(sent === hiddenFigure ? undefined : sent),
  discountRatioOne: price('折扣1'),
  discountRatioTwo: price('折扣2'),
}

const unit = {
  ...textFields({ id: '单位', unit: '单位', barCode: '条形码', specs: '规格' }),
  ...priceFields,
  scale: field.figure('换算比例'),
}

/**
 * The position decides: the first row is the basic unit and gets the scale 1, whatever was sent.
 * Rows with the scales 5 and 12 become 1 and 12. Saving also takes the first row for `baseUnit`,
 * so the order must be kept.
 */
const units = (sent: unknown) =>
  field
    .list(
      '单位',
      field.record('单位', unit),
      50,
    )(sent)
    .map((row, index) =>
      index
        ? ({ ...row, unitType: '辅助单位', isDefault: '0' } as const)
        : ({ ...row, unitType: '基本单位', isDefault: '1', scale: 1 } as const),
    )

/**
 * A row without a warehouse holds the limits for the total stock. Either limit may be missing.
 */
const warning = {
  id: field.text('库存预警'),
  hmxStorehouseId: field.id('预警仓库', warehouses),
  miniStock: field.optional(field.figure('库存下限')),
  highStock: field.optional(field.figure('库存上限')),
}

export const goodsExtensions = extensionTexts('extendField')

export const goodsFields = {
  ...textFields({ goodsName: '商品名称', goodsNumber: '商品编码', pinyinCode: '拼音码', defaultUnit: '默认单位' }),
  ...textFields({ productionAddress: '产地', goodsRemark: '备注' }),
  ...goodsExtensions,
  goodsImg: field.text('商品图片', 5000),
  goodsNatureId: choice('商品性质', natures, nature.goods),
  hmxGoodsTypeId: field.id('商品类别', goodsCategories),
  disabledStatus: field.oneOf('状态', [goodsState.on, goodsState.off], goodsState.on),
  goodsManyNorms: units,
  goodsWarnings: field.list('库存预警', field.record('库存预警', warning)),
  priceStatus: field.flag('价格'),
  multiPriceStatus: field.flag('多单位'),
  stockWarningStatus: field.flag('库存预警'),
  multiStockWarningStatus: field.flag('分仓库预警'),
  // Sorting gives the same choice the same text in whatever order it was sent.
  // `refuseChangedCounting` compares these texts, and would otherwise refuse to save a goods in
  // use whose functions merely came in another order.
  specialFunctionType: (sent: unknown) =>
    field
      .list(
        '特殊功能',
        field.oneOf('特殊功能', Object.values(specialFunction)),
        2,
      )(sent)
      .sort()
      .join(),
  specialFunctionColorId: attributeIds('颜色'),
  specialFunctionSizeId: attributeIds('尺码'),
  colorSizeBrand: field.id('商品品牌', dictionaryWords),
  colorSizeMaterial: field.id('商品材质', dictionaryWords),
  colorSizeWaveRange: field.id('波段', dictionaryWords),
  colorSizeStandard: field.id('执行标准', dictionaryWords),
  colorSizeSafety: field.id('安全类别', dictionaryWords),
  colorSizeRank: field.id('等级', dictionaryWords),
  colorSizeSeason: choice('季节', seasons),
  colorSizeStyle: choice('款式', styles),
  colorSizeLaunchDate: field.day('上市日期'),
}
