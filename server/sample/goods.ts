/*
 * Turns a compact catalogue into goods categories and goods records. `goodsOf` splits each product
 * into one goods for each specification. `sampleGoods` first adds the categories, whose ids the
 * goods need, then builds all records with their numbers, stock limits and attribute ids, and last
 * works out the unit rows and passes each record to `addGoods`. The ids of colours, sizes and
 * words come from the caller, so they must exist beforehand.
 */
import { nature, specialFunction } from '@rules/goods/choices'
import { accMul, round } from '@rules/exact'
import { newStockWarning, newTotalWarning } from '@rules/goods/stock'
import type { GoodsUnit } from '@rules/goods/types'
import { newBaseUnit, derivePrices, newAuxiliaryUnit } from '@rules/goods/units'
import type { Call } from '../core/api'
import type { Stored } from '../core/collection'
import { goodsCategories } from '../records/goods'
import { addGoods } from '../records/goodsSaving'
import type { Master } from '../records/masters'
import { warehouses } from '../records/warehouses'

/** The goods of the sample business, a hardware wholesaler. */

interface ColorsAndSizes {
  /**
   * Names, not ids; `attributeFields` looks them up. The opening stock is divided among all
   * combinations of colour and size, so each added name means more cells.
   */
  colors: string[]
  sizes: string[]
  /**
   * This key and the next are also the field names on the goods record, where the word is replaced
   * by its id.
   */
  colorSizeMaterial: string
  colorSizeStandard?: string
}

/**
 * A product. `units` are the basic unit and larger ones with their size, as in "把/盒12/箱144". `specifications` are
 * separated by "|", each with the purchase price, as in "0.5kg 16.8".
 */
type Product = [name: string, units: string, specifications: string, colorsAndSizes?: ColorsAndSizes]

/**
 * A subcategory, whose values apply to all its goods. An optional field added here reaches each
 * goods record through `...more` unless `sampleGoods` takes it out.
 */
interface Category {
  /** The beginning of the goods' numbers. */
  code: string
  origin: string
  /** The stock limits of the main warehouse, in basic units. */
  limits?: [low: number, high: number]
  /**
   * Goods with colours and sizes get another value instead, as `attributeFields` is spread after
   * this one.
   */
  specialFunctionType?: string
  goodsNatureId?: string
  products: Product[]
}

/**
 * Each name must be in the `attributes` map, or its place in the saved list of ids stays empty.
 */
const gloveSizes = ['M', 'L', 'XL']
const clothingSizes = ['165', '170', '175', '180', '185']

/**
 * Top categories with their subcategories. The order counts: a specification put in the middle
 * moves the numbers of the goods after it in its subcategory, and the barcodes of all goods after
 * it in the catalogue. Each `code` may be used just once, since the numbers start again at 001 in
 * each subcategory. The table `stocks` in openings.ts also chooses the goods of a warehouse by
 * these codes.
 */
