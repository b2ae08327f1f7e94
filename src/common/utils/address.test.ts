/*
 * Checks that a region is put before a street address only as far as the address does not begin
 * with it already.
 */
import { expect, test } from 'vitest'
import { fullAddress } from './address'

const [hangzhou, beijing] = [
  ['浙江省', '杭州市', '西湖区'],
  ['北京市', '市辖区', '朝阳区'],
]

// 西湖区文三路1号 starts midway, so it gets only 浙江省杭州市. 杭州路5号 gets the whole region: the shortened 杭州
// counts as written only if the county follows it.
test.each([
  [hangzhou, '文三路1号', '浙江省杭州市西湖区文三路1号'],
  [hangzhou, '浙江省杭州市西湖区文三路1号', '浙江省杭州市西湖区文三路1号'],
  [hangzhou, '浙江 杭州 西湖区 文三路1号', '浙江 杭州 西湖区 文三路1号'],
  [hangzhou, '杭州市西湖区文三路1号', '浙江省杭州市西湖区文三路1号'],
  [hangzhou, '西湖区文三路1号', '浙江省杭州市西湖区文三路1号'],
  [hangzhou, '杭州路5号', '浙江省杭州市西湖区杭州路5号'],
  [beijing, '北京朝阳区建国路', '北京朝阳区建国路'],
  [beijing, '北京市市辖区朝阳区建国路', '北京市市辖区朝阳区建国路'],
  [beijing, '建国路', '北京市朝阳区建国路'],
  [['重庆市', '县', '城口县'], '土城路1号', '重庆市城口县土城路1号'],
  [['海南省', '省直辖县', '文昌市'], '海南文昌市文清大道', '海南文昌市文清大道'],
  [['江苏省', '南京市', ''], '南京路5号', '江苏省南京市南京路5号'],
  [[], '文三路1号', '文三路1号'],
  [hangzhou, null, '浙江省杭州市西湖区'],
])('in the region %j, "%s" is %s', ([provinceName, cityName, countyName], address, full) =>
  expect(fullAddress({ provinceName, cityName, countyName, address })).toBe(full),
)
