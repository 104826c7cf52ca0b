import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { root } from '../../tools/places.mjs'

/** Gives a running page one more module of its sources, with its styles, as the global `name`. */
export async function lendModule(page: Page, path: string, name: string): Promise<void> {
  const bundles = (await build({
    configFile: false,
    logLevel: 'error',
    root,
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, lib: { entry: join(root, 'src/page', path), formats: ['iife'], name } },
  })) as Rolldown.RolldownOutput[]
  for (const file of bundles[0]!.output) {
    if (file.type === 'chunk') await page.evaluate(`${file.code}; window.${name} = ${name}`)
    else await page.addStyleTag({ content: String(file.source) })
  }
}
