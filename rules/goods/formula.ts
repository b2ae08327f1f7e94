import type { Formula } from './types'
import { accAdd, accMul, accSub } from '../exact'

/** The formulas of goods, which compute extra columns of bill lines. */

interface Token {
  text: number | string
  /** A field of the line, an operator, or a key of the number pad. */
  props: number | string
}

interface FormulaLine {
  formulaId?: number | string | null
  formulaList?: Formula[] | null
}

interface Column {
  props: string
  morenName?: string
  zidingyiName?: string
}

const titles: [string, string][] = [
  ['number', '数量'],
  ['salePrice', '单价'],
  ['discountUnitPrice', '折扣单价'],
  ['discountRate', '折扣率'],
  ['taxRate', '税率'],
  ['taxPrice', '税额'],
  ['allPrice', '金额'],
  ['norms', '规格'],
]

const resultFields = ['extendValue1', 'extendValue2', 'extendValue3', 'extendValue4', 'extendValue5']

function readTokens(formulaId: FormulaLine['formulaId'], line: FormulaLine): Token[] {
  const formula = line.formulaList?.find(({ id }) => String(id) === String(formulaId))
  return formula?.formulaJson ? JSON.parse(formula.formulaJson) : []
}

/** The formula as text, with the present titles of its columns. */
export function getFormulaText(
  formulaId: FormulaLine['formulaId'],
  line: FormulaLine,
  columns: Column[] | Record<string, Column>,
): string {
  const tokens = readTokens(formulaId, line)
  // Most lines have no formula, and a bill can have thousands of them.
  if (!tokens.length) return ''
  const extra = Object.values(columns).filter(({ props }) => /^extend(Field|Value)[1-5]$/.test(props))
  const titleOf = new Map<unknown, string | undefined>([
    ...titles,
    ...extra.map((column) => [column.props, column.zidingyiName || column.morenName] as const),
  ])
  return tokens.map(({ text, props }) => titleOf.get(props) ?? text).join('')
}

/** Computes the formula of a line, and writes the result into the field that the formula names. */
export function updateResultByFormula(line: FormulaLine): void {
  const fields = line as Record<string, unknown>
  for (const field of resultFields) fields[field] = ''
  if (!line.formulaId) return
  const keys = readTokens(line.formulaId, line).map(({ props }) => String(props))
  const target = keys.at(-1)!
  const complete = keys.length > 2 && keys.indexOf('=') === keys.length - 2 && resultFields.includes(target)
  if (complete) fields[target] = evaluate(keys.slice(0, -2).join(''), fields)
}

interface Operator {
  rank: number
  apply: (left: number, right: number) => number | string
}

/** Removes the rounding error of floating-point numbers: 0.3 / 0.1 would be 2.9999999999999996. */
const withoutError = (result: number) => Number(result.toPrecision(14))

const operators: Record<string, Operator | undefined> = {
  '+': { rank: 1, apply: accAdd },
  '-': { rank: 1, apply: accSub },
  '*': { rank: 2, apply: accMul },
  '/': { rank: 2, apply: (left, right) => withoutError(left / right) },
  '^': { rank: 3, apply: (left, right) => withoutError(left ** right) },
}

/** Reads an operand. A missing one counts as 0, so that a sign before a number works too. */
const asOperand = (value: unknown) => Number(value) || 0

/** Computes an expression. Returns an empty text if it is not valid. */
function evaluate(expression: string, fields: Record<string, unknown>): unknown {
  const tokens: string[] = expression.match(/[\d.]+|\w+|\S/g) ?? []

  function readOperand(): unknown {
    if (!tokens.length || tokens[0] === ')' || operators[tokens[0]]) return undefined
    const token = tokens.shift()!
    if (token !== '(') return /^[\d.]/.test(token) ? asOperand(token) : (fields[token] ?? '')
    const inner = readFrom(1)
    if (tokens[0] === ')') tokens.shift()
    return inner
  }

  /** Computes the part with operators of at least this rank. A sign before a number belongs to the number. */
  function readFrom(rank: number): unknown {
    let left = readOperand()
    for (;;) {
      const operator = operators[tokens[0]]
      if (!operator || (operator.rank < rank && left !== undefined)) return left
      tokens.shift()
      const right = readFrom(Math.max(rank, operator.rank + 1))
      left = operator.apply(asOperand(left), asOperand(right))
    }
  }

  const result = readFrom(1)
  return tokens.length ? '' : result
}
