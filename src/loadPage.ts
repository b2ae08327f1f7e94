import { defineAsyncComponent, h, inject, type Component, type InjectionKey } from 'vue'
import PageFrame from './components/PageFrame.vue'
import PageNotice from './components/PageNotice.vue'
import StateNote from './components/StateNote.vue'
import { firstPage, signInPage } from './pages'
import { delays } from './platform/timing'

/** The pages that can open at the start. They are imported directly, without first loading the table of all pages. */
const startPages: Record<string, () => Promise<{ default: Component }>> = {
  [firstPage]: () => import('./pages/home/home.vue'),
  [signInPage]: () => import('./pages/login/login.vue'),
}

const load = async (path: string) => startPages[path]?.() ?? (await import('./pageFiles')).loadFile(path)

const Loading = () => h(PageFrame, { 'aria-busy': true }, () => h(StateNote, { state: 'loading' }))

const NotLoaded = () => h(PageNotice, { text: '页面没有加载出来', action: '重新加载', onAction: inject(recreatePage) })

/** Provides a function that creates the current page again. It also loads the code of the page if that has failed. */
export const recreatePage: InjectionKey<() => void> = Symbol('recreatePage')

const components = new Map<string, Component>()

export function pageComponent(path: string): Component {
  const component =
    components.get(path) ??
    defineAsyncComponent({
      loader: () => load(path),
      loadingComponent: Loading,
      errorComponent: NotLoaded,
      delay: delays.pageCode,
    })
  components.set(path, component)
  return component
}
