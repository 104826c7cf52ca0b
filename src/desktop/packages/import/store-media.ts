import { MAX_IMPORT_COUNT } from '#shared/media/formats'
import type { AudioImportError } from '#shared/media/records'
import { queueMediaImport } from '../../media/import/import-paths'
import type { MediaTools } from '../../media/media-tools'
import { t } from '../../text/localization'
import type { ExtractedMedia } from '../format/read-package'
import type { ReportStep } from '../format/step-progress'
import { checkTransfer } from '../transfers/cancellation'
import type { MediaMap } from './remap'

/** A name from outside, without the folders that some system may see in it. */
const lastComponent = (name: string) =>
  name.slice(Math.max(name.lastIndexOf('/'), name.lastIndexOf('\\')) + 1)

/** Moves the extracted files into the store; fails when one of them is not what the package says. */
export async function storeMedia(
  tools: MediaTools,
  files: readonly ExtractedMedia[],
  { signal, onProgress }: { signal: AbortSignal; onProgress: ReportStep },
): Promise<MediaMap> {
  const total = files.length
  const stored = new Map<string, NonNullable<ReturnType<MediaMap['get']>>>()
  onProgress({ phase: 'copying', done: 0, total })
  for (let from = 0; from < total; from += MAX_IMPORT_COUNT) {
    const batch = files.slice(from, from + MAX_IMPORT_COUNT)
    const paths = batch.map(({ path }) => path)
    const answer = await queueMediaImport(
      tools,
      paths,
      ({ phase, done = 0 }) => {
        if (phase === 'copying') onProgress({ phase, done: from + done, total })
      },
      {
        signal,
        traced: false,
        discovered: { paths, errors: [] },
        ours: true,
        names: batch.map(({ fileName }) => lastComponent(fileName)),
      },
    )
    checkTransfer(signal)
    if (answer.errors.length > 0 || answer.files.length !== batch.length) {
      throw new Error(answer.errors.map(errorText).join('；') || t('演出音乐导入不完整'))
    }
    for (const [at, file] of answer.files.entries()) {
      const { mediaId } = batch[at]!
      if (file.id !== mediaId) throw new Error(t('演出包中的音乐校验不一致，文件可能已损坏'))
      stored.set(mediaId, file)
    }
  }
  return stored
}

const errorText = ({ fileName, message }: AudioImportError) => `${fileName || t('音乐')}：${message}`