const catalogue: Record<string, Record<string, Category>> = {
  服务: {
    安装配送: {
      code: 'FW',
      origin: '',
      goodsNatureId: nature.service,
      products: [
        ['送货上门', '次', '市区 20|郊区 50'],
        ['灯具安装', '套', '30'],
        ['龙头更换', '次', '40'],
      ],
    },
  },
  工具: {
    手动工具: {
      code: 'GJ',
      origin: '浙江省永康市',
      limits: [12, 240],
      products: [
        ['十字螺丝刀', '把/盒12', 'PH0×75 3.6|PH1×75 4.2|PH1×100 4.6|PH2×100 5.2|PH2×150 6.1|PH3×150 7.8'],
        ['一字螺丝刀', '把/盒12', '3×75 3.4|5×75 4.1|6×100 5|6×150 5.9|8×200 8.2'],
        ['羊角锤', '把/箱24', '0.25kg 12.5|0.5kg 16.8|0.75kg 21'],
        ['橡皮锤', '把/箱24', '450g 9.5|680g 12'],
        ['活动扳手', '把/箱36', '150mm 13.5|200mm 18|250mm 24.5|300mm 33'],
        ['两用扳手', '把/箱60', '8mm 4.2|10mm 4.8|12mm 5.6|13mm 6|14mm 6.6|17mm 8.2|19mm 9.8'],
        ['内六角扳手套装', '套/箱60', '9件 16|加长9件 22.5'],
        ['钢丝钳', '把/箱48', '150mm 14|175mm 16.5|200mm 19'],
        ['尖嘴钳', '把/箱48', '150mm 13|200mm 17.5'],
        ['斜口钳', '把/箱48', '125mm 12|150mm 13.5|175mm 16'],
        ['管子钳', '把/箱12', '250mm 26|300mm 33|350mm 42|450mm 62'],
        ['美工刀', '把/盒24', '18mm 4.5|25mm 9'],
        ['玻璃胶枪', '把/箱30', '9寸 9.8|12寸 15'],
        ['塑料工具箱', '只/箱12', '14寸 24|17寸 33|19寸 42'],
      ],
    },
    电动工具: {
      code: 'DD',
      origin: '江苏省启东市',
      limits: [2, 20],
      specialFunctionType: specialFunction.serialNumbers,
      products: [
        ['充电电钻', '台', '12V 168|20V 265'],
        ['冲击钻', '台', '13mm 650W 158'],
        ['电锤', '台', '26mm 800W 298|28mm 1050W 385'],
        ['角磨机', '台', '100mm 720W 128|125mm 1010W 205'],
        ['电圆锯', '台', '185mm 1300W 335'],
        ['曲线锯', '台', '65mm 600W 198'],
        ['热风枪', '台', '1800W 92'],
        ['充电扳手', '台', '20V 320N·m 398'],
        ['型材切割机', '台', '355mm 2000W 520'],
        ['激光水平仪', '台', '2线 165|5线 320'],
      ],
    },
    量具: {
      code: 'LJ',
      origin: '浙江省宁波市',
      limits: [12, 200],
      products: [
        ['钢卷尺', '把/盒12', '3m 4.2|5m 6.8|7.5m 12.5|10m 18'],
        ['水平尺', '把/箱20', '400mm 14|600mm 18|1000mm 28'],
        ['游标卡尺', '把', '150mm 38|200mm 56'],
        ['测电笔', '支/盒20', '普通 2.5|数显 6.5'],
        ['数字万用表', '台', '手持式 48|高精度 96'],
      ],
    },
    钻头磨具: {
      code: 'ZT',
      origin: '江苏省丹阳市',
      limits: [50, 1000],
      products: [
        ['麻花钻头', '支/盒10', '3mm 0.9|4mm 1.2|5mm 1.6|6mm 2.1|8mm 3.4|10mm 5.2|12mm 7.6'],
        ['方柄电锤钻头', '支/盒10', '6×110 3.2|8×110 3.6|10×160 4.8|12×160 5.6|14×160 6.5'],
        ['树脂切割片', '片/盒25/箱400', '100×1.2 1.3|125×1.2 1.9|350×3 9.8'],
        ['砂纸', '张/包50', '80目 0.6|120目 0.6|240目 0.6|400目 0.7'],
        ['金属开孔器', '只', '20mm 6|25mm 7|32mm 8.5|50mm 13'],
      ],
    },
  },
  紧固件: {
    螺丝螺栓: {
      code: 'LS',
      origin: '浙江省海宁市',
      limits: [20, 400],
      products: [
        ['十字沉头自攻螺丝', '盒/箱20', '3.5×16 6.5|3.5×25 7.8|4×30 9.2|4×40 11|5×50 14'],
        ['钻尾螺丝', '盒/箱20', '4.2×19 8.8|4.2×25 9.9|5.5×38 16'],
        ['干壁钉', '盒/箱20', '3.5×25 8.5|3.5×35 10.5|3.5×50 14.5'],
        ['外六角螺栓', '包/箱20', 'M6×20 7.5|M6×40 9.8|M8×30 12|M8×60 17|M10×40 19|M10×80 28|M12×60 35'],
        ['六角螺母', '包/箱20', 'M5 4|M6 4.8|M8 7.2|M10 11|M12 16'],
        ['平垫圈', '包/箱20', 'M6 2.6|M8 3.8|M10 5.6|M12 8'],
      ],
    },
    膨胀铆钉: {
      code: 'PZ',
      origin: '浙江省海宁市',
      limits: [20, 400],
      products: [
        ['金属膨胀螺栓', '包/箱10', 'M6×60 16|M8×80 24|M10×100 36|M12×120 52'],
        ['塑料膨胀管', '包/箱50', '6mm 3.2|8mm 4|10mm 5.5'],
        ['抽芯铆钉', '盒/箱20', '3.2×8 9|4×10 12|4.8×12 16'],
        ['水泥钢钉', '盒/箱20', '25mm 4.5|38mm 6|50mm 7.5'],
        ['圆钉', '盒/箱20', '25mm 5.8|50mm 5.5|75mm 5.5'],
        ['尼龙扎带', '包/箱50', '3×100 2|4×200 4.6|5×300 8.5|8×400 18'],
      ],
    },
  },
  电工: {
    开关插座: {
      code: 'KG',
      origin: '浙江省乐清市',
      limits: [30, 600],
      products: [
        ['单开开关', '只/盒10/箱100', '单控 5.6|双控 6.4'],
        ['双开开关', '只/盒10/箱100', '单控 7.8|双控 8.9'],
        ['三开开关', '只/盒10/箱100', '单控 10.5|双控 12'],
        ['墙壁插座', '只/盒10/箱100', '五孔10A 6.2|三孔16A 7.5|带USB 26'],
        ['移动插线板', '只/箱20', '3位1.8m 18|6位3m 32|8位5m 46'],
      ],
    },
    电线线管: {
      code: 'DX',
      origin: '浙江省杭州市',
      limits: [200, 5000],
      products: [
        ['单芯铜线', '米/卷100', '1.5mm² 0.98|2.5mm² 1.55|4mm² 2.45|6mm² 3.65'],
        ['铜芯护套线', '米/卷100', '2×1.0 2.1|2×1.5 2.9|3×1.5 4.1|3×2.5 6.4'],
        ['网线', '米/箱305', '超五类 1.2|六类 1.9'],
        ['PVC线管', '根/捆30', '16mm 3.2|20mm 4.1|25mm 6'],
      ],
    },
    配电器材: {
      code: 'PD',
      origin: '浙江省乐清市',
      limits: [10, 200],
      products: [
        ['空气开关', '只/盒12', '1P 16A 8.5|1P 32A 8.5|2P 32A 17|2P 63A 19'],
        ['漏电保护器', '只/盒6', '2P 32A 32|2P 63A 36'],
        ['配电箱', '只', '8回路 38|12回路 52|18回路 76'],
        ['电工胶布', '卷/筒10/箱200', '黑色 1.6|红色 1.6|黄绿双色 1.8'],
      ],
    },
  },
  照明: {
    光源: {
      code: 'GY',
      origin: '广东省中山市',
      limits: [50, 800],
      products: [
        ['LED球泡', '只/盒10/箱100', '5W 3.2|9W 4.5|12W 5.8|18W 9'],
        ['LED灯管', '支/箱25', '0.6m 9W 7.5|1.2m 18W 10.5'],
        ['LED灯带', '米/卷50', '暖光 3.2|白光 3.2'],
      ],
    },
    灯具: {
      code: 'DJ',
      origin: '广东省中山市',
      limits: [10, 160],
      products: [
        ['嵌入式筒灯', '只/箱40', '2.5寸 5W 7.2|4寸 9W 11|6寸 15W 18'],
        ['吸顶灯', '只/箱10', '24W 32|36W 48'],
        ['投光灯', '只/箱10', '50W 28|100W 46|200W 88'],
        ['集成吊顶平板灯', '只/箱8', '300×600 36|600×600 58'],
        ['消防应急灯', '只/箱20', '双头 26'],
      ],
    },
  },
  水暖: {
    管材管件: {
      code: 'GC',
      origin: '浙江省台州市',
      limits: [40, 800],
      products: [
        ['PPR热水管', '根/捆20', '20×2.8 9.5|25×3.5 14|32×4.4 23'],
        ['PPR弯头', '只/包50', '20 0.9|25 1.4|32 2.6'],
        ['PPR三通', '只/包50', '20 1.2|25 1.9|32 3.4'],
        ['PPR直接', '只/包50', '20 0.7|25 1.1|32 1.9'],
        ['PVC排水管', '根', '50 18|75 28|110 46'],
        ['PVC排水弯头', '只/箱60', '50 1.6|75 3.1|110 6'],
      ],
    },
    阀门龙头: {
      code: 'FM',
      origin: '浙江省玉环市',
      limits: [10, 200],
      products: [
        ['黄铜球阀', '只/盒10', 'DN15 14|DN20 20|DN25 31'],
        ['三角阀', '只/盒10', '冷水 13|热水 13'],
        ['快开龙头', '只/盒10', 'DN15 16|DN20 19'],
        ['面盆龙头', '只/箱20', '单冷 35|冷热 78'],
        ['不锈钢编织软管', '根/盒20', '30cm 5|40cm 5.6|60cm 6.8|80cm 8.2'],
        ['生料带', '卷/盒10/箱300', '20m 1.5'],
        ['不锈钢地漏', '只/箱50', '50管 18'],
      ],
    },
  },
  油漆胶粘: {
    油漆: {
      code: 'YQ',
      origin: '上海市',
      limits: [6, 80],
      products: [
        ['内墙乳胶漆', '桶', '5L 78|18L 245'],
        ['防锈漆', '桶/箱4', '铁红3kg 42|灰色3kg 42'],
        ['木器清漆', '桶/箱4', '2.5kg 68'],
        ['自喷漆', '罐/箱12', '黑色 6.5|白色 6.5|银色 7|大红 6.5'],
        ['羊毛刷', '把/盒12', '1寸 1.2|2寸 2|3寸 3.2|4寸 4.5'],
        ['滚筒刷', '把/箱50', '4寸 3.2|9寸 6.8'],
      ],
    },
    胶粘剂: {
      code: 'JN',
      origin: '广东省佛山市',
      limits: [20, 300],
      products: [
        ['中性硅酮胶', '支/箱20', '透明 8.5|瓷白 8.5|黑色 8.5'],
        ['免钉胶', '支/箱20', '白色 11'],
        ['聚氨酯发泡胶', '罐/箱15', '750ml 13.5'],
        ['白乳胶', '桶', '1kg 9|5kg 38'],
        ['美纹纸胶带', '卷/箱72', '20mm 1.8|50mm 4.2'],
      ],
    },
  },
  劳保: {
    手套: {
      code: 'ST',
      origin: '山东省临沂市',
      limits: [60, 1200],
      products: [
        ['棉纱手套', '双/包12/箱600', '600克 1.1|800克 1.4'],
        ['丁腈浸胶手套', '双', '3.2', { colors: ['灰色', '橙色'], sizes: gloveSizes, colorSizeMaterial: '丁腈' }],
        ['牛皮电焊手套', '双', '15.5', { colors: ['本白', '橙色'], sizes: gloveSizes, colorSizeMaterial: '牛皮' }],
      ],
    },
    工作服: {
      code: 'GF',
      origin: '浙江省湖州市',
      limits: [20, 200],
      products: [
        [
          '涤棉工作服',
          '套',
          '夏季 78|秋冬 116',
          { colors: ['藏青', '深灰', '军绿'], sizes: clothingSizes, colorSizeMaterial: '涤棉' },
        ],
        [
          '反光背心',
          '件',
          '9.5',
          { colors: ['荧光黄'], sizes: ['均码'], colorSizeMaterial: '涤棉', colorSizeStandard: 'GB 20653-2020' },
        ],
      ],
    },
    防护用品: {
      code: 'FH',
      origin: '河北省保定市',
      limits: [20, 300],
      products: [
        ['安全帽', '顶/箱30', '红色 14|黄色 14|白色 14'],
        ['防护眼镜', '副/盒12', '透明 6'],
        ['防尘口罩', '只/盒25/箱600', 'KN95 1.6'],
        ['五点式安全带', '副', '双钩 68'],
        ['劳保鞋', '双/箱10', '40码 62|41码 62|42码 62|43码 62'],
      ],
    },
  },
  家装五金: {
    锁具合页: {
      code: 'SJ',
      origin: '浙江省浦江县',
      limits: [12, 240],
      products: [
        ['铜挂锁', '把/盒12', '30mm 6|40mm 9|50mm 13'],
        ['室内门锁', '把/箱20', '黑色 45|金色 48'],
        ['不锈钢合页', '片/盒20', '3寸 2.6|4寸 3.9|5寸 5.8'],
        ['三节抽屉滑轨', '副/箱15', '300mm 9|400mm 11|500mm 14'],
        ['橱柜拉手', '只/盒25', '96mm 3|128mm 3.8'],
        ['万向脚轮', '只/箱100', '1.5寸 2.4|2寸 3.6|3寸 7.5'],
      ],
    },
  },
  自制产品: {
    成套产品: {
      code: 'CT',
      origin: '浙江省杭州市',
      limits: [4, 40],
      products: [
        ['家用工具套装', '套', '6件 78'],
        ['成套配电箱', '台', '8回路 115'],
      ],
    },
  },
}

