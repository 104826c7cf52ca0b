import { type Observable, observable } from '#shared/observable'
import { isAudioTrack } from '#shared/show/records'
import { failureText } from '#shared/text/failure-text'
import { fill } from '#shared/text/fill'
import { clamp } from '#shared/values'
import type { CardPatch } from '../media/card-checks'
import type { Player } from '../player/player'
import {
  analyzeLibrary,
  applyAdditionalLoudness,
  applyLibraryLoudness,
  clearLibraryLoudness,
  type LoudnessResult,
} from './loudness/levelling'
import { scopedLoudnessTracks } from './loudness/plan'
import type { LoudnessWork } from './loudness/work'
import { type AudioJobs, createOperation, type Operation } from './operation'
import { changeFile, type FindFile, LOCKED } from './pitch/change-file'
import { inPitch, restored } from './pitch/pitch-copy'
import { TrackAudioPreparation } from './pitch/preparation'

/** What became of a loudness operation. */
export interface LoudnessFeedback {
  /** Larger than those of all operations before. */
  readonly id: number
  readonly operation: 'scan' | 'apply' | 'restore' | 'additional'
  /** The music that was in its scope when it began. */
  readonly ids: readonly string[]
  readonly state: 'running' | 'success' | 'warning' | 'error' | 'cancelled'
  /** A source text, as all texts here. */
  readonly message: string
}

export interface TrackAudioState {
  /** An operation runs; there is never more than one. */
  readonly busy: boolean
  /** Why the last one failed; empty when it didn't. */
  readonly error: string
  /** What it is doing. */
  readonly progress: string
  readonly loudnessFeedback: LoudnessFeedback | null
  /** The card of which a copy in another pitch is being made. */
  readonly preparingTrackId: string | null
}

/** Speed, pitch and loudness of the cards. A scope is a list of cards; without it all music is meant. */
export interface TrackAudio {
  readonly state: Observable<TrackAudioState>
  /** Why loudness can't be worked on now; empty when it can. */
  loudnessBlockedReason(): string

  // The selected card.
  /** 0.5 to 2. */
  setRate(rate: number): void
  setPreservePitch(on: boolean): void
  applyPitch(semitones: number): Promise<void>
  /** Original file, pitch and speed. */
  reset(): Promise<void>

  analyzeLibrary(ids?: readonly string[]): Promise<void>
  applyLibraryLoudness(requestedLufs?: number, ids?: readonly string[]): Promise<void>
  clearLibraryLoudness(ids?: readonly string[]): Promise<void>
  /** Levels the cards of the scope that have no level yet, to a target in use. */
  applyAdditionalLoudness(targetLufs: number, ids?: readonly string[]): Promise<void>
  cancel(): void
  /** Off, no saved level is heard; all of them stay on their cards. */
  changeLoudnessEnabled(on: boolean): void
}

const SOUNDING = '请先暂停歌曲或停止播放，再检测或处理音频。'
const NO_DESKTOP = '请在专业版桌面软件中使用音频功能。'

type Outcome = { state: 'done' | 'cancelled' } | { state: 'error'; message: string }

