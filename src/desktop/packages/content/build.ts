import { isDeepStrictEqual } from 'node:util'
import { DEFAULT_TUBE_FX, normalizeOutputFx } from '#shared/audio/output-fx'
import type { GeneralSettings, PortableFx, PortableShowSettings } from '#shared/packages/settings'
import { normalizeSchedule } from '#shared/schedule/document'
import type { Project } from '#shared/show/records'
import type { ShowContent } from './encode'
import { normalizeGeneral } from './settings/general'
import { countLoudness, withoutMeasurements } from './settings/loudness'
import { filterSchedule } from './settings/schedule'
import { validateShowSettings } from './settings/validate'

/** What an export is made of: shows, the page's own settings, and stored documents of this computer. */
export interface ExportSources {
  readonly projects: readonly Project[]
  readonly general?: Partial<GeneralSettings> | undefined
  /** As they are stored; null for what was never saved. */
  readonly outputFx: unknown
  readonly schedule: unknown
}

/** The shows as they go into the package, and the settings that it carries for them. */
export function buildShowExport({ projects: given, ...sources }: ExportSources): ShowContent {
  const general = normalizeGeneral(sources.general)
  const { loudnessEnabled } = general.uiPreferences
  const projects = loudnessEnabled ? given : given.map(withoutMeasurements)
  const outputFx = exportedFx(sources.outputFx)
  const schedule = filterSchedule(normalizeSchedule(sources.schedule), projects)
  const settings: PortableShowSettings = {
    version: 1,
    general,
    ...(outputFx.enabled && { outputFx }),
    ...(schedule.rules.length > 0 && { schedule }),
    ...(loudnessEnabled && projects.some(countLoudness) && { loudness: { version: 1 } }),
  }
  validateShowSettings(settings, projects)
  return { projects, settings }
}

function exportedFx(stored: unknown): PortableFx {
  const { tube, ...rest } = normalizeOutputFx(stored)
  return isDeepStrictEqual(tube, DEFAULT_TUBE_FX) ? rest : { ...rest, tube }
}
