import { fileURLToPath } from 'node:url'

const folder = (name) => fileURLToPath(new URL(`../${name}`, import.meta.url))

/** The prefixes of import paths: `@/` for `src`, `@rules/` for `rules`. */
export const alias = { '@': folder('src'), '@rules': folder('rules') }
