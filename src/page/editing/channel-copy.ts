import { observable } from '#shared/observable'
import { makeId } from '#shared/show/cards'
import {
  type AudioTrack,
  CHANNEL_MODES,
  type ChannelMode,
  isAudioTrack,
  type Track,
} from '#shared/show/records'
import { failureText } from '#shared/text/failure-text'
import type { Player } from '../player/player'

/** The texts are sources for `t`, filled in already. */
interface Progress {
  readonly busy: boolean
  readonly progress: string
  readonly error: string
}

interface Task {
  readonly projectId: string
  /** The cards as they were when they were chosen. */
  readonly targets: readonly AudioTrack[]
  jobId: string | null
  canceled: boolean
}

/** The card is still the same music: what was found out about its file holds for it. */
const sameSource = (card: Track | undefined, { mediaId, src }: AudioTrack) =>
  card !== undefined && isAudioTrack(card) && card.mediaId === mediaId && card.src === src

/**
 * Plays the sounding side of one-sided files on both outputs. Results come late, so they belong to the cards and
 * files that were asked about, never to what is selected by then.
 */
export function createChannelCopy(player: Player) {
  const { env, store, desktop, library, guards, derived, ops, scope } = player
  const state = observable<Progress>({ busy: false, progress: '', error: '' })
  let task: Task | null = null

  const isAllowed = () => !guards.sound() && env.preferences.get().smartChannelEnabled

  function isCurrent({ canceled, projectId, targets }: Task): boolean {
    const unchanged = targets.every((target) => sameSource(library.track(target.id), target))
    return !canceled && unchanged && isAllowed() && store.get().activeProjectId === projectId
  }

  function write(
    targets: readonly AudioTrack[],
    channelCopyEnabled: boolean,
    modeOf: (card: AudioTrack) => ChannelMode,
  ) {
    const cards = new Map(targets.map((target) => [target.id, target]))
    ops.patchTracks(cards.keys(), (card) => {
      const target = cards.get(card.id)!
      return sameSource(card, target) ? { channelCopyEnabled, channelMode: modeOf(target) } : null
    })
  }

  /** None: it is no longer wanted. */
  async function detect(running: Task): Promise<ReadonlyMap<string, ChannelMode> | null> {
    const modes = new Map<string, ChannelMode>()
    const { targets } = running
    for (const [at, { mediaId, status }] of targets.entries()) {
      if (status !== 'ready' || !mediaId) throw new Error('部分音乐尚未就绪，请完成素材检查后重试')
      state.set({ busy: true, progress: `正在检测声道 ${at + 1} / ${targets.length}`, error: '' })
      if (modes.has(mediaId)) continue
      running.jobId = makeId('channels')
      const { channelMode } = await desktop!.ombrixProAudio.analyzeChannels(mediaId, { jobId: running.jobId })
      if (running.canceled) return null
      if (!CHANNEL_MODES.includes(channelMode)) throw new Error('声道检测结果无效，请重试')
      modes.set(mediaId, channelMode)
    }
    return isCurrent(running) ? modes : null
  }

  function cancel(): void {
    if (!task || task.canceled) return
    task.canceled = true
    if (task.jobId) desktop?.ombrixProAudio.cancel(task.jobId).catch(() => {})
  }
  scope.add(cancel)

  async function switchOn(targets: readonly AudioTrack[]): Promise<void> {
    const running: Task = { projectId: store.get().activeProjectId, targets, jobId: null, canceled: false }
    task = running
    const look = () => isCurrent(running) || cancel()
    const stops = [store.watch((all) => all, look), env.preferences.onChange(look)]
    let end = { progress: '', error: '' }
    try {
      const modes = await detect(running)
      if (!modes) return
      write(targets, true, ({ mediaId }) => modes.get(mediaId!)!)
      const allWhole = [...modes.values()].every((mode) => mode === 'original')
      end = {
        progress: allWhole ? '已开启，双声道或静音素材保持原样' : '已开启，单边声音已补齐至双声道',
        error: '',
      }
    } catch (error) {
      if (!running.canceled) end = { progress: '', error: failureText(error) || '声道检测失败，请重试' }
    } finally {
      for (const stop of stops) stop()
      task = null
      state.set({ busy: false, ...end })
    }
  }

  return {
    state,
    cancel,
    /** For the selected music cards. A second request, while files are still looked at, calls that off. */
    async setEnabled(on: boolean): Promise<void> {
      if (!isAllowed()) return
      if (task) return cancel()
      const targets = derived.readSelection().tracks.filter(isAudioTrack)
      if (targets.length === 0) return
      state.set({ busy: false, progress: '', error: '' })
      if (!on) return write(targets, false, () => 'original')
      if (!desktop) return state.set({ busy: false, progress: '', error: '当前环境无法检测声道' })
      await switchOn(targets)
    },
  }
}
