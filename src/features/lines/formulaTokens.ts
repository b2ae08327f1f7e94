import type { Column } from '@/common/columns/column'

/**
 * How the user writes a formula: figures of the line and keys, one after the other, and at the end the field for the
 * result.
 */

export interface Token {
  text: number | string
  props: number | string
}

export interface FormulaField {
  text: string
  props: string
}

const figures: FormulaField[] = [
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

/** The figures, and the fields that the table has beside them under the titles they have now. */
export function formulaFields(columns: Column[]): FormulaField[] {
  const extra = (start: string) =>
    columns
      .filter(({ props }) => props.startsWith(start))
      .map(({ props, zidingyiName, morenName }) => ({ props, text: zidingyiName || morenName }))
  return [...figures, ...extra('extendField'), ...extra('extendValue')]
}

const holds = (tokens: Token[], { props }: Pick<Token, 'props'>) => tokens.some((token) => token.props === props)

/** Each figure counts once; the result has its place behind the equals sign. */
export function mayAdd(field: FormulaField, tokens: Token[]): boolean {
  const complete = holds(tokens, { props: '=' })
  return isTarget(field) ? complete : !complete && !holds(tokens, field)
}

/** What can stand in the place of a token: another of its sort that the formula does not hold yet. */
export const mayReplace = (token: Token, field: FormulaField, tokens: Token[]) =>
  isTarget(token) === isTarget(field) && !holds(tokens, field)

export const readTokens = (formulaJson: string | undefined, fields: FormulaField[]): Token[] =>
  (JSON.parse(formulaJson || '[]') as Token[]).map(({ props, text }) => ({
    props,
    text: fields.find((field) => field.props === props)?.text ?? text,
  }))

export const writeTokens = (tokens: Token[]) => ({
  formula: tokens.map(({ text }) => text).join(''),
  formulaJson: JSON.stringify(tokens),
})
