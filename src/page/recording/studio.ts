import { type Observable, observable } from '#shared/observable'
import type {
  RecordingDevice,
  RecordingEdit,
  RecordingTakeStatus,
  WindowsCaptureMode,
} from '#shared/recording/records'
import { Scope, type Stop } from '#shared/scope'
import { failureText } from '#shared/text/failure-text'
import { twoDigits } from '#shared/text/time'
import type { AudioHost } from '../env'
import type { Player } from '../player/player'
import { t } from '../text/i18n'
import { addRecordingCard, type Destination, isLocked } from './add-card'
import { safeRecordingGain } from './gain'
import { RecordingPreviewTransport } from './preview'
import { moveTrim, type Range } from './trim'

const ASK_AGAIN_MS = 3000
const PREVIEW_FAILED = '预听输出不可用，请检查输出设备后重试'

export interface StudioState {
  devices: readonly RecordingDevice[]
  /** Empty for the system's default output. */
  uid: string
  supported: boolean
  windowsMode: WindowsCaptureMode | undefined
  take: RecordingTakeStatus | null
  notice: string
  loading: boolean
  /** An operation runs, and no other may begin. */
  performing: boolean
  /** The next press discards the take. */
  confirming: boolean
  edit: RecordingEdit
  destination: Destination | null
}

/** The level of the last moments; it changes ten times a second, and the rest of the studio doesn't. */
export interface LiveRecordingMeter {
  seconds: number
  peaks: readonly number[]
}

const NO_EDIT: RecordingEdit = { start: 0, end: 0, gainDb: 0, title: '' }

export const isWorking = (take: RecordingTakeStatus | null) =>
  take?.state === 'starting' || take?.state === 'recording' || take?.state === 'stopping'
export const isReady = (take: RecordingTakeStatus | null) =>
  take?.state === 'ready' || take?.state === 'exporting'

interface Surroundings {
  audio: AudioHost
  close: () => void
}

