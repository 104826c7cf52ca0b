import { type Browser, type CDPSession, chromium, type Locator, type Page } from 'playwright-core'

export interface PhoneOptions {
  width?: number
  height?: number
  /** The language that the phone's browser asks for. */
  locale?: string
}

export interface Point {
  x: number
  y: number
}

/** A phone in the hall: a browser of its own, with touch, that was opened by a link. */
export class Phone {
  /** All that the page has written to its console: a sound page writes nothing. */
  readonly complaints: string[] = []

  private constructor(
    private readonly browser: Browser,
    readonly page: Page,
    private readonly session: CDPSession,
  ) {
    page.on('console', (message) => this.complaints.push(message.text()))
    page.on('pageerror', (error) => this.complaints.push(String(error)))
  }

  static async open(
    link: string,
    { width = 390, height = 844, locale = 'zh-CN' }: PhoneOptions = {},
  ): Promise<Phone> {
    const browser = await chromium.launch({
      executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
      args: ['--no-sandbox'],
    })
    try {
      const context = await browser.newContext({
        viewport: { width, height },
        locale,
        hasTouch: true,
        isMobile: true,
        deviceScaleFactor: 2,
      })
      const page = await context.newPage()
      const phone = new Phone(browser, page, await context.newCDPSession(page))
      await page.goto(link)
      return phone
    } catch (error) {
      await browser.close()
      throw error
    }
  }

  /** Taps what carries this text or accessible name. */
  async tap(name: string): Promise<void> {
    const { page } = this
    await page
      .getByRole('button', { name, exact: true })
      .or(page.getByText(name, { exact: true }))
      .first()
      .tap()
  }

  async sees(text: string): Promise<void> {
    await this.page.getByText(text).first().waitFor()
  }

  /** Puts fingers down, moves them, or lifts those that are no longer named. */
  async touch(...fingers: Point[]): Promise<void> {
    const { session } = this
    const points = fingers.map((point, id) => ({ ...point, id }))
    const type =
      fingers.length > this.#fingers
        ? 'touchStart'
        : fingers.length === this.#fingers
          ? 'touchMove'
          : 'touchEnd'
    this.#fingers = fingers.length
    await session.send('Input.dispatchTouchEvent', { type, touchPoints: points })
  }

  #fingers = 0

  /** Presses, holds for some milliseconds, moves to another place in steps, and lets go. */
  async drag(from: Point, to: Point, { holdMs = 0, steps = 8 } = {}): Promise<void> {
    await this.touch(from)
    await this.page.waitForTimeout(holdMs)
    for (let step = 1; step <= steps; step++) {
      const part = step / steps
      await this.touch({ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part })
    }
    await this.touch()
  }

  async end(): Promise<void> {
    await this.browser.close()
  }
}

/** The middle of something that stands on the page. */
export async function middleOf(element: Locator): Promise<Point> {
  const box = await element.boundingBox()
  if (!box) throw new Error('It does not stand on the page')
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}
