import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync, statSync } from 'node:fs'

/** What starting and testing have in common. */

/** Runs a command in view. Its failure is named and ends everything. */
export function step(name, command) {
  console.log(`${name} …`)
  const { status } = spawnSync(command, { shell: true, stdio: 'inherit' })
  if (status === 0) return
  console.error(`\n${name} failed: ${command}`)
  process.exit(status || 1)
}

/** npm puts a shell before a program that passes no signal on; when it has ended, nobody wants the program any more. */
export function endWithNpm() {
  const shell = process.ppid
  if (process.env.npm_lifecycle_event) setInterval(() => process.ppid === shell || process.exit(), 500).unref()
}

function installed() {
  const packages = (lock) => JSON.parse(readFileSync(lock, 'utf8')).packages
  try {
    const present = packages('node_modules/.package-lock.json')
    const wanted = Object.entries(packages('package-lock.json')).filter(([path, { optional }]) => path && !optional)
    return wanted.every(([path, { version }]) => present[path]?.version === version)
  } catch {
    return false
  }
}

export function install() {
  if (!installed()) step('Installing packages', 'npm ci --no-audit --no-fund --loglevel error')
}

const sources = [
  'rules',
  'src',
  'server',
  'public',
  'index.html',
  'vite.config.ts',
  'vite.server.config.ts',
  'package-lock.json',
]

/** The time of the last change. A folder tells of removed files, and its status time of copies that keep their dates. */
function lastChange(path) {
  const about = statSync(path)
  const inside = about.isDirectory() ? readdirSync(path).map((name) => lastChange(`${path}/${name}`)) : []
  return Math.max(about.ctimeMs, ...inside)
}

function built() {
  try {
    const results = ['dist/app/index.html', 'dist/server/main.js'].map((path) => statSync(path).mtimeMs)
    return Math.min(...results) > Math.max(...sources.map(lastChange))
  } catch {
    return false
  }
}

export function build() {
  if (!built()) step('Building', 'npm run --silent build')
}
