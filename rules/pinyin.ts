/** The pinyin initials of a Chinese text, with which it is found again; the table behind it is loaded when first used. */
export async function getJp(text: string): Promise<string> {
  const { pinyin } = await import('pinyin-pro')
  return pinyin(text.replaceAll(/[^\p{Script=Han}\w]/gu, ''), {
    pattern: 'first',
    toneType: 'none',
    type: 'array',
  }).join('')
}
