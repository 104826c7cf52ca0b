import type { GeneralSettings } from '#shared/packages/settings'
import type { Project } from '#shared/show/records'
import type { ShowContent } from './encode'

/** What an export is made of: shows, the page's own settings, and stored documents of this computer. */
export interface ExportSources {
  readonly projects: readonly Project[]
  readonly general?: Partial<GeneralSettings> | undefined
  /** As they are stored; null for what was never saved. */
  readonly outputFx: unknown
  readonly schedule: unknown
}

/** The shows as they go into the package, and the settings that it carries for them. */
export function buildShowExport({ projects }: ExportSources): ShowContent {
  return { projects }
}
