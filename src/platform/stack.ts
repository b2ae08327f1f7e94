import { computed, shallowReactive, shallowRef } from 'vue'
import { showToast } from './dialogs'
import { after, delays, drawn } from './timing'

export type Params = Record<string, unknown>

/** How the window of a page looks; most pages set nothing of it. */
export interface PageStyle {
  title: string
  /** One of the four pages of the tab bar: switched to, never pushed. */
  tab?: boolean
  /** The plain bar with the title, in place of a header of the page's own. */
  systemBar?: boolean
  /** White text in the status bar, on a coloured header. */
  whiteText?: boolean
  barColor?: string
  /** Pulling the page down reloads it. */
  pullDown?: boolean
  /** How near the end, in pixels, a list asks for more. */
  bottomDistance?: number
}

let pages = new Map<string, PageStyle>()

/** Tells the stack which pages there are. */
export const knowPages = (all: typeof pages) => void (pages = all)

/** A page that the user has opened. The same path may be open twice. */
export interface OpenPage {
  key: number
  path: string
  params: Params
  style: PageStyle
  /** Asked, last one first, when the user presses back; true means that the press is dealt with. */
  backHandlers: (() => boolean)[]
}

/** The pages that lie over each other, the lowest first. */
const stack = shallowRef<OpenPage[]>([])
/** Tab pages that were loaded before and wait behind the tab in front. */
const restingTabs = shallowRef<OpenPage[]>([])

export const openPages = computed(() => stack.value)
export const topPage = computed(() => stack.value.at(-1))
/** Every page that is alive, in a steady order so that none is moved in the document. */
export const livePages = computed(() => [...restingTabs.value, ...stack.value].sort((a, b) => a.key - b.key))

/** While a page is being drawn, its own questions to the server wait. */
let drawing: Promise<void> | undefined
export const pageDrawing = () => drawing
function draw() {
  const current = drawn().then(() => void (drawing === current && (drawing = undefined)))
  drawing = current
}

let lastKey = 0
function create(path: string, params: Params): OpenPage {
  draw()
  return {
    key: ++lastKey,
    path,
    params: JSON.parse(JSON.stringify(params)),
    style: pages.get(path)!,
    backHandlers: shallowReactive([]),
  }
}

const decode = (text: string) => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Reads a target: "/pages/a/b?id=1", "../a/b", "./b" or "b", the last three seen from the page that opens it. */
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

/** Opens a page over the others. Its parameters reach it whole and never stand in an address. */
export function navigateTo(target: string, params: Params = {}): void {
  const now = performance.now()
  if (target === lastOpened.target && now - lastOpened.time < delays.doubleTap) return
  const found = find(target, params)
  if (!found) return
  if (pages.get(found.path)!.tab) return switchTab(found.path)
  lastOpened = { target, time: now }
  stack.value = [...stack.value, create(found.path, found.params)]
}

/** Set for a moment after a page was closed. */
export let justClosed = false

/** Closes the given number of pages; the lowest one stays. */
export function navigateBack(delta = 1): void {
  lastOpened.target = ''
  justClosed = true
  after(delays.secondTap, () => (justClosed = false))
  stack.value = stack.value.slice(0, Math.max(1, stack.value.length - delta))
}

/** Closes every page, the tabs behind too, and opens this one. */
export function reLaunch(target: string, params: Params = {}): void {
  const found = find(target, params)
  if (!found) return
  restingTabs.value = []
  stack.value = [create(found.path, found.params)]
}

/** Closes what lies over the tabs and brings this one to the front. */
export function switchTab(target: string): void {
  const found = find(target, {})
  const front = stack.value[0]
  if (!found || (front?.path === found.path && stack.value.length === 1)) return
  lastOpened.target = ''
  const tabs = [...restingTabs.value, ...(front?.style.tab ? [front] : [])]
  const wanted = tabs.find((page) => page.path === found.path) ?? create(found.path, {})
  restingTabs.value = tabs.filter((page) => page !== wanted)
  stack.value = [wanted]
}

/** Builds every open page anew, since each took its account book when it was created. */
export function rebuildPages(): void {
  const renew = (page: OpenPage) => create(page.path, page.params)
  restingTabs.value = []
  stack.value = stack.value.map(renew)
}

/** What the back key does: the page in front may deal with it, else it is closed. */
export function pressBack(): void {
  const handlers = [...(topPage.value?.backHandlers ?? [])].reverse()
  if (!handlers.some((handle) => handle())) navigateBack()
}
