/**
 * The word lists (brand, material and so on) for goods with colours and sizes, by the type code of the list.
 * A goods stores the id of the chosen word in the field "colorSize" + name; the server's paths end in the same name.
 */
export const goodsDictionaries = {
  1: { title: '商品品牌', name: 'Brand' },
  2: { title: '商品材质', name: 'Material' },
  3: { title: '波段', name: 'WaveRange' },
  4: { title: '执行标准', name: 'Standard' },
  5: { title: '安全类别', name: 'Safety' },
  6: { title: '等级', name: 'Rank' },
} as const