/** A barcode that begins with 2, as such numbers are for internal use. The last digit is the check digit. */
function internalBarCode(unit: number, number: number): string {
  // Twelve digits: the 2, one for the unit and ten for the goods. `unit` must stay below 10; the
  // basic unit is 0 and the larger ones are 1, 2 and so on, so that each has its own barcode.
  const digits = `2${unit}${String(number).padStart(10, '0')}`
  // The weights alternate between 1 and 3 from the left. Unit 0 of goods 1 has the digits
  // 200000000001, which give 2 × 1 + 1 × 3 = 5.
  const sum = [...digits].reduce((total, digit, index) => total + Number(digit) * (index % 2 ? 3 : 1), 0)
  // Fills the sum up to a multiple of ten: 5 needs another 5, so the barcode is 2000000000015. The
  // outer remainder turns 10 into 0 for a sum that is already a multiple.
  return digits + ((10 - (sum % 10)) % 10)
}

/**
 * Rounds to one decimal for a cost below 20 and to whole numbers from 20 on. A cost of 16.8 at 1.5
 * gives 25.2, while 24 at 1.35 gives 32.4 and becomes 32. The cost decides this, not the resulting
 * price.
 */
const markedUp = (cost: number, rate: number) => round(accMul(cost, rate), cost < 20 ? 1 : 0)

