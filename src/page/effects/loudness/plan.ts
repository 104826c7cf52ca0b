import { isMeasured } from '#shared/media/compatibility'
import { type AudioTrack, isAudioTrack, type Track } from '#shared/show/records'

/** The highest true peak to which a planned gain may lead, in dBTP. */
const LOUDNESS_CEILING_DBTP = -1.5
/** Taken off the ceiling, since a measurement is never exact. */
const LOUDNESS_MEASUREMENT_RESERVE_DB = 0.1

const PEAK_LIMIT = LOUDNESS_CEILING_DBTP - LOUDNESS_MEASUREMENT_RESERVE_DB
/** A card this close to its target, in LU, stands for it. */
const ON_TARGET = 0.11
/** A card further below its target than this, in LU, is held back by its peak. */
const LIMITED_BELOW = 0.02

interface RowOfCard {
  readonly id: string
  readonly title: string
  readonly mediaId: string | undefined
  /** Why the card takes no part; empty when it does. */
  readonly reason: string
  /** Its level was rendered into its file by an earlier release. */
  readonly legacyProcessed: boolean
}

export type LibraryLoudnessRow = RowOfCard &
  (
    | {
        readonly status: 'measured'
        readonly integratedLufs: number
        readonly truePeakDb: number
        readonly gainDb: number | null
      }
    | {
        readonly status: 'unavailable' | 'pending' | 'silent' | 'error'
        readonly integratedLufs: null
        readonly truePeakDb: null
        readonly gainDb: null
      }
  )

type MeasuredRow = Extract<LibraryLoudnessRow, { status: 'measured' }>

export type LibraryLoudnessSummary = Readonly<
  Record<LibraryLoudnessRow['status'] | 'total' | 'applied', number>
>

export interface ExistingLoudnessTarget {
  readonly targetLufs: number
  readonly count: number
}

interface PlannedGain {
  readonly id: string
  readonly mediaId: string | undefined
  readonly gainDb: number
}

export interface LibraryLoudnessPlan {
  readonly targetLufs: number
  /** Some card's peak doesn't allow what was asked for. */
  readonly lowered: boolean
  readonly included: readonly PlannedGain[]
  readonly excluded: readonly LibraryLoudnessRow[]
}

interface AdditionalGain extends PlannedGain {
  readonly actualLufs: number
  /** The card's peak keeps it below the target. */
  readonly limited: boolean
}

export interface AdditionalLoudnessPlan {
  readonly targetLufs: number
  readonly included: readonly AdditionalGain[]
  readonly excluded: readonly LibraryLoudnessRow[]
  readonly limited: readonly AdditionalGain[]
}

const isKnown = (value: number | null | undefined): value is number => Number.isFinite(value)

export function scopedLoudnessTracks(tracks: readonly Track[], ids?: readonly string[]): AudioTrack[] {
  const wanted = ids && new Set(ids)
  return tracks.filter(isAudioTrack).filter(({ id }) => wanted?.has(id) ?? true)
}

function statusOf(track: AudioTrack): LibraryLoudnessRow['status'] {
  // After a start, a card is checked when its show is opened; what was measured holds until then.
  const isUsable = track.status === 'ready' || (track.status === 'checking' && isMeasured(track))
  if (!isUsable || !track.mediaId) return 'unavailable'
  if (!isMeasured(track)) return 'pending'
  const { loudnessAnalysisStatus: status } = track
  if (status !== 'measured') return status ?? 'pending'
  return isKnown(track.loudnessLufs) && isKnown(track.loudnessTruePeakDb) ? 'measured' : 'pending'
}

function rowOf(track: AudioTrack): LibraryLoudnessRow {
  const { id, title, mediaId, loudnessGainDb: gain } = track
  const status = statusOf(track)
  const legacyProcessed =
    track.originalMediaId !== undefined &&
    track.loudnessTargetLufs !== undefined &&
    gain === undefined &&
    track.loudnessMeasurementMediaId === undefined
  const row = { id, title, mediaId, legacyProcessed }
  if (status === 'measured') {
    return {
      ...row,
      status,
      reason: '',
      integratedLufs: track.loudnessLufs!,
      truePeakDb: track.loudnessTruePeakDb!,
      gainDb: isKnown(gain) ? gain : null,
    }
  }
  const reason = {
    unavailable: '素材未就绪或未进入本机素材库',
    pending: '待检测 / 素材已变更',
    silent: '静音、过短或未达到有效响度门限',
    error: track.loudnessAnalysisError || '分析失败，请重试',
  }[status]
  return { ...row, status, reason, integratedLufs: null, truePeakDb: null, gainDb: null }
}

/** By card: a card that changes is another record, so whoever draws rows draws only what is new. */
const rows = new WeakMap<AudioTrack, LibraryLoudnessRow>()

function loudnessRow(track: AudioTrack): LibraryLoudnessRow {
  let row = rows.get(track)
  if (!row) {
    row = rowOf(track)
    rows.set(track, row)
  }
  return row
}

