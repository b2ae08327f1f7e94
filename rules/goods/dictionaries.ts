/**
 * The lists of words that describe goods with colours and sizes, by their type.
 * A goods keeps the id of its word in the field "colorSize" + name; the server's calls end in the same name.
 */
export const goodsDictionaries = {
  1: { title: '商品品牌', name: 'Brand' },
  2: { title: '商品材质', name: 'Material' },
  3: { title: '波段', name: 'WaveRange' },
  4: { title: '执行标准', name: 'Standard' },
  5: { title: '安全类别', name: 'Safety' },
  6: { title: '等级', name: 'Rank' },
} as const
