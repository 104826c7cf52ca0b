import { expect, it } from 'vitest'
import type { DesktopBridge } from '#shared/bridge/table'
import type { MonitorDisplayDocument, MonitorDisplaySaved } from '#shared/stage/monitor-display'
import { mergeMonitorDisplay, NO_MONITORS } from '#shared/stage/monitor-display'
import { createDisplaySettings } from './display-settings'

const monitors = (given: MonitorDisplayDocument['monitors']): MonitorDisplayDocument => ({
  version: 1,
  monitors: given,
})
const settled = () => new Promise((resolve) => setTimeout(resolve))

/** The desktop half with what it had at the start, and what it has now. */
function start(initial = NO_MONITORS, now = initial, kept: Record<string, string> = {}) {
  const desktop = { document: now, asked: [] as unknown[], fails: '' }
  const storage = {
    get: (key: string) => kept[key] ?? null,
    set: (key: string, text: string) => void Object.assign(kept, { [key]: text }),
  }
  const ombrixDesktop = {
    initialMonitorPreferences: { ...initial, unavailable: false },
    async saveMonitorPreferences(
      patch: MonitorDisplayDocument,
      missingOnly: boolean,
    ): Promise<MonitorDisplaySaved> {
      desktop.asked.push(patch.monitors)
      if (desktop.fails) return { ok: false, error: desktop.fails }
      desktop.document = mergeMonitorDisplay(desktop.document, patch, missingOnly)
      return { ok: true, state: { ...desktop.document, unavailable: false } }
    },
  }
  const settings = createDisplaySettings({
    env: { storage } as never,
    desktop: { ombrixDesktop } as unknown as DesktopBridge,
  })
  return { settings, desktop, kept }
}

it('shows what was set before the page was loaded anew', async () => {
  const { settings } = start(NO_MONITORS, monitors({ '2': { scale: 150 } }))
  settings.subscribeMonitorPreferences(() => {})
  await settled()
  expect(settings.getMonitorPreferences(2).scale).toBe(150)
  expect(settings.getMonitorPreferences(2)).toBe(settings.getMonitorPreferences(2))
})

it('tells the desktop half once what only the browser knew, and never lets it win', async () => {
  const kept = {
    'ombrixlive.pro.monitor-scale.v1': '{"version":1,"scales":{"1":80,"2":"big"}}',
    'ombrixlive.pro.monitor-lyric-trim.v1.1': '-340',
    'ombrixlive.pro.monitor-lyric-trim.v1.2': ' ',
  }
  const { settings, desktop } = start(monitors({ '1': { scale: 120 } }), undefined, kept)
  settings.change(3, { cue: 150 })
  await settled()
  expect(desktop.asked).toEqual([{ '1': { scale: 80, lyricTrimMs: -300 } }, { '3': { cue: 150 } }])
  expect(desktop.document.monitors).toEqual({ '1': { scale: 120, lyricTrimMs: -300 }, '3': { cue: 150 } })
  expect(JSON.parse(kept['ombrixlive.pro.monitor-text-scale.v1' as keyof typeof kept])).toEqual({
    version: 1,
    scales: { '3': { lyrics: 100, cue: 150 } },
  })
})

it('keeps a change that could not be saved, and says so until one is', async () => {
  const { settings, desktop } = start()
  desktop.fails = 'full'
  settings.change(1, { scale: 143 })
  await settled()
  expect(settings.getMonitorPreferences(1)).toMatchObject({ scale: 145, error: 'full' })
  desktop.fails = ''
  settings.change(1, { scale: 150 })
  await settled()
  expect(settings.getMonitorPreferences(1)).toMatchObject({ scale: 150, error: '' })
})
