import type { Component } from 'vue'
import { filesOf } from './pages'

/** The files of all pages by path. Each is loaded when its page is first opened. */
const files = import.meta.glob<{ default: Component }>(['./pages/**/*.{vue,ts}', '!**/*.test.ts'])

export const loadFile = (path: string) => files[filesOf(path).find((file) => file in files)!]()
