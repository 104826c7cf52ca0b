import type { ShowImportResult } from '#shared/packages/records'
import type { SectionId } from '#shared/packages/settings'
import type { MediaTools } from '../../media/media-tools'
import type { SavedLibrary } from '../../show/saved-library'
import { describeSettings, importedShowSettings } from '../content/selection'
import type { ExtractedShowPackage } from '../format/read-package'
import type { ReportStep } from '../format/step-progress'
import { countAllMusic } from '../show-summary'
import type { TransferTask } from '../transfers/transfer-tasks'
import { remapImportedProject } from './remap'
import { storeMedia } from './store-media'

/** An extracted package, and which of its settings the operator wants. */
export interface ImportSource {
  readonly extracted: ExtractedShowPackage
  readonly sections: ReadonlySet<SectionId>
  readonly fileName: string
  readonly sourcePath?: string
}

interface Work {
  readonly library: Pick<SavedLibrary, 'requireRoom'>
  readonly tools: MediaTools
  readonly task: TransferTask
  readonly report: ReportStep
}

/** Makes shows of this library out of an extracted package, whose folder goes in any case. */
export async function bringIn(
  { extracted, sections, ...source }: ImportSource,
  { library, tools, task, report }: Work,
): Promise<ShowImportResult> {
  try {
    task.check()
    if (extracted.canceled) return { canceled: true }
    await library.requireRoom(extracted.projects)
    const { signal } = task
    const media = await storeMedia(tools, extracted.mediaFiles, { signal, onProgress: report })
    task.check()
    report({ phase: 'finishing' })
    const { settings } = extracted.manifest
    const projects = extracted.projects.map((project) => remapImportedProject(project, media))
    const shows = { source: extracted.projects, imported: projects }
    const importedSettings = importedShowSettings(settings, sections, shows)
    const { availableSections } = describeSettings({ projects: extracted.projects, settings })
    task.commit()
    report({ phase: 'finishing' })
    return {
      canceled: false,
      projects,
      project: projects[0]!,
      projectCount: projects.length,
      trackCount: countAllMusic(projects),
      ...source,
      importedSettings,
      appliedSections: availableSections.filter(
        (id) => sections.has(id) && (id !== 'schedule' || importedSettings.schedule !== undefined),
      ),
    }
  } finally {
    const gone = extracted.cleanup()
    // After the commit nobody has to wait for it.
    if (task.cancellable) await gone
  }
}
