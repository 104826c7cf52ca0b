import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { browserFlags } from '../../src/desktop/host/chromium/browser/browser-flags'
import { findProgram } from '../../src/desktop/system/find-program.mjs'
import { lookOn } from './onlooker'
import { start } from './processes'
import { openScreen } from './screen'

export interface BareBrowser {
  readonly page: Page
  /** Stands on its command line and on no other. */
  readonly profile: string
  /** In milliseconds since the epoch. */
  readonly startedAt: number
  end(): Promise<void>
}

/** The player's browser, started as the player starts it, with another page and without the player. */
export async function openBareBrowser(
  address: string,
  environment: Record<string, string> = {},
): Promise<BareBrowser> {
  const screen = await openScreen()
  const profile = await mkdtemp(join(tmpdir(), 'bare-browser-'))
  const flags = browserFlags({
    profile,
    address,
    width: 1440,
    height: 900,
    asRoot: process.getuid?.() === 0,
    testPort: true,
    scheme: 'light',
  })
  const startedAt = Date.now()
  const running = start(findProgram('browser')!, flags, {
    env: { ...process.env, ...environment, DISPLAY: screen.display },
    stdio: ['ignore', 'pipe', 'pipe', 'pipe', 'pipe'],
  })
  const end = async () => {
    await running.stop('SIGKILL')
    await screen.end()
    await rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }
  try {
    const browser = await lookOn(profile)
    return { page: browser.contexts()[0]!.pages()[0]!, profile, startedAt, end }
  } catch (error) {
    await end()
    throw error
  }
}
