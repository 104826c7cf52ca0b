import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { CDPSession } from 'playwright-core'
import { createServer, type ViteDevServer } from 'vite'
import { buildFolder } from '../../tools/places.mjs'
import type { EnginePage } from '../audio/engine/page'
import { type BareBrowser, openBareBrowser } from './bare-browser'
import { openSoundServer, type SoundServer } from './sound'

/** The audio engine by itself, in a browser whose outputs can be heard. */
export class EngineApp {
  private constructor(
    readonly sound: SoundServer,
    private readonly server: ViteDevServer,
    private readonly browser: BareBrowser,
    private readonly session: CDPSession,
  ) {}

  static async open(): Promise<EngineApp> {
    const sound = await openSoundServer()
    const folder = sound.environment.XDG_RUNTIME_DIR!
    const server = await createServer({
      configFile: false,
      root: join(import.meta.dirname, '../audio/engine'),
      publicDir: join(buildFolder, 'client'),
      cacheDir: join(folder, 'packages'),
      // A package that it only finds in the running page would need a second start of that.
      optimizeDeps: { include: ['react'], noDiscovery: true },
      logLevel: 'error',
      server: { host: '127.0.0.1', port: 0, hmr: false, ws: false, fs: { strict: false } },
    })
    await server.listen()
    const origin = new URL(server.resolvedUrls!.local[0]!).origin
    const browser = await openBareBrowser('about:blank', sound.environment)
    const { page } = browser
    // The outputs have names only for those who may listen.
    await page.context().grantPermissions(['microphone'])
    await page.goto(origin)
    await page.waitForFunction(() => 'page' in window)
    return new EngineApp(sound, server, browser, await page.context().newCDPSession(page))
  }

  /** Runs something in the page, which gets the engine and a value. */
  run<Result, Value = undefined>(
    step: (page: EnginePage, value: Value) => Result | Promise<Result>,
    value?: Value,
  ): Promise<Result> {
    const call = `(${step})(window.page, ${JSON.stringify(value)})`
    return this.browser.page.evaluate(call)
  }

  /** What the page holds after unused things were thrown away. */
  async holds(): Promise<{ stages: number; heap: number }> {
    await this.session.send('Performance.enable')
    // The audio thread lets go of its stages after the first collection only.
    for (let times = 0; times < 2; times++) {
      await this.session.send('HeapProfiler.collectGarbage')
      await this.browser.page.waitForTimeout(100)
    }
    const { metrics } = await this.session.send('Performance.getMetrics')
    const value = (name: string) => metrics.find((metric) => metric.name === name)?.value ?? Number.NaN
    return { stages: value('AudioHandlers'), heap: value('JSHeapUsedSize') }
  }

  /** Processor time that all processes of the browser have used so far, in seconds. */
  async processorSeconds(): Promise<number> {
    const processes = new Map<number, { parent: number; ticks: number; own: boolean }>()
    for (const id of (await readdir('/proc')).filter((name) => /^\d+$/.test(name))) {
      const read = (name: string) => readFile(`/proc/${id}/${name}`, 'utf8').catch(() => '')
      const stat = await read('stat')
      const [, parent, ...fields] = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
      const ticks = Number(fields[9]) + Number(fields[10])
      const own = (await read('cmdline')).includes(this.browser.profile)
      processes.set(Number(id), { parent: Number(parent), ticks, own })
    }
    // Helpers of the browser rewrite their command lines: they are told by their ancestors.
    const belongs = (id: number): boolean => {
      const one = processes.get(id)
      return one !== undefined && (one.own || belongs(one.parent))
    }
    let ticks = 0
    for (const [id, one] of processes) if (belongs(id)) ticks += one.ticks
    return ticks / 100
  }

  async end(): Promise<void> {
    await Promise.all([this.browser.end(), this.server.close()])
    await this.sound.end()
  }
}