export function createTrackAudio(player: Player): TrackAudio {
  const { store, derived, guards, desktop, env, ops, scope } = player
  const preparation = new TrackAudioPreparation()
  const state = observable<TrackAudioState>({
    busy: false,
    error: '',
    progress: '',
    loudnessFeedback: null,
    preparingTrackId: null,
  })
  const set = (patch: Partial<TrackAudioState>) => state.set({ ...state.get(), ...patch })
  let running: AbortController | null = null
  const cancel = () => running?.abort()
  scope.add(cancel)

  const isBusy = () => state.get().busy
  const stopGuarding = guards.add(
    {
      start({ id }) {
        const message = preparation.message(id, isBusy())
        return message === null ? null : { message }
      },
      busy: isBusy,
      // A copy in another pitch concerns one card alone.
      plans: () => isBusy() && state.get().preparingTrackId === null,
      close: () => (isBusy() ? '正在处理音频，请等待完成后再关闭' : null),
    },
    [state],
  )
  scope.add(stopGuarding)

  /** Runs one operation to its end. Only its caller knows that it is the only one. */
  async function operate(work: (operation: Operation, audio: AudioJobs) => Promise<void>): Promise<Outcome> {
    const controller = new AbortController()
    running = controller
    set({ busy: true, error: '' })
    try {
      if (!desktop) throw new Error(NO_DESKTOP)
      const audio = desktop.ombrixProAudio
      await work(
        createOperation(audio, controller.signal, (progress) => set({ progress })),
        audio,
      )
      return { state: 'done' }
    } catch (error) {
      if (controller.signal.aborted) return { state: 'cancelled' }
      const message = failureText(error)
      set({ error: message })
      return { state: 'error', message }
    } finally {
      running = null
      set({ busy: false, progress: '', preparingTrackId: null })
    }
  }

  function loudnessBlockedReason(): string {
    if (guards.sound()) return LOCKED
    return ops.isAnyCardInUse() ? SOUNDING : ''
  }

  function requireQuiet(): void {
    const reason = loudnessBlockedReason()
    if (reason) throw new Error(reason)
  }

  async function level(
    operation: LoudnessFeedback['operation'],
    ids: readonly string[] | undefined,
    run: (work: LoudnessWork) => LoudnessResult | Promise<LoudnessResult>,
  ): Promise<void> {
    if (running) return
    const tracks = store.get().projects.flatMap((project) => project.tracks)
    const feedback = {
      id: (state.get().loudnessFeedback?.id ?? 0) + 1,
      operation,
      ids: scopedLoudnessTracks(tracks, ids).map(({ id }) => id),
    }
    const tell = (outcome: LoudnessFeedback['state'], message: string) =>
      set({ loudnessFeedback: { ...feedback, state: outcome, message } })
    tell('running', '正在处理…')
    const outcome = await operate(async (operation, audio) => {
      requireQuiet()
      const { message, warning } = await run({ player, audio, operation, requireQuiet, ids })
      tell(warning ? 'warning' : 'success', message)
      ops.notify(message, warning ? 'error' : 'info')
    })
    if (outcome.state === 'error') tell('error', outcome.message)
    if (outcome.state === 'cancelled') tell('cancelled', '已取消本次处理，已完成的检测结果会保留。')
  }

  async function changePitch(progress: string, done: string, findFile: FindFile): Promise<void> {
    if (running) return
    await operate(async (operation, audio) => {
      const { selected } = derived.readSelection()
      if (!selected || !isAudioTrack(selected)) throw new Error('请先选择一首曲目。')
      const preparing = (preparingTrackId: string) => set({ preparingTrackId })
      operation.tell(fill(progress, [selected.title]))
      await changeFile({ player, audio, operation, preparation, preparing, cancel }, selected, findFile)
      ops.notify(done)
    })
  }

  function patchSelected(patch: CardPatch): void {
    const { selected } = derived.readSelection()
    if (selected && isAudioTrack(selected) && !guards.sound() && !isBusy()) ops.patchTrack(selected.id, patch)
  }

  return {
    state,
    loudnessBlockedReason,
    setRate(rate) {
      if (Number.isFinite(rate)) patchSelected({ playbackRate: clamp(rate, 0.5, 2) })
    },
    setPreservePitch: (preservePitch) => patchSelected({ preservePitch }),
    applyPitch: (semitones) =>
      changePitch('正在为「{0}」生成变调副本', '单曲变调已更新，原始素材保留。', async (work, track) => {
        if (!Number.isInteger(semitones) || Math.abs(semitones) > 12) {
          throw new Error('请选择 −12 到 +12 之间的整数半音。')
        }
        return semitones === 0 ? restored(work, track) : inPitch(work, track, semitones)
      }),
    reset: () =>
      changePitch('正在恢复「{0}」', '已恢复原始音频与 100% 速度。', async (work, track) => {
        const restore = await restored(work, track)
        return (card) => ({ ...restore(card), playbackRate: 1, preservePitch: true })
      }),
    analyzeLibrary: (ids) => level('scan', ids, analyzeLibrary),
    applyLibraryLoudness: (requested, ids) =>
      level('apply', ids, (work) => applyLibraryLoudness(work, requested)),
    clearLibraryLoudness: (ids) => level('restore', ids, clearLibraryLoudness),
    applyAdditionalLoudness: (target, ids) =>
      level('additional', ids, (work) => applyAdditionalLoudness(work, target)),
    cancel,
    changeLoudnessEnabled(on) {
      if (!guards.sound() && !isBusy()) env.preferences.set({ loudnessEnabled: on })
    },
  }
}
