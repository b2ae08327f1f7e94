import type { Component } from 'vue'
import { filesOf } from './pages'

/** Each page is a file at its own path, loaded when it is first opened. */
const files = import.meta.glob<{ default: Component }>(['./pages/**/*.{vue,ts}', '!**/*.test.ts'])

export const loadFile = (path: string) => files[filesOf(path).find((file) => file in files)!]()
