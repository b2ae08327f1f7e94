import { chromium, type Browser, type Locator, type Page } from 'playwright-core'
import { expect, test as base } from 'vitest'
import { findBrowser } from '../scripts/browser.mjs'
import { Server, samplePassword } from './server'

declare global {
  /** The messages that the application has shown, the newest last. */
  var messages: string[]
}

/** The factor by which the tests shorten the delays of the application. */
const pace = 0.02
/** A page counts as loaded when it has had no open request for this long, in milliseconds. */
const idleTime = 100

export const owner = '13800000000'

/** Messages that reveal a fault of the server. All other refusals are meant for the user. */
const serverFaults = /服务器没有这个功能|服务器出错了/

/** Runs in the browser before the application. Records all messages, since they can disappear before a test looks. */
function prepare(pace: number) {
  globalThis.delayPace = pace
  globalThis.messages = []
  // Marks the weekly advert of the sample business as shown. Sandboxed frames have no localStorage.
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

  /** The button with this name. If there are several, the last one belongs to the page or dialog in front. */
  button = (name: string | RegExp) => this.page.getByRole('button', { name, exact: true }).last()
  press = (name: string | RegExp) => this.button(name).click()

  /** The rows of the visible list: all, or those that contain a text. */
  rows = (hasText?: string) => this.page.locator('.list-row:visible', { hasText })

  /** Waits for a message that contains the text. Earlier messages count as well. */
  showsMessage = (message: string) =>
    this.page.waitForFunction((text) => messages.some((shown) => shown.includes(text)), message)

  /** Whether a field is in sight when the keyboard of a small phone opens and leaves a screen of this height. */
  async isAboveKeyboard(field: Locator, height: number): Promise<boolean> {
    await field.focus()
    await this.page.setViewportSize({ width: 320, height })
    return field.evaluate((input) => {
      // As browsers do when the keyboard opens.
      input.scrollIntoView({ block: 'nearest' })
      const { x, y, width, height } = input.getBoundingClientRect()
      return [y + 4, y + height - 4].every((edge) => document.elementFromPoint(x + width / 2, edge) === input)
    })
  }

  /** Whether the browser would ask before it reloads the application. */
  warnsBeforeReload = () => this.page.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })))

  /** Waits until the page has finished loading. */
  async settles(): Promise<void> {
    const step = 25
    for (let time = 0; time < idleTime; time = this.requests ? 0 : time + step) await this.page.waitForTimeout(step)
  }

  /** Returns the errors since the last call, and clears them. Errors that are left after a test make it fail. */
  async takeErrors(): Promise<string[]> {
    await this.settles()
    return this.errors.splice(0)
  }

  /** Switches system parameters on, for this phone only: also in what it reads from the server later. */
  async switchOn(...names: string[]) {
    await this.page.route('**/queryByHmxAccountBookId*', async (route) => {
      const reply = await (await route.fetch()).json()
      for (const entry of reply.result.sysConfigList) if (names.includes(entry.code)) entry.value = '1'
      await route.fulfill({ json: reply })
    })
    await this.settles()
    const switched = Object.fromEntries(names.map((name) => [name, true]))
    await this.page.evaluate(
      (on) => tabStorage!.set('sysConfigList', { ...tabStorage!.get<object>('sysConfigList'), ...on }),
      switched,
    )
  }
}

/** Each test file has its own server and browser, and each test a new phone. */
export const test = base
  .extend('server', { scope: 'file' }, async ({}, { onCleanup }) => {
    const server = await Server.create()
    onCleanup(() => server.remove())
    return server
  })
  .extend('browser', { scope: 'file' }, async ({}, { onCleanup }) => {
    const withoutBackgroundTraffic = [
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
      args: [...withoutBackgroundTraffic, '--enable-blink-features=WebBluetooth', '--use-fake-device-for-media-stream'],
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
