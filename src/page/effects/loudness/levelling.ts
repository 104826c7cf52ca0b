import { clearedLoudness, type LoudnessFields } from '#shared/effects/loudness-fields'
import { type AudioTrack, isAudioTrack, type Track } from '#shared/show/records'
import { fill } from '#shared/text/fill'
import { failureText } from '../../media/import/failure-text'
import type { Player } from '../../player/player'
import { patchProjects } from '../../player/shows/library-edits'
import type { AudioJobs, Operation } from '../operation'
import {
  existingLoudnessTargets,
  libraryLoudnessRows,
  planAdditionalLoudness,
  planLibraryLoudness,
  scopedLoudnessTracks,
  unappliedLoudnessTracks,
} from './plan'

export interface LoudnessWork {
  player: Pick<Player, 'store' | 'library' | 'env'>
  audio: AudioJobs
  operation: Operation
  /** Throws when the sound of cards can't be touched now. */
  requireQuiet(): void
  /** The cards that are worked on; without it all music of the library. */
  ids: readonly string[] | undefined
}

export interface LoudnessResult {
  readonly message: string
  /** Some card failed. */
  readonly warning?: boolean
}

const SAME_TARGET = 0.001
const REMOVED = '曲目在操作期间已被删除或替换，请重试。'

const allTracks = ({ player }: LoudnessWork): Track[] =>
  player.store.get().projects.flatMap(({ tracks }) => tracks)

const scoped = (work: LoudnessWork): AudioTrack[] => scopedLoudnessTracks(allTracks(work), work.ids)

function write({ player: { store } }: LoudnessWork, patches: ReadonlyMap<string, LoudnessFields>): void {
  const { projects } = store.get()
  store.set({ projects: patchProjects(projects, patches.keys(), ({ id }) => patches.get(id) ?? null) })
}

/** The card as it is now; it must still have the file with which the operation began. */
function current({ player }: LoudnessWork, { id, mediaId }: AudioTrack): AudioTrack {
  const track = player.library.track(id)
  if (!track || !isAudioTrack(track) || track.mediaId !== mediaId) throw new Error(REMOVED)
  return track
}

const statusOf = (track: AudioTrack) => libraryLoudnessRows([track])[0]!.status

/** Measures the files of cards, each only once. */
function createScanner(work: LoudnessWork) {
  const { audio, operation, requireQuiet } = work
  const now = () => work.player.env.wallClock()
  const found = new Map<string, LoudnessFields | { failure: string }>()

  async function measure(mediaId: string): Promise<LoudnessFields | { failure: string }> {
    const answer = await operation.job('loudness', (jobId) =>
      audio.analyze(mediaId, { jobId }).catch((error: unknown) => ({ failure: failureText(error) })),
    )
    if ('failure' in answer) return answer
    const { integratedLufs, truePeakDb } = answer
    const isMeasured = integratedLufs !== null && truePeakDb !== null
    return {
      loudnessLufs: isMeasured ? integratedLufs : undefined,
      loudnessTruePeakDb: truePeakDb ?? undefined,
      loudnessMeasurementMediaId: mediaId,
      loudnessAnalysisStatus: isMeasured ? 'measured' : 'silent',
      loudnessAnalysisError: undefined,
      loudnessMeasuredAt: now(),
      ...(isMeasured ? {} : { loudnessGainDb: undefined, loudnessTargetLufs: undefined }),
    }
  }

  /** True when the card's file was measured. */
  return async function scan(track: AudioTrack): Promise<boolean> {
    const mediaId = track.mediaId!
    const result = found.get(mediaId) ?? (await measure(mediaId))
    found.set(mediaId, result)
    const card = current(work, track)
    requireQuiet()
    if (!('failure' in result)) {
      write(work, new Map([[track.id, result]]))
      return true
    }
    // The identifier names the very bytes: what was measured of them before is still right.
    if (statusOf(card) !== 'measured') {
      const failed: LoudnessFields = {
        ...clearedLoudness,
        loudnessMeasurementMediaId: mediaId,
        loudnessAnalysisStatus: 'error',
        loudnessAnalysisError: result.failure,
        loudnessMeasuredAt: now(),
      }
      write(work, new Map([[track.id, failed]]))
    }
    return false
  }
}

