/** The pinyin initials of a Chinese text, for searching. The large pinyin library is loaded on first use only. */
export async function getJp(text: string): Promise<string> {
  const { pinyin } = await import('pinyin-pro')
  return pinyin(text.replaceAll(/[^\p{Script=Han}\w]/gu, ''), {
    pattern: 'first',
    toneType: 'none',
    type: 'array',
  }).join('')
}
