import { computed, ref, shallowReactive, shallowRef, type Ref } from 'vue'
import { showToast, stopWaiting } from './dialogs'
import { ignoreTaps } from './taps'
import { delays, drawn } from './timing'

export type Params = Record<string, unknown>

/** Options for the appearance and behaviour of a page. */
export interface PageStyle {
  title: string
  /** A page of the tab bar. It is opened with `switchTab`, never on top of other pages. */
  tab?: boolean
  /** White text in the status bar, for pages with a coloured header. */
  whiteText?: boolean
  barColor?: string
  /** The distance from the end, in pixels, at which a list loads its next page. */
  bottomDistance?: number
}

let pages = new Map<string, PageStyle>()

/** Registers all pages of the application. */
export const registerPages = (all: typeof pages) => void (pages = all)

/** An open page. The same path can be open more than once. */
export interface OpenPage {
  key: number
  path: string
  params: Params
  style: PageStyle
  /** Handlers of the back key, the last one called first. One that returns true keeps the page open. */
  backHandlers: (() => boolean)[]
  /** The page was saved and closes by itself, so a correction would be lost. */
  isClosing: Ref<boolean>
}

/** The open pages, from the lowest to the one in front. */
const stack = shallowRef<OpenPage[]>([])
/** Inactive tab pages, which stay mounted. */
const inactiveTabs = shallowRef<OpenPage[]>([])

export const openPages = computed(() => stack.value)
export const topPage = computed(() => stack.value.at(-1))
/** All mounted pages, in a fixed order so that none is moved in the document. */
export const livePages = computed(() => [...inactiveTabs.value, ...stack.value].sort((a, b) => a.key - b.key))

/** Resolves when a newly opened page is painted. Until then its requests to the server wait. */
let painting: Promise<void> | undefined
export const pagePainting = () => painting
function trackPainting() {
  const current = drawn().then(() => void (painting === current && (painting = undefined)))
  painting = current
}

let lastKey = 0
function create(path: string, params: Params): OpenPage {
  trackPainting()
  ignoreTaps()
  return {
    key: ++lastKey,
    path,
    params: JSON.parse(JSON.stringify(params)),
    style: pages.get(path)!,
    backHandlers: shallowReactive([]),
    isClosing: ref(false),
  }
}

const decode = (text: string) => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Parses a page address: "/pages/a/b?id=1" or, relative to the current page, "../a/b", "./b" or "b". */
function readTarget(target: string, from: string): { path: string; params: Params } {
  const [, address, query] = /^([^?]*)\??(.*)$/s.exec(target)!
  const path = pages.has(address) ? address : new URL(address, `http://app/${from}`).pathname.slice(1)
  const pairs = query.split('&').filter(Boolean)
  const params = pairs.map((pair) => [pair.split('=')[0], decode(pair.slice(pair.indexOf('=') + 1))])
  return { path, params: Object.fromEntries(params) }
}

function find(target: string, params: Params) {
  const found = readTarget(target, topPage.value?.path ?? '')
  if (pages.has(found.path)) return { path: found.path, params: { ...found.params, ...params } }
  console.error(`There is no page ${found.path}`)
  showToast('页面不存在')
}

let lastOpened = { target: '', time: 0 }

/** Opens a page on top. `params` are passed as objects, and never appear in a URL. */
export function navigateTo(target: string, params: Params = {}): void {
  const now = performance.now()
  if (target === lastOpened.target && now - lastOpened.time < delays.doubleTap) return
  const found = find(target, params)
  if (!found) return
  if (pages.get(found.path)!.tab) return switchTab(found.path)
  lastOpened = { target, time: now }
  stack.value = [...stack.value, create(found.path, found.params)]
}

/** Closes the given number of pages, but never the lowest one. */
export function navigateBack(delta = 1): void {
  lastOpened.target = ''
  ignoreTaps(delays.secondTap)
  stack.value = stack.value.slice(0, Math.max(1, stack.value.length - delta))
}

/** Closes all pages, inactive tabs included, and opens the given one. */
export function reLaunch(target: string, params: Params = {}): void {
  const found = find(target, params)
  if (!found) return
  inactiveTabs.value = []
  stack.value = [create(found.path, found.params)]
}

/** Closes all pages above the tabs, and shows the given tab. */
export function switchTab(target: string): void {
  const found = find(target, {})
  const front = stack.value[0]
  if (!found || (front?.path === found.path && stack.value.length === 1)) return
  lastOpened.target = ''
  const tabs = [...inactiveTabs.value, ...(front?.style.tab ? [front] : [])]
  const tab = tabs.find((page) => page.path === found.path) ?? create(found.path, {})
  inactiveTabs.value = tabs.filter((page) => page !== tab)
  stack.value = [tab]
}

/** Closes all pages but the one in front, inactive tabs included. */
export function closeOtherPages(): void {
  inactiveTabs.value = []
  stack.value = stack.value.slice(-1)
}

/** Creates all open pages again after a change of the account book, which pages read only when created. */
export function rebuildPages(): void {
  const renew = (page: OpenPage) => create(page.path, page.params)
  inactiveTabs.value = []
  stack.value = stack.value.map(renew)
}

/** Handles the back key: closes the page in front, unless one of its handlers returns true. */
export function pressBack(): void {
  stopWaiting()
  const handlers = [...(topPage.value?.backHandlers ?? [])].reverse()
  if (!handlers.some((handle) => handle())) navigateBack()
}