/**
 * Builds the unit rows of one goods with the basic unit first. That order must stay, as the
 * opening stock takes its cost from `goodsManyNorms[0]`, and stock counts keep just that row.
 */
function unitRows(units: string, specs: string, cost: number, number: number): GoodsUnit[] {
  const [unit, ...packs] = units.split('/')
  const base: GoodsUnit = {
    ...newBaseUnit(),
    unit,
    specs,
    barCode: internalBarCode(0, number),
    retailPrice: markedUp(cost, 1.5),
    presetPriceOne: markedUp(cost, 1.25),
    presetPriceTwo: markedUp(cost, 1.35),
    presetBidPrice: cost,
  }
  const largerUnits = packs.map((pack, index) => {
    // A larger unit is a name without digits followed by its size, so "盒12" gives "盒" and 12. With
    // any other form `exec` returns null, and the destructuring throws.
    const [, name, scale] = /^(\D+)(\d+)$/.exec(pack)!
    const own = { unit: name, scale: Number(scale), specs, barCode: internalBarCode(index + 1, number) }
    // `own` is spread last so that it wins over the defaults. The result of `derivePrices` is not
    // used: it works on the row itself, and runs once the scale is in place.
    const row = { ...newAuxiliaryUnit(base), ...own }
    derivePrices(row, base)
    return row
  })
  return [base, ...largerUnits]
}

