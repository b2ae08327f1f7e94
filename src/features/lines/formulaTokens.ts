import type { Column } from '@/common/columns/column'

/**
 * The tokens of a formula: fields of the line, operators and digits, then an equals sign and the field for the result.
 */

export interface Token {
  text: number | string
  props: number | string
}

export interface FormulaField {
  text: string
  props: string
}

const standardFields: FormulaField[] = [
  { text: '数量', props: 'number' },
  { text: '单价', props: 'salePrice' },
  { text: '折扣单价', props: 'discountUnitPrice' },
  { text: '折扣率', props: 'discountRate' },
  { text: '税率', props: 'taxRate' },
  { text: '税额', props: 'taxPrice' },
  { text: '金额', props: 'allPrice' },
  { text: '规格', props: 'norms' },
]

export const isTarget = ({ props }: Pick<Token, 'props'>) => /^extendValue\d$/.test(String(props))

/** The fields that a formula can use, with their present column titles. */
export function formulaFields(columns: Column[]): FormulaField[] {
  const extensionFields = (prefix: string) =>
    columns
      .filter(({ props }) => props.startsWith(prefix))
      .map(({ props, zidingyiName, morenName }) => ({ props, text: zidingyiName || morenName }))
  return [...standardFields, ...extensionFields('extendField'), ...extensionFields('extendValue')]
}

const includesField = (tokens: Token[], { props }: Pick<Token, 'props'>) =>
  tokens.some((token) => token.props === props)

/** Whether a field can be added: once before the equals sign, or as the result after it. */
export function mayAdd(field: FormulaField, tokens: Token[]): boolean {
  const complete = includesField(tokens, { props: '=' })
  return isTarget(field) ? complete : !complete && !includesField(tokens, field)
}

/** Whether a field can replace a token: it must be of the same sort and not in the formula yet. */
export const mayReplace = (token: Token, field: FormulaField, tokens: Token[]) =>
  isTarget(token) === isTarget(field) && !includesField(tokens, field)

export const readTokens = (formulaJson: string | undefined, fields: FormulaField[]): Token[] =>
  (JSON.parse(formulaJson || '[]') as Token[]).map(({ props, text }) => ({
    props,
    text: fields.find((field) => field.props === props)?.text ?? text,
  }))

export const writeTokens = (tokens: Token[]) => ({
  formula: tokens.map(({ text }) => text).join(''),
  formulaJson: JSON.stringify(tokens),
})
