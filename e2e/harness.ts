import { chromium, type Browser, type Page } from 'playwright-core'
import { expect, test as base } from 'vitest'
import { findBrowser } from '../scripts/browser.mjs'
import { Server, samplePassword } from './server'

declare global {
  /** What the application has told the user, the newest last. */
  var messages: string[]
}

/** Every delay of the application is this much shorter. */
const pace = 0.02
/** Longer than the longest of them, in milliseconds: a page that has asked for nothing in this time is complete. */
const quiet = 100

export const owner = '13800000000'

/** With these the server admits a fault of its own; every other refusal is meant for the user. */
const serverFaults = /服务器没有这个功能|服务器出错了/

/** Runs in the browser before the application. A message may be gone before a test can look for it. */
function prepare(pace: number) {
  globalThis.delayPace = pace
  globalThis.messages = []
  // The sample's weekly advert has had its turn. A sandboxed frame has no storage.
  if (origin !== 'null') localStorage.AD_INTERVAL_3 ??= Date.now()
  new MutationObserver(() => {
    const message = document.querySelector('[role=alert]')?.textContent?.trim()
    if (message && message !== messages.at(-1)) messages.push(message)
  }).observe(document, { childList: true, subtree: true, characterData: true })
}

/** The application on a phone, as a user sees it. */
export class Phone {
  private errors: string[] = []
  private requests = 0

  private constructor(readonly page: Page) {
    page.on('console', (message) => {
      if (message.type() === 'error') this.errors.push(`${message.text()} (${message.location().url})`)
    })
    page.on('pageerror', (error) => this.errors.push(error.stack ?? error.message))
    page.on('response', async (response) => {
      const text = response.url().includes('/api/') ? await response.text().catch(() => '') : ''
      if (serverFaults.test(text)) this.errors.push(`${response.request().method()} ${response.url()} ${text}`)
    })
    page.on('request', () => this.requests++)
    page.on('requestfinished', () => this.requests--)
    page.on('requestfailed', () => this.requests--)
  }

  static async start(browser: Browser, address: string) {
    const screen = { viewport: { width: 375, height: 740 }, isMobile: true, hasTouch: true }
    const context = await browser.newContext({ ...screen, locale: 'zh-CN' })
    context.setDefaultTimeout(15_000)
    await context.addInitScript(prepare, pace)
    const phone = new Phone(await context.newPage())
    await phone.page.goto(address)
    return phone
  }

  async enter(user: string, password: string): Promise<void> {
    await this.page.getByPlaceholder('请输入您的手机号码').fill(user)
    await this.page.getByPlaceholder('请输入登录密码').fill(password)
    const consent = this.page.getByRole('checkbox')
    if ((await consent.getAttribute('aria-checked')) === 'false') {
      await consent.click()
      await this.page.getByRole('button', { name: '同意', exact: true }).click()
    }
    await this.page.getByRole('button', { name: '登录', exact: true }).click()
  }

  async signIn(user = owner): Promise<void> {
    await this.enter(user, samplePassword)
    await this.shows('pages/home/home')
  }

  /** Opens a page over the one in front, without the taps that lead to it. */
  async open(path: string, params: Record<string, unknown> = {}): Promise<void> {
    await this.page.evaluate(([path, params]) => openPage!(path, params), [path, params] as const)
    await this.shows(path)
  }

  /** Waits until the page is in front and its code has been loaded. */
  shows = (path: string) =>
    this.page.locator(`[data-page="${path}"]:visible > :not([aria-busy])`).first().waitFor({ state: 'attached' })

  /** Of the buttons with this name, the one in front. */
  button = (name: string | RegExp) => this.page.getByRole('button', { name, exact: true }).last()
  press = (name: string | RegExp) => this.button(name).click()

  /** The rows of the list in sight: all, or those with a text. */
  rows = (hasText?: string) => this.page.locator('.list-row:visible', { hasText })

  hears = (message: string) =>
    this.page.waitForFunction((text) => messages.some((shown) => shown.includes(text)), message)

  /** Whether the browser would ask before it reloads the application. */
  guardsWork = () => this.page.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })))

  /** Waits until nothing more is loaded. */
  async settles(): Promise<void> {
    const step = 25
    for (let time = 0; time < quiet; time = this.requests ? 0 : time + step) await this.page.waitForTimeout(step)
  }

  /** The errors in the console since the last call. What a test leaves there makes it fail. */
  async takeErrors(): Promise<string[]> {
    await this.settles()
    return this.errors.splice(0)
  }
}

/** One server and one browser for each file, a new phone for each test. */
export const test = base
  .extend('server', { scope: 'file' }, async ({}, { onCleanup }) => {
    const server = await Server.create()
    onCleanup(() => server.remove())
    return server
  })
  .extend('browser', { scope: 'file' }, async ({}, { onCleanup }) => {
    const quietly = [
      '--disable-quic',
      '--no-first-run',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
    ]
    const executablePath = findBrowser()
    if (!executablePath) throw new Error('There is no browser: run "npm test", which finds or installs one.')
    const browser = await chromium.launch({
      executablePath,
      args: [...quietly, '--enable-blink-features=WebBluetooth', '--use-fake-device-for-media-stream'],
    })
    onCleanup(() => browser.close())
    return browser
  })
  .extend('phone', async ({ server, browser }, { onCleanup }) => {
    const phone = await Phone.start(browser, server.address)
    onCleanup(async () => {
      const errors = await phone.takeErrors()
      await phone.page.context().close()
      expect(errors).toEqual([])
    })
    return phone
  })
