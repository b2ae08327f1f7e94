import { defineAsyncComponent, h, inject, type Component, type InjectionKey } from 'vue'
import PageNotice from './components/PageNotice.vue'
import { filesOf } from './pages'

/** Each page is a file at its own path, loaded when it is first opened. */
const files = import.meta.glob<{ default: Component }>(['./pages/**/*.{vue,ts}', '!**/*.test.ts'])

const NotLoaded = () =>
  h(PageNotice, { text: '页面没有加载出来，请检查网络。', action: '重新加载', onAction: inject(buildPage) })

/** Builds the page anew, and loads its code if that is still missing. */
export const buildPage: InjectionKey<() => void> = Symbol('build')

const loaded = new Map<string, Component>()

export function pageComponent(path: string): Component {
  const load = filesOf(path)
    .map((file) => files[file])
    .find(Boolean)!
  const component = loaded.get(path) ?? defineAsyncComponent({ loader: load, errorComponent: NotLoaded, delay: 0 })
  loaded.set(path, component)
  return component
}
