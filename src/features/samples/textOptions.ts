/** Options whose value is their text. They fit a `ChoiceRow` and a menu. */
export const textOptions = (texts: string[]) => texts.map((text) => ({ id: text, value: text, text }))
