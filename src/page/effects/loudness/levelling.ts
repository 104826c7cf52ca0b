/*
 * Carries out the loudness operations: measuring the cards in scope, giving them one level, taking
 * it away, and bringing later additions to a level in use. Each reads its cards from the store
 * through `work`. Those that set or clear levels collect patches by card id and write them in one
 * call at the end. The two that measure wait for restored files to be checked first, then scan one
 * card after another. What makes an operation impossible is thrown; single failed cards of a range
 * measurement only turn its result into a warning.
 */
import type { LoudnessFields } from '#shared/effects/loudness-fields'
import type { AudioTrack, Track } from '#shared/show/records'
import { fill } from '#shared/text/fill'
import {
  existingLoudnessTargets,
  planAdditionalLoudness,
  planLibraryLoudness,
  scopedLoudnessTracks,
  unappliedLoudnessTracks,
} from './plan'
import { createScanner } from './scanner'
import { change, current, type LoudnessWork, statusOf } from './work'

export interface LoudnessResult {
  readonly message: string
  /** Some card failed. */
  readonly warning?: boolean
}

/**
 * Targets are fractional numbers, so they are compared with a tolerance: -14.0005 still matches
 * -14, but -14.01 doesn't.
 */
const SAME_TARGET = 0.001

const allTracks = ({ player }: LoudnessWork): Track[] =>
  player.store.get().projects.flatMap(({ tracks }) => tracks)

const scoped = (work: LoudnessWork): AudioTrack[] => scopedLoudnessTracks(allTracks(work), work.ids)

const write = (work: LoudnessWork, patches: ReadonlyMap<string, LoudnessFields>) =>
  change(work, patches.keys(), ({ id }) => patches.get(id) ?? null)

/**
 * Both fields are named with undefined so that the patch clears them. The measurement isn't
 * mentioned and stays, so a level can be applied again without another scan.
 */
const withoutLevel: LoudnessFields = { loudnessGainDb: undefined, loudnessTargetLufs: undefined }

/** After a start the cards of other shows wait for their first check until somebody needs them. */
const unchecked = (work: LoudnessWork): string[] =>
  scoped(work)
    .map(({ id }) => id)
    .filter(work.player.ops.isRestoredResourcePending)

async function check({ player, operation }: LoudnessWork, ids: readonly string[]): Promise<void> {
  operation.tell('正在检查')
  await operation.wait(player.ops.prepareRestoredTracks(ids))
}

/** Measures every card of the scope. What is measured when the operation ends stays. */
export async function analyzeLibrary(work: LoudnessWork): Promise<LoudnessResult> {
  const waiting = unchecked(work)
  if (waiting.length > 0) await check(work, waiting)
  // Read only after the check, because the cards may have changed while it was awaited.
  const tracks = scoped(work)
  // A ready card without a `mediaId` is left out as well. Of 10 cards with 8 eligible, the message
  // reports 2 as not ready.
  const eligible = tracks.filter(({ status, mediaId }) => status === 'ready' && mediaId)
  if (eligible.length === 0) throw new Error('所选范围没有可检测的就绪曲目。')
  const scanner = createScanner(work, eligible)
  for (const [at, track] of eligible.entries()) {
    if (scanner.isKnown(track)) continue
    // Asked before each scan and not just once, since the state of the player can change while the
    // previous scan is awaited.
    work.requireQuiet()
    const values = [at + 1, eligible.length, track.title]
    work.operation.tell(fill('范围检测 {0} / {1} · {2}', values))
    await scanner.scan(track)
  }
  const failed = eligible.filter(scanner.hasFailed).length
  const counts = [eligible.length, failed, tracks.length - eligible.length]
  return {
    message: fill('范围检测完成：检查 {0} 首，失败 {1} 首，未就绪 {2} 首；静音或过短曲目另列。', counts),
    warning: failed > 0,
  }
}

/** Gives all cards of the scope one level, by gains that can be taken back. */
export function applyLibraryLoudness(work: LoudnessWork, requestedLufs?: number): LoudnessResult {
  // If no plan can be made this throws before anything is written, so the cards keep the levels
  // they had.
  const { targetLufs, lowered, included, excluded } = planLibraryLoudness(scoped(work), requestedLufs)
  // Excluded cards lose an earlier level in the same write. Otherwise they would keep a gain
  // toward a former target beside the new one.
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

export function clearLibraryLoudness(work: LoudnessWork): LoudnessResult {
  // Compared with undefined, so a card whose gain is 0 counts as levelled and is cleared too.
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
  // Looked up in all shows, not only in the scope: the target was picked earlier, and the last
  // card that used it may have been restored since.
  const inUse = existingLoudnessTargets(allTracks(work))
  if (!inUse.some((target) => Math.abs(target.targetLufs - targetLufs) <= SAME_TARGET)) {
    throw new Error('原有统一目标已发生变化，请重新选择后重试。')
  }
  const waiting = unchecked(work)
  if (waiting.length > 0) await check(work, waiting)
  const added = unappliedLoudnessTracks(scoped(work))
  if (added.length === 0) throw new Error('所选范围没有尚未统一的曲目。')
  const scanner = createScanner(work, added)
  for (const [at, track] of added.entries()) {
    // `added` was read before the scans, so the card's present state is fetched. Cards found
    // unavailable aren't scanned, but stay in `added` for the planner to sort.
    const status = statusOf(current(work, track))
    if (status === 'measured' || status === 'unavailable' || scanner.isKnown(track)) continue
    work.requireQuiet()
    work.operation.tell(fill('新增曲目 {0} / {1} · {2}', [at + 1, added.length, track.title]))
    await scanner.scan(track)
  }
  // The last scan was awaited, so this is asked once more before gains are written.
  work.requireQuiet()
  // The new measurements are in the store, not in `added`; planning from the old records would
  // miss them.
  const prepared = added.map((track) => current(work, track))
  const { included, excluded, limited } = planAdditionalLoudness(prepared, targetLufs)
  // Limited cards also store the full target, though their gain stops short of it, and so count as
  // belonging to that target. Excluded cards aren't touched.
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
