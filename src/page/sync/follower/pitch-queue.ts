import { LOUDNESS_FIELDS, type LoudnessFields } from '#shared/effects/loudness-fields'
import { preservePlayableOriginal } from '#shared/media/compatibility'
import { type AudioTrack, isAudioTrack, type Project } from '#shared/show/records'
import { failureText } from '#shared/text/failure-text'
import { fill } from '#shared/text/fill'
import { patched } from '#shared/values'
import type { CardPatch } from '../../media/card-checks'
import type { Player } from '../../player/player'

const KEPT_ASSETS = 64
const UNUSABLE = '本机变调文件未通过检查'

/** A card that waits for its copy in the host's pitch. */
export interface SyncPitchEntry {
  readonly id: string
  /** The file of this computer from which the copy is made. */
  readonly original: string
  readonly semitones: number
  /** Cards with the same key share one copy. */
  readonly key: string
  /** The card as the host wants it, with this computer's address of the original. */
  readonly track: AudioTrack
  /** Why the copy could not be made. */
  readonly failed?: string | undefined
}

/** A file that plays. */
export interface SyncPitchAsset {
  readonly mediaId: string
  readonly src: string
  readonly duration: number
  readonly waveform?: number[] | undefined
}

export interface SyncPitchStatus {
  readonly pending: number
  readonly message: string
  readonly error: string
}

export interface SyncPitchPatch {
  readonly id: string
  /** The card takes the patch only while it still comes from this file. */
  readonly original: string
  readonly patch: CardPatch
}

/** What the queue needs of the Player. */
export interface SyncPitchContext {
  /** Its copies are kept while it remembers them: it applies them again without a look. */
  readonly pins: Player['pins']
  render(entry: SyncPitchEntry, jobId: string): Promise<SyncPitchAsset>
  cancel(jobId: string): void
  status(status: SyncPitchStatus): void
  commit(projectId: string, patches: readonly SyncPitchPatch[]): void
}

const pitchOf = ({ pitchSemitones }: AudioTrack) => pitchSemitones ?? 0

const loudnessOf = (track: AudioTrack) =>
  Object.fromEntries(LOUDNESS_FIELDS.map((field) => [field, track[field]])) as LoudnessFields

/**
 * Brings the cards of a follower into the pitch of its host, with copies that this computer makes of its own files.
 * A card changes its pitch only together with its file; until then it stays as it is, and isn't ready.
 */
export class SyncPitchQueue {
  readonly #context: SyncPitchContext
  #entries = new Map<string, SyncPitchEntry>()
  readonly #cache = new Map<string, SyncPitchAsset>()
  #projectId = ''
  /** Raised by every clear: a copy that was begun before counts for nothing. */
  #epoch = 0
  #sequence = 0
  #active: { readonly key: string; readonly job: string; cancelled: boolean } | null = null
  #pumping = false

