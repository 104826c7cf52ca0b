import { normalizeLyricTrimMs } from '#shared/lyrics/position'
import {
  type MonitorDisplayDocument,
  type MonitorDisplayFields,
  mergeMonitorDisplay,
  monitorSlot,
  normalizeMonitorScale,
} from '#shared/stage/monitor-display'
import { isRecord } from '#shared/values'
import type { PageEnv } from '../env'

const SCALE_KEY = 'ombrixlive.pro.monitor-scale.v1'
const TEXT_SCALE_KEY = 'ombrixlive.pro.monitor-text-scale.v1'
const lyricTrimKey = (slot: string) => `ombrixlive.pro.monitor-lyric-trim.v1.${slot}`

const SLOTS = Array.from({ length: 32 }, (_, index) => monitorSlot(index + 1))

type Storage = PageEnv['storage']

/** What an ordinary browser keeps of the boards, and what earlier versions kept there. */
export function readBrowserDisplay(storage: Storage): MonitorDisplayDocument {
  const scales = readScales(storage, SCALE_KEY)
  const texts = readScales(storage, TEXT_SCALE_KEY)
  const monitors: Record<string, MonitorDisplayFields> = {}
  for (const slot of SLOTS) {
    const [scale, text, trim] = [scales[slot], texts[slot], readTrim(storage, slot)]
    const fields = {
      ...(Number.isFinite(scale) && { scale: normalizeMonitorScale(scale) }),
      ...(isRecord(text) && {
        lyrics: normalizeMonitorScale(text.lyrics),
        cue: normalizeMonitorScale(text.cue),
      }),
      ...(trim !== null && { lyricTrimMs: normalizeLyricTrimMs(trim) }),
    }
    if (Object.keys(fields).length > 0) monitors[slot] = fields
  }
  return { version: 1, monitors }
}

/** Keeps one changed setting of a board there, too. */
export function writeBrowserDisplay(storage: Storage, slot: string, fields: MonitorDisplayFields): void {
  const { monitors } = mergeMonitorDisplay(readBrowserDisplay(storage), {
    version: 1,
    monitors: { [slot]: fields },
  })
  const scalesOf = (scale: (fields: MonitorDisplayFields) => unknown) => {
    const entries = Object.entries(monitors).map(([slot, fields]) => [slot, scale(fields)])
    const scales = Object.fromEntries(entries.filter(([, scale]) => scale !== undefined))
    return JSON.stringify({ version: 1, scales })
  }
  try {
    if (fields.scale !== undefined)
      storage.set(
        SCALE_KEY,
        scalesOf(({ scale }) => scale),
      )
    if (fields.lyrics !== undefined || fields.cue !== undefined) {
      const texts = ({ lyrics, cue }: MonitorDisplayFields) =>
        lyrics === undefined && cue === undefined ? undefined : { lyrics: lyrics ?? 100, cue: cue ?? 100 }
      storage.set(TEXT_SCALE_KEY, scalesOf(texts))
    }
    if (fields.lyricTrimMs !== undefined) storage.set(lyricTrimKey(slot), String(fields.lyricTrimMs))
  } catch {
    // Storage is switched off or full: the desktop half keeps the settings.
  }
}

function readScales(storage: Storage, key: string): Record<string, unknown> {
  try {
    const kept: unknown = JSON.parse(storage.get(key) ?? 'null')
    return isRecord(kept) && kept.version === 1 && isRecord(kept.scales) ? kept.scales : {}
  } catch {
    return {}
  }
}

function readTrim(storage: Storage, slot: string): number | null {
  try {
    const kept = storage.get(lyricTrimKey(slot)) ?? ''
    return kept.trim() !== '' && Number.isFinite(Number(kept)) ? Number(kept) : null
  } catch {
    return null
  }
}
