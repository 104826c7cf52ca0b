import { type Browser, type CDPSession, chromium, type Locator, type Page } from 'playwright-core'
import type { Cable } from './cable'

export interface PhoneOptions {
  width?: number
  height?: number
  /** The language that the phone's browser asks for. */
  locale?: string
  /** The way to the link's address, when it isn't the usual one. */
  cable?: Pick<Cable, 'address'>
  /** Runs in the page before its own scripts, to take from the browser what some lack. */
  prepare?: () => void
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
    { width = 390, height = 844, locale = 'zh-CN', cable, prepare = () => {} }: PhoneOptions = {},
  ): Promise<Phone> {
    const browser = await chromium.launch({
      executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
      args: [
        '--no-sandbox',
        ...(cable ? [`--host-resolver-rules=MAP ${new URL(link).host} ${cable.address}`] : []),
      ],
    })
    try {
      const context = await browser.newContext({
        viewport: { width, height },
        locale,
        hasTouch: true,
        isMobile: true,
        deviceScaleFactor: 2,
      })
      await context.addInitScript(prepare)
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
    await this.page.getByText(text).filter({ visible: true }).first().waitFor()
  }

  /** Puts fingers down, moves them, or lifts those that are no longer named. */
  async touch(...fingers: Point[]): Promise<void> {
    const { session } = this
    const points = fingers.map((point, id) => ({ ...point, id }))
    const before = this.#fingers
    this.#fingers = points
    const [type, touchPoints] =
      points.length > before.length
        ? (['touchStart', points] as const)
        : points.length === before.length
          ? (['touchMove', points] as const)
          : // An end names those that are lifted.
            (['touchEnd', before.slice(points.length)] as const)
    await session.send('Input.dispatchTouchEvent', { type, touchPoints })
  }

  #fingers: readonly (Point & { id: number })[] = []

  /** Presses, holds for some milliseconds, moves to another place in steps, and lets go. */
  async drag(from: Point, to: Point, { holdMs = 0, steps = 8 } = {}): Promise<void> {
    await this.touch(from)
    await this.page.waitForTimeout(holdMs)
    for (let step = 1; step <= steps; step++) {
      const part = step / steps
      await this.touch({ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part })
    }
    await this.touch()
    // No hand taps sooner, and the browser would take the tap for a part of this.
    await this.page.waitForTimeout(300)
  }

  async end(): Promise<void> {
    await this.browser.close()
  }
}

/** The middle of something that stands on the page, or soon will. */
export async function middleOf(element: Locator): Promise<Point> {
  await element.waitFor()
  const { x, y, width, height } = (await element.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/** Lets phones in, and answers the links that the player shows. It tells them its state within two seconds. */
export async function letPhonesIn({ page }: { page: Page }): Promise<{ remote: string; display: string }> {
  const { lanUrls, monitorLanUrls } = await page.evaluate(() => window.ombrixProRemote!.start())
  return { remote: lanUrls[0]!, display: monitorLanUrls[0]! }
}
