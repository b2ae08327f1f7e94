/*
 * Runs the tests from a fresh checkout: packages and a browser come first, then the checks and the
 * build. A step that fails ends the script, so vitest does not run on an old or broken build.
 */
import { existsSync } from 'node:fs'
import { findBrowser } from './browser.mjs'
import { build, install, step } from './steps.mjs'

function installBrowser() {
  if (findBrowser()) return
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    const packages = 'apt-get install -y --no-install-recommends chromium fonts-noto-cjk'
    step('Installing a browser', `apt-get update -qq && DEBIAN_FRONTEND=noninteractive ${packages} -qq`)
  }
  // Looks again, since only a program found under a known name counts.
  if (findBrowser()) return
  console.error(
    'The tests need Chromium. Install it ("sudo apt-get install chromium fonts-noto-cjk" on Debian),\n' +
      'or name the program of an installed one: CHROMIUM=/path/to/chromium npm test',
  )
  process.exit(1)
}

/** The arguments after "npm test --", which select tests. Types, lint and format are only checked without them. */
const selection = process.argv.slice(2)

install()
installBrowser()
if (!selection.length) step('Checking types, code and format', 'npm run --silent check')
build()
// The quotes keep an argument with a space together in the shell.
step('Testing', ['vitest run', ...selection.map((argument) => JSON.stringify(argument))].join(' '))