/**
 * Colours and sizes become ids joined by commas, in the order of their names, and the remaining
 * words keep their field names. A name missing from `ids` raises no error: it leaves a gap between
 * the commas or an undefined field.
 */
const attributeFields = ({ colors, sizes, ...words }: ColorsAndSizes, ids: Map<string, string>) => ({
  specialFunctionType: specialFunction.colorSize,
  specialFunctionColorId: colors.map((name) => ids.get(name)).join(),
  specialFunctionSizeId: sizes.map((name) => ids.get(name)).join(),
  ...Object.fromEntries(Object.entries(words).map(([field, word]) => [field, ids.get(word)])),
})

/**
 * Sets the same limits, as text, for the total and for the main warehouse. The total must stay
 * first, because the opening stock is worked out from `goodsWarnings[0].highStock`.
 */
function limitFields([miniStock, highStock]: [number, number], { id, storehouseName }: Master & Stored) {
  const limits = { miniStock: String(miniStock), highStock: String(highStock) }
  const main = { ...newStockWarning(String(storehouseName), id), ...limits }
  return { multiStockWarningStatus: true, goodsWarnings: [{ ...newTotalWarning(), ...limits }, main] }
}

/** The goods of a category: one for each specification of each product. */
const goodsOf = (products: Product[]) =>
  products.flatMap(([name, units, specifications, colorsAndSizes]) =>
    specifications.split('|').map((entry) => {
      // Splits at the last space, so "13mm 650W 158" gives the specification "13mm 650W" and the
      // cost 158. A lone price such as "30" gives an empty specification, and `trim` then removes
      // the space left after the name. An entry that does not end in a price throws.
      const [, specs = '', cost] = /^(?:(.*) )?([\d.]+)$/.exec(entry)!
      return { goodsName: `${name} ${specs}`.trim(), units, specs, cost: Number(cost), colorsAndSizes }
    }),
  )

