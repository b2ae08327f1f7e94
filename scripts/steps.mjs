import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync, statSync } from 'node:fs'

/** The steps that the scripts for starting, developing, testing and measuring share. */

/** Runs a shell command and shows its output. If it fails, the script ends. */
export function step(name, command) {
  console.log(`${name} …`)
  const { status } = spawnSync(command, { shell: true, stdio: 'inherit' })
  if (status === 0) return
  console.error(`\n${name} failed: ${command}`)
  process.exit(status || 1)
}

/** Ends this process together with npm, which runs it in a shell that does not pass signals on. */
export function endWithNpm() {
  const shell = process.ppid
  if (process.env.npm_lifecycle_event) setInterval(() => process.ppid === shell || process.exit(), 500).unref()
}

/** Whether the installed packages have the versions of the lock file. */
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

/**
 * The time of the last change of a file or of anything in a folder. It uses the ctime, because copied files can keep
 * their old mtime. That of the folder itself changes when a file is deleted.
 */
function lastChange(path) {
  const status = statSync(path)
  const inside = status.isDirectory() ? readdirSync(path).map((name) => lastChange(`${path}/${name}`)) : []
  return Math.max(status.ctimeMs, ...inside)
}

/** Whether the last build is newer than all sources. */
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
