/*
 * Fills the partner records of the sample with a two-level tree of categories and a fixed list of
 * companies. `samplePartners` creates the categories first, because each company refers to its
 * subcategory by id. Contact details are computed from the position in the list, so they are the
 * same in every run.
 */
import { inUse, partnerState } from '@rules/states'
import { partnerCategories, partners } from '../records/partners'

const categories: Record<string, string[]> = {
  客户: ['零售门店', '工程装修', '批发商'],
  供应商: ['厂家', '代理商'],
}

/** The nature is 1 for a supplier, 2 for a customer, 3 for both. All other fields are generated. */
const companies: [name: string, contact: string, category: string, nature: string][] = [
  ['福满园五金店', '周小兰', '零售门店', '2'],
  ['城西建材经营部', '吴国强', '零售门店', '2'],
  ['老街水暖店', '郑慧', '零售门店', '2'],
  ['新港灯具店', '王思远', '零售门店', '2'],
  ['和睦里便民五金', '冯丽', '零售门店', '2'],
  ['南山路电器维修部', '褚建平', '零售门店', '2'],
  ['宏图装饰工程公司', '卫东', '工程装修', '2'],
  ['明珠家装工作室', '蒋文婷', '工程装修', '2'],
  ['安居物业管理处', '沈志刚', '工程装修', '2'],
  ['滨江建筑劳务队', '韩磊', '工程装修', '2'],
  ['云栖民宿', '杨柳', '工程装修', '2'],
  ['萧山五金批发部', '朱大勇', '批发商', '2'],
  ['绍兴鑫达商贸', '秦岚', '批发商', '2'],
  ['湖州恒通贸易', '尤伟', '批发商', '3'],
  ['永康利民工具厂', '许建华', '厂家', '1'],
  ['温岭水泵制造厂', '何海生', '厂家', '1'],
  ['海宁紧固件厂', '吕梅', '厂家', '1'],
  ['余姚塑料制品厂', '施小军', '厂家', '1'],
  ['中山照明代理商行', '张颖', '代理商', '1'],
  ['杭州管业代理处', '孔令辉', '代理商', '1'],
  ['佛山卫浴杭州办事处', '曹敏', '代理商', '1'],
]

/** The preset price and discount for each category of customers. */
const presets: Record<string, { setPrice: string; setDiscountPrice?: string }> = {
  批发商: { setPrice: '2' },
  零售门店: { setPrice: '3' },
  工程装修: { setPrice: '1', setDiscountPrice: '95' },
}

/**
 * `createSample` needs these names before its transaction, to look up the initials that
 * `samplePartners` then reads by name.
 */
export const partnerNames = companies.map(([name]) => name)

export function samplePartners(initials: Map<string, string>): void {
  // Keyed by the subcategory name alone, so a name may not occur under both top categories: the
  // later id would replace the earlier one.
  const ids = new Map<string, string>()
  for (const [top, names] of Object.entries(categories)) {
    const { id: pid } = partnerCategories.add({ pid: '0', companyTypeName: top })
    for (const name of names) {
      ids.set(name, partnerCategories.add({ pid, companyTypeName: name }).id)
    }
  }
  // The second company (index 1) gets DW002, phone 13957101371, landline 0571-88200517 and house
  // number 19. Reordering the list changes these values. Suppliers have no entry in `presets`, and
  // spreading undefined adds nothing.
  companies.forEach(([companyName, companyUserName, category, hmxCompanyNatureId], index) =>
    partners.add({
      companyName,
      companyPinyinCode: initials.get(companyName),
      companyUserName,
      hmxCompanyNatureId,
      hmxCompanyTypeId: ids.get(category),
      companyNumber: `DW${String(index + 1).padStart(3, '0')}`,
      companyPhone: `139${String(57100000 + index * 1371)}`,
      companyLandline: `0571-${88200000 + index * 517}`,
      address: `浙江省杭州市西湖区文一路${index * 7 + 12}号`,
      receivableQuota: hmxCompanyNatureId === '1' ? undefined : 50000,
      ...inUse(partnerState),
      ...presets[category],
    }),
  )
}
