import { defineAsyncComponent, h, inject, type Component, type InjectionKey } from 'vue'
import PageNotice from './components/PageNotice.vue'
import { signInPage } from './pages'

/** The table of all files is larger than the sign-in page, which therefore comes without it. */
const load = async (path: string) =>
  path === signInPage ? import('./pages/login/login.vue') : (await import('./pageFiles')).loadFile(path)

const NotLoaded = () =>
  h(PageNotice, { text: '页面没有加载出来，请检查网络。', action: '重新加载', onAction: inject(buildPage) })

/** Builds the page anew, and loads its code if that is still missing. */
export const buildPage: InjectionKey<() => void> = Symbol('build')

const loaded = new Map<string, Component>()

export function pageComponent(path: string): Component {
  const loader = () => load(path)
  const component = loaded.get(path) ?? defineAsyncComponent({ loader, errorComponent: NotLoaded, delay: 0 })
  loaded.set(path, component)
  return component
}