  constructor(context: SyncPitchContext) {
    this.#context = context
    context.pins.add(() => [...this.#cache.values()].map(({ mediaId }) => mediaId))
  }

  ready(trackId: string): boolean {
    return !this.#entries.has(trackId)
  }

  report(): void {
    const waiting = [...this.#entries.values()]
    const failed = waiting.find((entry) => entry.failed !== undefined)
    this.#context.status({
      pending: waiting.length,
      message:
        waiting.length === 0
          ? ''
          : fill('正在后台准备 {0} 首变调副本；其他曲目与暂停、停止正常跟随。', [waiting.length]),
      error: failed
        ? fill('「{0}」变调副本准备失败：{1}。连接保留，可重试；准备完成后可继续跟随播放。', [
            failed.track.title,
            failed.failed,
          ])
        : '',
    })
  }

  /** Switches a card to the file. */
  assetPatch({ original, semitones, track }: SyncPitchEntry, asset: SyncPitchAsset): CardPatch {
    const src = track.originalSrc ?? track.src
    const own = { originalMediaId: undefined, originalSrc: undefined, compatibilityPlayback: undefined }
    const fromOriginal =
      semitones === 0
        ? preservePlayableOriginal({ mediaId: original, src }, { ...asset, waveform: undefined })
        : { originalMediaId: original, originalSrc: src }
    return {
      ...own,
      ...fromOriginal,
      ...asset,
      pitchSemitones: semitones,
      waveformDetail: undefined,
      seekIndexPending: false,
      ...loudnessOf(track),
      loudnessMeasurementMediaId: track.loudnessMeasurementMediaId && asset.mediaId,
      status: 'ready',
      error: undefined,
    }
  }

  /** The wanted show as far as this computer can play it now; the rest follows as copies are made. */
  reconcile(before: Project, wanted: Project): Project {
    if (this.#projectId && this.#projectId !== wanted.id) this.clear()
    this.#projectId = wanted.id
    const locals = new Map(before.tracks.map((track) => [track.id, track]))
    const waiting = new Map<string, SyncPitchEntry>()
    const tracks = wanted.tracks.map((track) => {
      const local = locals.get(track.id)
      if (!isAudioTrack(track) || !local || !isAudioTrack(local) || pitchOf(track) === pitchOf(local)) {
        return track
      }
      const entry = this.#entryFor(track, local)
      const asset = this.#cache.get(entry.key)
      if (asset) return patched<AudioTrack>(track, this.assetPatch(entry, asset))
      waiting.set(track.id, entry)
      return patched<AudioTrack>(track, { ...loudnessOf(local), pitchSemitones: local.pitchSemitones })
    })
    this.#entries = waiting
    const isWanted = [...waiting.values()].some(({ key }) => key === this.#active?.key)
    if (this.#active && !isWanted) this.#cancelActive()
    this.report()
    void this.pump()
    return { ...wanted, tracks }
  }

  retry(): void {
    for (const [id, entry] of this.#entries) this.#entries.set(id, { ...entry, failed: undefined })
    this.report()
    void this.pump()
  }

  clear(): void {
    this.#epoch += 1
    this.#cancelActive()
    this.#entries.clear()
    this.#cache.clear()
    this.#projectId = ''
    this.report()
  }

  /** Makes the missing copies, one after the other. */
  async pump(): Promise<void> {
    if (this.#pumping) return
    this.#pumping = true
    // Whoever asked installs the show first.
    await Promise.resolve()
    try {
      for (let entry = this.#next(); entry; entry = this.#next()) await this.#make(entry)
    } finally {
      this.#pumping = false
    }
  }

  #next(): SyncPitchEntry | undefined {
    return [...this.#entries.values()].find(({ failed }) => failed === undefined)
  }

  async #make(entry: SyncPitchEntry): Promise<void> {
    const epoch = this.#epoch
    const projectId = this.#projectId
    this.#sequence += 1
    const active = {
      key: entry.key,
      job: `sync-pitch-${Date.now()}-${this.#sequence}`,
      cancelled: false,
    }
    this.#active = active
    const counts = () => epoch === this.#epoch && !active.cancelled
    try {
      const asset = await this.#context.render(entry, active.job)
      if (counts()) this.#take(projectId, entry.key, asset)
    } catch (error) {
      const failed = failureText(error) || UNUSABLE
      if (counts()) for (const same of this.#with(entry.key)) this.#entries.set(same.id, { ...same, failed })
    }
    this.#active = null
    if (epoch === this.#epoch) this.report()
  }

  #take(projectId: string, key: string, asset: SyncPitchAsset): void {
    const entries = this.#with(key)
    if (entries.length === 0) return
    const { mediaId, src, duration } = asset
    if (!mediaId || !src || !(Number.isFinite(duration) && duration > 0)) throw new Error(UNUSABLE)
    this.#context.commit(
      projectId,
      entries.map((entry) => ({
        id: entry.id,
        original: entry.original,
        patch: this.assetPatch(entry, asset),
      })),
    )
    this.#cache.set(key, asset)
    const [oldest] = this.#cache.keys()
    if (this.#cache.size > KEPT_ASSETS) this.#cache.delete(oldest!)
    for (const { id } of this.#with(key)) this.#entries.delete(id)
  }

  #with(key: string): SyncPitchEntry[] {
    return [...this.#entries.values()].filter((entry) => entry.key === key)
  }

  #entryFor(track: AudioTrack, local: AudioTrack): SyncPitchEntry {
    const original = local.originalMediaId ?? local.mediaId ?? ''
    const semitones = pitchOf(track)
    const key = `${original}:${semitones}`
    const earlier = this.#entries.get(track.id)
    return {
      id: track.id,
      original,
      semitones,
      key,
      track: { ...track, originalSrc: local.originalSrc ?? local.src },
      failed: earlier?.key === key ? earlier.failed : undefined,
    }
  }

  #cancelActive(): void {
    if (!this.#active || this.#active.cancelled) return
    this.#active.cancelled = true
    this.#context.cancel(this.#active.job)
  }
}
