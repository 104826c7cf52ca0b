import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { PlayerApp } from '../harness/player-app'

/** The port at which the browser of a player answers; no number until it does. */
export async function browserPort({ folder }: PlayerApp): Promise<number> {
  const file = join(folder, 'browser', 'DevToolsActivePort')
  return Number.parseInt(await readFile(file, 'utf8').catch(() => ''), 10)
}

export interface BrowserPage {
  id: string
  type: string
  title: string
}

/** What the browser tells of its pages, without a hand on them. */
export async function browserPages(app: PlayerApp): Promise<BrowserPage[]> {
  return (await fetch(`http://127.0.0.1:${await browserPort(app)}/json/list`)).json()
}