/** Measures every card of the scope. What is measured when the operation ends stays. */
export async function analyzeLibrary(work: LoudnessWork): Promise<LoudnessResult> {
  const tracks = scoped(work)
  const eligible = tracks.filter(({ status, mediaId }) => status === 'ready' && mediaId)
  if (eligible.length === 0) throw new Error('所选范围没有可检测的就绪曲目。')
  const scan = createScanner(work)
  let failed = 0
  for (const [at, track] of eligible.entries()) {
    work.requireQuiet()
    const values = [at + 1, eligible.length, track.title]
    work.operation.tell(fill('范围检测 {0} / {1} · {2}', values))
    if (!(await scan(track))) failed += 1
  }
  const counts = [eligible.length, failed, tracks.length - eligible.length]
  return {
    message: fill('范围检测完成：检查 {0} 首，失败 {1} 首，未就绪 {2} 首；静音或过短曲目另列。', counts),
    warning: failed > 0,
  }
}

/** Gives all cards of the scope one level, by gains that can be taken back. */
export function applyLibraryLoudness(work: LoudnessWork, requestedLufs?: number): LoudnessResult {
  const { targetLufs, lowered, included, excluded } = planLibraryLoudness(scoped(work), requestedLufs)
  write(
    work,
    new Map<string, LoudnessFields>([
      ...included.map(
        ({ id, gainDb }) => [id, { loudnessGainDb: gainDb, loudnessTargetLufs: targetLufs }] as const,
      ),
      ...excluded.map(({ id }) => [id, withoutLevel] as const),
    ]),
  )
  const why = lowered ? '为保留动态与峰值余量，已下调共同目标。' : ''
  const values = [included.length, targetLufs.toFixed(1), excluded.length, why]
  return { message: fill('已统一 {0} 首音乐响度。目标 {1} LUFS；排除 {2} 首。{3}', values) }
}

const withoutLevel: LoudnessFields = { loudnessGainDb: undefined, loudnessTargetLufs: undefined }

export function clearLibraryLoudness(work: LoudnessWork): LoudnessResult {
  const levelled = scoped(work).filter(({ loudnessGainDb }) => loudnessGainDb !== undefined)
  write(work, new Map(levelled.map(({ id }) => [id, withoutLevel])))
  return {
    message: fill('已恢复 {0} 首音乐响度。音频文件与变调设置未改动。', [levelled.length]),
  }
}

/** Brings the cards without a level to a target that others have, and measures what has to be. */
export async function applyAdditionalLoudness(
  work: LoudnessWork,
  targetLufs: number,
): Promise<LoudnessResult> {
  const inUse = existingLoudnessTargets(allTracks(work))
  if (!inUse.some((target) => Math.abs(target.targetLufs - targetLufs) <= SAME_TARGET)) {
    throw new Error('原有统一目标已发生变化，请重新选择后重试。')
  }
  const added = unappliedLoudnessTracks(scoped(work))
  if (added.length === 0) throw new Error('所选范围没有尚未统一的曲目。')
  const scan = createScanner(work)
  for (const [at, track] of added.entries()) {
    work.requireQuiet()
    const status = statusOf(current(work, track))
    work.operation.tell(fill('新增曲目 {0} / {1} · {2}', [at + 1, added.length, track.title]))
    if (status !== 'measured' && status !== 'unavailable') await scan(track)
  }
  work.requireQuiet()
  const prepared = added.map((track) => current(work, track))
  const { included, excluded, limited } = planAdditionalLoudness(prepared, targetLufs)
  write(
    work,
    new Map(
      included.map(({ id, gainDb }) => [id, { loudnessGainDb: gainDb, loudnessTargetLufs: targetLufs }]),
    ),
  )
  const left = excluded.length > 0 ? fill('排除 {0} 首不可用曲目。', [excluded.length]) : ''
  const values = [limited.length, targetLufs.toFixed(1), left]
  const more =
    limited.length > 0
      ? fill('{0} 首受峰值保护限制，实际响度低于 {1} LUFS，已采用安全增益。{2}', values)
      : left
  return {
    message: fill('{0} 首新添加音乐已统一响度。原有歌曲保持不变。{1}', [included.length, more]),
  }
}
