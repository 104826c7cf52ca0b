import type { Page } from 'playwright-core'
import { until } from './processes'

/** A large window is zoomed, and that is looked at four times a second. */
const ZOOMED_MS = 600

/** The real window: the program would undo a size that is only simulated. */
export async function resizeWindow(page: Page, width: number, height: number): Promise<void> {
  const shown = () => page.evaluate(() => [outerWidth, outerHeight, innerWidth, innerHeight])
  const session = await page.context().newCDPSession(page)
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId, bounds: { width, height } })
  await session.detach()
  let before = ''
  await until(`a window of ${width} × ${height}`, async () => {
    const now = (await shown()).join(' ')
    const stands = now === before && now.startsWith(`${width} ${height} `)
    before = now
    if (!stands) await page.waitForTimeout(ZOOMED_MS)
    return stands
  })
}
