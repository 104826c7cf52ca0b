// A process of its own: packing a whole evening never holds up the one that feeds the music.
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { PackageSummary, ShowExportContent } from '#shared/packages/records'
import { thrownText } from '#shared/text/failure-text'
import { setLocale } from '../../text/localization'
import { buildShowExport } from '../content/build'
import type { StepProgress } from '../format/step-progress'
import { exportShowPackage } from '../format/write-package'
import { collectProjectMedia } from './media-list'
import { type ExportTask, type FromWorker, STAGED_NAME, type ToWorker } from './messages'
import { projectForExport } from './projection'

process.title = 'Ombrixlive Show Export'

const tell = (message: FromWorker) => void process.send?.(message)

async function exportShow(json: string, task: ExportTask): Promise<PackageSummary> {
  await setLocale(task.locale)
  const onProgress = (progress: StepProgress) => tell({ type: 'progress', progress })
  const { projects: given, general }: ShowExportContent = JSON.parse(json)
  const { projects, settings } = buildShowExport({
    ...task.content,
    projects: given.map(projectForExport),
    general,
  })
  const media = await collectProjectMedia(projects, task.mediaRoot, task.mediaEntries, onProgress)
  const target = join(task.stagingDirectory, STAGED_NAME)
  return exportShowPackage(target, projects, media, { settings, onProgress })
}

const pieces: string[] = []
let staging: string | undefined

process.on('message', (message: ToWorker) => {
  if (message.type === 'text') pieces.push(message.piece)
  if (message.type === 'ack') process.exit(0)
  if (message.type !== 'start') return
  staging = message.stagingDirectory
  exportShow(pieces.splice(0).join(''), message).then(
    (result) => tell({ type: 'result', result }),
    (error) => tell({ type: 'failure', message: thrownText(error) }),
  )
})

// The player has ended without a word: nobody else would remove what is half done.
process.on('disconnect', () => {
  if (staging) rmSync(staging, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 })
  process.exit(1)
})

tell({ type: 'ready' })