/** Records, cuts, previews and adds one take. It lives as long as its panel is open. */
export function createStudio(player: Player, { audio, close }: Surroundings) {
  const { env, desktop, store } = player
  const recorder = desktop?.ombrixRecording
  const scope = new Scope()
  const state = observable<StudioState>({
    devices: [],
    uid: '',
    supported: false,
    windowsMode: undefined,
    take: null,
    notice: recorder ? '' : '请在桌面客户端使用录音卡',
    loading: recorder !== undefined,
    performing: false,
    confirming: false,
    edit: NO_EDIT,
    destination: null,
  })
  const meter = observable<LiveRecordingMeter>({ seconds: 0, peaks: [] })
  /** The preview of the take that is ready; another one for each take and each output that was lost. */
  const preview = observable<RecordingPreviewTransport | null>(null)
  /** Counts the steps of the preview's position, for whatever draws it. */
  const moved = observable(0)
  let editing: string | null = null
  let heard = false
  let previewScope = new Scope()
  let stopAsking: Stop = () => {}
  scope.add(() => stopAsking())

  const set = (patch: Partial<StudioState>) => state.set({ ...state.get(), ...patch })

  function setTake(take: RecordingTakeStatus | null): void {
    const before = state.get().take
    meter.set({ seconds: Math.floor(take?.seconds ?? 0), peaks: take?.tail ?? [] })
    if (take && take.id === before?.id && take.state === 'recording' && before.state === 'recording') return
    const known = take?.id === editing && take !== null
    if (!known) {
      editing = null
      set({ take, edit: NO_EDIT, confirming: false })
    } else {
      set({ take })
    }
    if (take && isReady(take) && editing !== take.id) {
      editing = take.id
      const gainDb = Math.min(0, safeRecordingGain(take.peak))
      set({ edit: { start: 0, end: take.seconds, gainDb, title: titleOf(new Date(env.wallClock())) } })
    }
    const url = isReady(take) ? take?.previewUrl : undefined
    if (url !== (isReady(before) ? before?.previewUrl : undefined)) openPreview(url)
  }

  function openPreview(url: string | undefined): void {
    previewScope.dispose()
    previewScope = scope.child()
    preview.set(null)
    if (!url) return
    const media = audio.newMedia()
    media.preload = 'metadata'
    media.src = url
    const transport = new RecordingPreviewTransport(media, {
      audio,
      env,
      outputOpened: () => void desktop?.ombrixDesktop.raiseSound().catch(() => {}),
      changed: () => moved.set(moved.get() + 1),
      failed: (closed) => {
        set({ notice: PREVIEW_FAILED })
        if (closed) openPreview(url)
      },
    })
    previewScope.add(() => {
      transport.dispose()
      media.removeAttribute('src')
      media.load()
    })
    preview.set(transport)
    followEdit()
  }

  /** What is heard follows what is shown. */
  function followEdit(): void {
    const { take, edit } = state.get()
    const transport = preview.get()
    if (!take || !transport) return
    const { monitorSettings, outputDeviceId } = store.get()
    const { enabled, deviceId } = monitorSettings
    transport.setOutput(enabled && deviceId ? deviceId : outputDeviceId, take.peak)
    transport.setRange(edit.start, edit.end)
    transport.setGain(edit.gainDb)
  }
  scope.add(state.subscribe(followEdit))
  scope.add(store.watch(({ monitorSettings }) => monitorSettings, followEdit))
  scope.add(store.watch(({ outputDeviceId }) => outputDeviceId, followEdit))
  const stopPreview = () => preview.get()?.pause()
  scope.add(player.moments.on('command', ({ kind }) => kind === 'stop all' && stopPreview()))

  /** One operation at a time; a failure says why, and leaves everything as it was. */
  async function perform(operation: () => Promise<void>): Promise<void> {
    if (state.get().performing) return
    set({ performing: true, notice: '' })
    try {
      await operation()
    } catch (error) {
      set({ notice: failureText(error) || '录音操作失败，请重试' })
    } finally {
      set({ performing: false })
    }
  }

  const locked = () => isLocked(player)
  const lockChanged = () => {
    if (!locked()) return
    stopPreview()
    studio.doubt()
  }
  scope.add(store.watch(({ showLocked }) => showLocked, lockChanged))
  scope.add(store.watch(({ guardsRevision }) => guardsRevision, lockChanged))
  const canEdit = () => {
    const { take, performing } = state.get()
    return take?.state === 'ready' && !locked() && !performing
  }

  if (recorder) {
    scope.add(
      recorder.onStatus((take) => {
        heard = true
        setTake(take)
      }),
    )
    void readOutputs()
  }

  /** Goes on asking while there are none: the system's sound may be up later than this panel. */
  async function readOutputs(): Promise<void> {
    stopAsking()
    try {
      const { devices, supported, windowsMode, message, draft } = await recorder!.devices()
      if (scope.ended) return
      set({ devices, supported, windowsMode, ...(message !== undefined && { notice: message }) })
      if (!heard) setTake(draft)
      if (supported && devices.length === 0) stopAsking = env.timer(ASK_AGAIN_MS, () => void readOutputs())
    } catch {
      set({ notice: '无法读取录音通道，请重新打开录音台' })
    } finally {
      set({ loading: false })
    }
  }

  const stopTake = async () => {
    const { take } = state.get()
    if (take && isWorking(take)) setTake(await recorder!.stop(take.id))
  }

  const studio = {
    state: state as Observable<StudioState>,
    meter: meter as Observable<LiveRecordingMeter>,
    preview: preview as Observable<RecordingPreviewTransport | null>,
    moved: moved as Observable<number>,
    canEdit,
    choose: (patch: Pick<Partial<StudioState>, 'uid' | 'destination'>) =>
      set({ ...patch, confirming: false }),
    change: (patch: Partial<RecordingEdit>) =>
      set({ edit: { ...state.get().edit, ...patch }, confirming: false }),
    trim(point: keyof Range, seconds: number) {
      const { take, edit } = state.get()
      if (!canEdit() || !take) return
      set({ edit: { ...edit, ...moveTrim(edit, point, seconds, take.seconds) }, confirming: false })
    },
    doubt: () => {
      if (state.get().confirming) set({ confirming: false })
    },
    togglePreview() {
      const { notice } = state.get()
      set({ confirming: false, notice: notice === PREVIEW_FAILED ? '' : notice })
      preview.get()?.toggle()
    },
    stopPreview,
    start: () =>
      perform(async () => {
        const answer = await recorder!.start(state.get().uid)
        const { take } = state.get()
        // An event may have told more by now.
        if (take?.id !== answer?.id || take?.state === 'starting') setTake(answer)
      }),
    stop: () => perform(stopTake),
    discard() {
      const { take, confirming } = state.get()
      if (!take) return
      if (!confirming) {
        set({ confirming: true })
        return
      }
      set({ confirming: false })
      stopPreview()
      void perform(async () => {
        setTake(await recorder!.discard(take.id))
        // They may have been out of reach when the panel opened.
        void readOutputs()
      })
    },
    async save(destination: Destination) {
      const { take, edit } = state.get()
      if (!take || !canEdit()) return
      stopPreview()
      let added = false
      await perform(async () => {
        await addRecordingCard(player, take.id, edit, destination)
        added = true
        // The card is safe; a draft that stays is offered again.
        await recorder!.discard(take.id).catch(() => {})
      })
      if (added) close()
    },
    async close() {
      const { take, performing } = state.get()
      if (performing || take?.state === 'stopping') return
      stopPreview()
      if (isWorking(take)) await perform(stopTake)
      if (!isWorking(state.get().take)) close()
    },
    dispose: () => scope.dispose(),
  }
  return studio
}

export type Studio = ReturnType<typeof createStudio>

/** Says when it was recorded: "录音 03-15 14-05". */
function titleOf(now: Date): string {
  const parts = [now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes()].map(twoDigits)
  return t('录音 {0}', [`${parts.slice(0, 2).join('-')} ${parts.slice(2).join('-')}`])
}
