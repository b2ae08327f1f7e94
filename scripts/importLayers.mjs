import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'

/** The linter's rule for imports: a folder may import from lower layers only, and imports must not form a cycle. */

const root = fileURLToPath(new URL('..', import.meta.url))

/** The layers from top to bottom. '' stands for the files directly in `src` and `server`. */
const layers = {
  src: ['', 'pages', 'features', 'components', 'common', 'platform'],
  server: ['', 'sample', 'reports', 'services', 'bills', 'records', 'ledger', 'access', 'core'],
}

/** The folders of `server/bills` from top to bottom. '' stands for the files directly in it. */
const billFolders = ['', 'production', 'invoice', 'stock', 'trade', 'money', 'prices', 'lines', 'bill']
const billFolderOf = (file) => {
  const [, folder, inside] = /^server\/bills\/([^/]+)(\/)?/.exec(file) ?? []
  return folder && billFolders.indexOf(inside ? folder : '')
}

const isTest = (file) => /\.test\.ts$|(^|\/)testing(\/|\.ts$)/.test(file)
const isRoutes = (file) => file.endsWith('.routes.ts')
const featureOf = (file) => /^src\/features\/[^/]+/.exec(file)?.[0]

function layerOf(file) {
  const [side, folder, inside] = file.split('/')
  return layers[side].indexOf(inside ? folder : '')
}

function resolve(from, name) {
  const path = name.startsWith('.') ? join(dirname(from), name) : name.replace(/^@\//, 'src/').replace(/^@/, '')
  return [`${path}.ts`, path].find((file) => /\.(ts|vue)$/.test(file) && existsSync(join(root, file)))
}

/** The message for a forbidden import. Undefined if the import is allowed. */
function violation(from, to) {
  const [side, other] = [from, to].map((file) => file.split('/')[0])
  if (isRoutes(to)) return 'Files with routes export nothing for others. Move shared code to a file without routes.'
  if (other === 'rules') return undefined
  if (side !== other) return `Files in ${side} must not import from ${other}.`
  if (layerOf(to) < 0) return `${dirname(to)} is not one of the layers.`
  if (!isRoutes(from) && layerOf(to) < layerOf(from))
    return `${to} is in a higher layer than this file. Import from lower layers only.`
  if (billFolderOf(to) < billFolderOf(from))
    return `${dirname(to)} lies above this folder of server/bills. Move what both need further down.`
}

/** Reads which file imports which, and which feature. For features, imports of types count as well. */
function readGraphs() {
  const [files, features] = [new Map(), new Map()]
  const connect = (graph, from, to) => from && to && from !== to && graph.set(from, [...(graph.get(from) ?? []), to])
  const all = ['rules', 'src', 'server'].flatMap((side) =>
    readdirSync(root + side, { recursive: true }).map((name) => `${side}/${name}`),
  )
  for (const file of all.filter((name) => /\.(ts|vue)$/.test(name) && !isTest(name))) {
    const imports = readFileSync(root + file, 'utf8').matchAll(/^(?:import|export) (type )?[^'=]*? from '(.+)'/gm)
    for (const [, typeOnly, name] of imports) {
      const target = resolve(file, name)
      if (!typeOnly) connect(files, file, target)
      connect(features, featureOf(file), target && featureOf(target))
    }
  }
  return { files, features }
}

function findPath(graph, from, to, seen = new Set()) {
  if (from === to) return [to]
  if (seen.has(from)) return undefined
  seen.add(from)
  for (const next of graph.get(from) ?? []) {
    const rest = findPath(graph, next, to, seen)
    if (rest) return [from, ...rest]
  }
}

let graphs
/** The message for an import that is part of a cycle. */
function cycleThrough(from, to) {
  graphs ??= readGraphs()
  const wayBack = (graph, start, end) => graph.get(start)?.includes(end) && findPath(graph, end, start)
  const cycle = wayBack(graphs.files, from, to) || wayBack(graphs.features, featureOf(from), featureOf(to))
  return cycle && `This import closes a cycle: ${cycle.join(' → ')}`
}

function create(context) {
  const from = relative(root, context.filename)
  function check({ source }) {
    const to = typeof source?.value === 'string' && resolve(from, source.value)
    const message = to && (violation(from, to) || cycleThrough(from, to))
    if (message) context.report({ node: source, message })
  }
  if (isTest(from)) return {}
  return { ImportDeclaration: check, ImportExpression: check, ExportNamedDeclaration: check }
}

export default { rules: { imports: { create } } }