export const libraryLoudnessRows = (tracks: readonly Track[]): LibraryLoudnessRow[] =>
  scopedLoudnessTracks(tracks).map(loudnessRow)

export function libraryLoudnessSummary(rows: readonly LibraryLoudnessRow[]): LibraryLoudnessSummary {
  const summary = {
    total: rows.length,
    applied: 0,
    measured: 0,
    pending: 0,
    silent: 0,
    error: 0,
    unavailable: 0,
  }
  for (const { status, gainDb } of rows) {
    summary[status] += 1
    if (gainDb !== null) summary.applied += 1
  }
  return summary
}

/** The music that has no level yet. */
export const unappliedLoudnessTracks = (tracks: readonly Track[]): AudioTrack[] =>
  scopedLoudnessTracks(tracks).filter((track) => loudnessRow(track).gainDb === null)

/** How loud the card sounds with its gain, and whether that is less than it should be. */
export function reachedLoudness(
  { integratedLufs, gainDb }: Pick<LibraryLoudnessRow, 'integratedLufs' | 'gainDb'>,
  targetLufs: number | undefined,
): { actualLufs: number; limited: boolean } | null {
  if (integratedLufs === null || gainDb === null) return null
  const actualLufs = integratedLufs + gainDb
  return { actualLufs, limited: isKnown(targetLufs) && actualLufs < targetLufs - LIMITED_BELOW }
}

/** The targets at which cards stand, the most used first; cards that their peak holds back stand for none. */
export function existingLoudnessTargets(tracks: readonly Track[]): ExistingLoudnessTarget[] {
  const counts = new Map<number, number>()
  for (const track of scopedLoudnessTracks(tracks)) {
    const target = track.loudnessTargetLufs
    const reached = reachedLoudness(loudnessRow(track), target)
    if (!reached || !isKnown(target) || Math.abs(reached.actualLufs - target) > ON_TARGET) continue
    counts.set(target, (counts.get(target) ?? 0) + 1)
  }
  return [...counts]
    .map(([targetLufs, count]) => ({ targetLufs, count }))
    .sort((one, other) => other.count - one.count || one.targetLufs - other.targetLufs)
}

function sortOut(tracks: readonly Track[], nothing: string) {
  const all = libraryLoudnessRows(tracks)
  const measured = all.filter((row): row is MeasuredRow => row.status === 'measured')
  const excluded = all.filter(({ status }) => status !== 'measured')
  if (excluded.some(({ status }) => status === 'pending')) {
    throw new Error('还有未检测或素材已变更的歌曲，请先完成所选范围检测')
  }
  if (measured.length === 0) throw new Error(nothing)
  return { measured, excluded }
}

// Without the small terms, rounding errors would take a tenth or hundredth off values that are whole already.
const downToTenth = (value: number) => Math.floor(value * 10 + 1e-8) / 10
const downToHundredth = (value: number) => Math.floor((value + 1e-8) * 100) / 100

/** Brings all cards to one loudness, which is lowered until no peak passes the ceiling. */
export function planLibraryLoudness(tracks: readonly Track[], requestedLufs = -18): LibraryLoudnessPlan {
  if (!(requestedLufs >= -36 && requestedLufs <= -10)) throw new Error('期望响度应在 −36 到 −10 LUFS 之间')
  const { measured, excluded } = sortOut(tracks, '没有可以统一响度的有效测量结果')
  const limits = measured.map(({ integratedLufs, truePeakDb }) => integratedLufs + PEAK_LIMIT - truePeakDb)
  const limit = limits.reduce((lowest, one) => Math.min(lowest, one))
  const targetLufs = downToTenth(Math.min(requestedLufs, limit))
  return {
    targetLufs,
    lowered: targetLufs < requestedLufs - 0.01,
    included: measured.map(({ id, mediaId, integratedLufs }) => ({
      id,
      mediaId,
      gainDb: Math.round((targetLufs - integratedLufs) * 100) / 100,
    })),
    excluded,
  }
}

/** The gain that brings a file to a target, as far as its own peak allows. */
export const gainToward = (
  { integratedLufs, truePeakDb }: Pick<MeasuredRow, 'integratedLufs' | 'truePeakDb'>,
  targetLufs: number,
): number => downToHundredth(Math.min(targetLufs - integratedLufs, PEAK_LIMIT - truePeakDb))

/** Brings the cards without a level to a target that is in use, each as far as its own peak allows. */
export function planAdditionalLoudness(tracks: readonly Track[], targetLufs: number): AdditionalLoudnessPlan {
  if (!(targetLufs >= -1000 && targetLufs <= -10)) throw new Error('请选择已有歌曲的统一响度目标')
  const { measured, excluded } = sortOut(unappliedLoudnessTracks(tracks), '没有可以单独统一响度的新增曲目')
  const included = measured.map((row): AdditionalGain => {
    const gainDb = gainToward(row, targetLufs)
    const reached = reachedLoudness({ ...row, gainDb }, targetLufs)!
    return { id: row.id, mediaId: row.mediaId, gainDb, ...reached }
  })
  return { targetLufs, included, excluded, limited: included.filter(({ limited }) => limited) }
}
