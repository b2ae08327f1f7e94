import type { Family } from './family'

const files = import.meta.glob<{ default: Family }>(['./families/*.ts', '!**/*.test.ts'], { eager: true })

/** Importing this file registers all bill families. */
export const families = Object.values(files).map((file) => file.default)
