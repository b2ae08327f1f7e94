/** Choices that stand for nothing but their words, for a row or for a menu. */
export const named = (texts: string[]) => texts.map((text) => ({ id: text, value: text, text }))
