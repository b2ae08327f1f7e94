import { fileURLToPath } from 'node:url'

const folder = (name) => fileURLToPath(new URL(`../${name}`, import.meta.url))

/** The short names by which imports find the application and the rules. */
export const alias = { '@': folder('src'), '@rules': folder('rules') }
