const digits = '零壹贰叁肆伍陆柒捌玖'
const places = '元拾佰仟万拾佰仟亿拾佰'

/** An amount in Chinese capital numerals, as on a cheque. Returns '' for a figure that is too large or not a number. */
export function capitalWords(amount: number): string {
  const [, whole, fraction = ''] = /^(\d{1,11})(?:\.(\d{1,2})\d*)?$/.exec(String(Math.abs(amount))) ?? []
  if (!whole) return ''
  const yuan = [...whole].map((digit, index) => {
    const place = whole.length - 1 - index
    return digits[Number(digit)] + (digit !== '0' || place % 4 === 0 ? places[place] : '')
  })
  const cents = [...fraction].map((digit, index) => digits[Number(digit)] + '角分'[index])
  const words = [...yuan, ...cents]
    .join('')
    .replace(/零+/g, '零')
    .replace(/零([亿万])/g, '$1')
    .replace('亿万', '亿')
    .replace(/零[角分]/g, '')
    .replace(/^零元(.)/, '$1')
    .replace(/(.)零元/, '$1元')
    .replace(/[元角]$/, '$&整')
  return amount < 0 ? `负${words}` : words
}