/**
 * Uses `goodsOf` as `sampleGoods` does, so these names equal the saved ones and can serve as the
 * keys of `initials`.
 */
export const goodsNames = () =>
  Object.values(catalogue)
    .flatMap((subcategories) => Object.values(subcategories).flatMap(({ products }) => goodsOf(products)))
    .map(({ goodsName }) => goodsName)

/** Requires the warehouses. `attributes` are the ids of colours, sizes and words by their names. */
export function sampleGoods(owner: Call, attributes: Map<string, string>, initials: Map<string, string>) {
  const main = warehouses.first()!
  // A top category is added before its subcategories because they take its id as `pid`; its own
  // `pid` is '0'.
  const categories = Object.entries(catalogue).flatMap(([topCategory, subcategories]) => {
    const pid = goodsCategories.add({ pid: '0', goodsTypeName: topCategory }).id
    return Object.entries(subcategories).map(([goodsTypeName, category]) => {
      const typeCode = category.code
      return { ...category, id: goodsCategories.add({ pid, goodsTypeName, typeCode }).id }
    })
  })
  // `index` counts through the whole subcategory, not through one product: the first hand tool has
  // six specifications, so the second starts at GJ007. Without limits or colours, the spread adds
  // no fields.
  const records = categories.flatMap(({ id, code, origin, limits, products, ...more }) =>
    goodsOf(products).map(({ colorsAndSizes, ...kind }, index) => ({
      ...kind,
      ...more,
      hmxGoodsTypeId: id,
      goodsNumber: code + String(index + 1).padStart(3, '0'),
      productionAddress: origin,
      ...(limits && limitFields(limits, main)),
      ...(colorsAndSizes && attributeFields(colorsAndSizes, attributes)),
    })),
  )
  // `units`, `specs` and `cost` are taken out here because they belong in the unit rows, not on
  // the record. This `index` runs on through all categories, which keeps the barcodes distinct.
  records.forEach(({ units, specs, cost, ...record }, index) => {
    const goodsManyNorms = unitRows(units, specs, cost, index + 1)
    const multiPriceStatus = goodsManyNorms.length > 1
    const data = { ...record, goodsManyNorms, multiPriceStatus, pinyinCode: initials.get(record.goodsName) }
    addGoods({ ...owner, data })
  })
}
