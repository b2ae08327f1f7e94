import type { Family } from './family'

const files = import.meta.glob<{ default: Family }>(['./families/*.ts', '!**/*.test.ts'], { eager: true })

/** All bill families. Importing this file also registers them for `familyOf`. */
export const families = Object.values(files).map((file) => file.default)
