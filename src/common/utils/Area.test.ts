/*
 * Checks the lookups on a small table that can be followed by hand, then address recognition and
 * the picker tree on the full region data. Recognition succeeds with a county, or with a city in a
 * special administrative region, and warns if it stops earlier.
 */
import { expect, test } from 'vitest'
import { Area, getAreaByAddress, getAreaList } from './Area'

test('regions are found by code and by name', () => {
  // Integer-like keys are enumerated in ascending order, so 110000 comes first although it is
  // written second.
  const area = new Area({
    86: { 220000: '吉林省', 110000: '北京市' },
    110000: { 110100: '市辖区' },
    110100: { 110105: '朝阳区' },
    220000: { 220100: '长春市' },
    220100: { 220104: '朝阳区' },
  })
  expect(area.pca.map(({ id, pid, index }) => `${index} ${id} in ${pid}`)).toEqual([
    '1 110000 in 86',
    '2 110100 in 110000',
    '3 110105 in 110100',
    '1 220000 in 86',
    '2 220100 in 220000',
    '3 220104 in 220100',
  ])
  // Two counties have this name; the first one in the order of pca is returned.
  expect(area.getCode('朝阳区')).toBe('110105')
  expect(area.getText('220104')).toBe('吉林省/长春市/朝阳区')
  expect(area.getRealCode('220104')).toEqual(['220000', '220100', '220104'])
  // The path of a city has two regions instead of three, which gives an empty text.
  expect(area.getText('220100')).toBe('')
})

// 上海市人民广场 names no city, yet 市辖区 is found, because a province ending in 市 takes its first city.
test.each([
  ['广东省深圳市南山区科技园1号', 'success', '广东省/深圳市/南山区'],
  ['广西南宁青秀区民族大道', 'success', '广西壮族自治区/南宁市/青秀区'],
  ['杭州市西湖区文三路', 'success', '浙江省/杭州市/西湖区'],
  ['南昌县莲塘镇', 'success', '江西省/南昌市/南昌县'],
  ['北京朝阳区建国路', 'success', '北京市/市辖区/朝阳区'],
  ['香港九龙弥敦道', 'success', '香港特别行政区/九龙'],
  ['江苏省苏州市', 'warning', '江苏省/苏州市'],
  ['上海市人民广场', 'warning', '上海市/市辖区'],
  ['浙江省', 'warning', '浙江省'],
  // names within other names, and streets called after cities
  ['吉林省四平市铁东区', 'success', '吉林省/四平市/铁东区'],
  ['吉林市船营区', 'success', '吉林省/吉林市/船营区'],
  ['马鞍山市花山区', 'success', '安徽省/马鞍山市/花山区'],
  ['湖南省常德市临澧县', 'success', '湖南省/常德市/临澧县'],
  ['长春市朝阳区北京大街', 'success', '吉林省/长春市/朝阳区'],
  ['西安市碑林区南京路', 'success', '陕西省/西安市/碑林区'],
])('%s: %s, %s', (address, type, regions) => {
  const found = getAreaByAddress(address)
  expect(found).toMatchObject({ type, message: `识别结果：${regions}` })
  expect(found.code).toHaveLength(regions.split('/').length)
  // A province alone, such as 浙江省, gives one code but no name.
  expect(found.name?.join('/')).toBe(regions.includes('/') ? regions : undefined)
})

test.each(['', '科技园1号'])('no region in "%s"', (address) => {
  expect(getAreaByAddress(address)).toEqual({ type: 'error', message: '未识别到省市区信息！' })
})

test('the tree for the pickers goes from the provinces to the counties', () => {
  const tree = getAreaList()
  const [beijing] = tree
  expect(beijing).toMatchObject({ id: '110000', text: '北京市', children: [{ id: '110100', text: '市辖区' }] })
  expect(beijing.children![0].children![0]).toEqual({ id: '110101', text: '东城区', pid: '110100', index: 3 })
  // The second call reads the tree that the first one stored.
  expect(getAreaList()).toEqual(tree)
})
