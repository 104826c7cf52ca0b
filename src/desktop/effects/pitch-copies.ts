/*
 * Turns a source and its settings into a stored copy in another pitch, and keeps the result as a
 * JSON record named by a hash of what went into it. A request first tries that record; without a
 * usable one it measures the loudness through the pitch filter, renders into a work folder, closes
 * the loop seam and hands the file to the media import. The record is written last, so a run that
 * fails or is cancelled earlier writes none. Pitch zero renders nothing and answers with the
 * source itself.
 */
import { createHash } from 'node:crypto'
import { mkdir, mkdtemp, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { LoudnessMeasurement, PitchCopyResult } from '#shared/effects/audio-jobs'
import type { AudioImportResult, ImportedMedia } from '#shared/media/records'
import { throwIfAborted } from '../jobs/cancellation'
import { audioError } from '../jobs/errors'
import { outputRoom } from '../jobs/output-room'
import { cleanupAudioOutput, protectAudioOutput } from '../jobs/work-folders'
import { writeFailure } from '../storage/write-failure'
import { closeLoop } from './loop-seam'
import { type CopySettings, framesOf, PITCH_RATE, pitchFilter, pitchGraph } from './pitch-filter'
import { requireUnchanged, type Source, type SourceLookup } from './source'
import { runTool } from './tool-run'

/** Raised when copies are made in another way: those of before are not found again then. */
const VERSION = 3

export interface CopyTools extends Pick<SourceLookup, 'resolveMedia'> {
  ffmpegPath: string
  /** Holds what is known of finished copies, and the work folders of running ones. */
  cacheRoot: string
  /** `ours`: files that nobody needs where they are, which are moved and not copied. */
  importAudioPaths: (
    paths: readonly string[],
    options: { signal: AbortSignal; ours?: boolean },
  ) => Promise<AudioImportResult>
  writeAtomic: (file: string, text: string) => Promise<void>
}

export interface CopyWork {
  source: Source
  settings: CopySettings
  signal: AbortSignal
  measure: (chain: string) => Promise<LoudnessMeasurement>
}

/** The file in the wanted pitch, as stored media of its own: the known copy, or a new one. */
export async function pitchCopy(tools: CopyTools, work: CopyWork): Promise<PitchCopyResult> {
  const { source, settings, signal } = work
  const { pitchSemitones } = settings
  const record = join(tools.cacheRoot, `${keyOf(source, settings)}.json`)
  await mkdir(tools.cacheRoot, { recursive: true, mode: 0o700 })
  // Comes before the measurement, so that a known copy costs no FFmpeg run. No record is written
  // for pitch 0, so there the measurement is made each time.
  const known = await knownCopy(tools, record, signal)
  if (known) return known

  // The loudness is that of the source heard through the pitch filter, not of the rendered file.
  // `loudnessRange` is taken out, as a rendered copy and its record go without it.
  const { loudnessRange, ...measured } = await work.measure(pitchFilter(pitchSemitones))
  const about = { duration: source.duration, ...measured, targetLufs: null, pitchSemitones }
  if (pitchSemitones === 0) {
    // Without `ours`, since the source has to stay where it is.
    const [file] = (await tools.importAudioPaths([source.media.path], { signal })).files
    if (!file) throw audioError('原始素材不可用')
    await requireUnchanged(source)
    throwIfAborted(signal)
    return { file, ...about, loudnessRange, cacheHit: true }
  }
  const file = await render(tools, work)
  // A job that is cancelled after the import must not leave a record.
  throwIfAborted(signal)
  const copy = { file, ...about, cacheHit: false }
  await tools.writeAtomic(record, JSON.stringify(copy))
  return copy
}

/**
 * A changed file has another fingerprint and so looks for another record. The order of the fields
 * is part of the hashed text: to reorder them loses all known copies, just as a new VERSION does.
 */
function keyOf({ media, fingerprint }: Source, settings: CopySettings): string {
  const { normalize, targetLufs, pitchSemitones } = settings
  const key = { VERSION, mediaId: media.id, fingerprint, normalize, targetLufs, pitchSemitones }
  return createHash('sha256').update(JSON.stringify(key)).digest('hex')
}

/** Imported again, so that the collector leaves the copy alone until its card is saved. */
async function knownCopy(
  { resolveMedia, importAudioPaths }: CopyTools,
  record: string,
  signal: AbortSignal,
): Promise<PitchCopyResult | null> {
  try {
    const copy = JSON.parse(await readFile(record, 'utf8')) as PitchCopyResult
    const stored = resolveMedia(copy.file.id)
    // For media that is gone the list is empty, `file` is undefined, and the comparison below ends
    // in null.
    const [file] = stored ? (await importAudioPaths([stored.path], { signal })).files : []
    // Another one: the stored copy is damaged.
    return file?.id === copy.file.id ? { ...copy, file, cacheHit: true } : null
  } catch {
    // Whatever is thrown above counts as no known copy: an absent record, text that is not JSON, a
    // failed import.
    return null
  }
}

async function render(tools: CopyTools, work: CopyWork): Promise<ImportedMedia> {
  const { source, settings, signal } = work
  const folder = await mkdtemp(join(tools.cacheRoot, 'render-'))
  const remove = () => rm(folder, { recursive: true, force: true })
  const path = join(folder, 'processed.wav')
  const seam = join(folder, 'seam')
  try {
    await protectAudioOutput(folder, signal)
    const room = await outputRoom(folder)
    // One run writes both outputs. The seam is bare floats without a header, because closeLoop
    // finds the channels from its length: 38,400 bytes / (2 * 2400 frames * 4 bytes) = 2.
    await runTool({
      ffmpegPath: tools.ffmpegPath,
      path: source.media.path,
      args: [
        ...['-filter_threads', '1', '-filter_complex', pitchGraph(settings.pitchSemitones, source.duration)],
        ...`-map [copy] -map_metadata -1 -map_chapters -1 -ar ${PITCH_RATE}`.split(' '),
        ...'-c:a pcm_f32le -rf64 auto -f wav'.split(' '),
        ...room.args,
        path,
        ...'-map [seam] -c:a pcm_f32le -f f32le'.split(' '),
        seam,
      ],
      outputFolder: folder,
      signal,
    })
    room.require((await stat(path)).size)
    // Has to come before the import, which moves the file away. It overwrites samples in place, so
    // the size checked above still holds.
    await closeLoop(path, framesOf(source.duration), seam)
    // Otherwise the sound of a changed file would be recorded under the old fingerprint.
    await requireUnchanged(source)
    const { files, errors } = await tools.importAudioPaths([path], { signal, ours: true })
    if (!files[0]) throw audioError(errors[0]?.message ?? '无法导入处理后的音频')
    // The copy is stored by now, so a folder that cannot be removed must not turn success into a
    // failure.
    await remove().catch(() => {})
    return files[0]
  } catch (error) {
    await cleanupAudioOutput(remove, error)
    throw writeFailure(error)
  }
}
