/** Options whose value is their text. They fit a `ChoiceRow` and a menu. */
export const named = (texts: string[]) => texts.map((text) => ({ id: text, value: text, text }))
