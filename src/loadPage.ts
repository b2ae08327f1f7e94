import { defineAsyncComponent, h, inject, type Component, type InjectionKey } from 'vue'
import PageFrame from './components/PageFrame.vue'
import PageNotice from './components/PageNotice.vue'
import StateNote from './components/StateNote.vue'
import { firstPage, signInPage } from './pages'
import { delays } from './platform/timing'

/** The pages with which the application starts do not wait for the table of all files. */
const first: Record<string, () => Promise<{ default: Component }>> = {
  [firstPage]: () => import('./pages/home/home.vue'),
  [signInPage]: () => import('./pages/login/login.vue'),
}

const load = async (path: string) => first[path]?.() ?? (await import('./pageFiles')).loadFile(path)

const Loading = () => h(PageFrame, { 'aria-busy': true }, () => h(StateNote, { state: 'loading' }))

const NotLoaded = () => h(PageNotice, { text: '页面没有加载出来', action: '重新加载', onAction: inject(buildPage) })

/** Builds the page anew, and loads its code if that is still missing. */
export const buildPage: InjectionKey<() => void> = Symbol('build')

const loaded = new Map<string, Component>()

export function pageComponent(path: string): Component {
  const component =
    loaded.get(path) ??
    defineAsyncComponent({
      loader: () => load(path),
      loadingComponent: Loading,
      errorComponent: NotLoaded,
      delay: delays.pageCode,
    })
  loaded.set(path, component)
  return component
}
