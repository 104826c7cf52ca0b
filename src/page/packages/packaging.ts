import { observable } from '#shared/observable'
import type { ShowTransferProgress } from '#shared/packages/records'
import type { Player } from '../player/player'
import { INITIAL, type PackagesState } from './state'
import { createTransferSession, type TransferSession } from './transfer-session'

/** What the actions on packages share: their state, and the one transfer that runs. */
export interface Packaging {
  readonly player: Player
  readonly state: ReturnType<typeof observable<PackagesState>>
  set(patch: Partial<PackagesState>): void
  /** Says in the dialog what went wrong, and beside it when the dialog is put away. */
  fail(message: string): void
  /** Something runs already, or the window is about to close. */
  occupied(): boolean
  /** The window is about to close: nobody needs to hear of what ends for it. */
  closing(): boolean
  /** Runs the one transfer of the window, and clears away after it whatever becomes of it. */
  run(work: Work, job: (session: TransferSession) => Promise<void>): Promise<void>
  cancel(): Promise<void>
}

type Work = NonNullable<PackagesState['work']>

export function createPackaging(player: Player): Packaging {
  const { desktop, scope, endings, ops } = player
  const state = observable(INITIAL)
  const set = (patch: Partial<PackagesState>) => state.set({ ...state.get(), ...patch })
  let transfer: TransferSession | null = null
  let closing = false

  if (desktop) {
    scope.add(
      desktop.ombrixDesktop.onShowPackageProgress((progress: ShowTransferProgress) => {
        if (transfer && progress.transferId === transfer.id) set({ progress })
      }),
    )
  }
  endings.add(async () => {
    const session = transfer
    if (!session) return
    closing = true
    set({ canceling: true })
    await Promise.all([session.cancel(), session.done]).finally(() => {
      closing = false
    })
  })

  return {
    player,
    state,
    set,
    fail(message) {
      set({ error: message })
      if (state.get().hidden) ops.notify(message, 'error')
    },
    closing: () => closing,
    occupied: () => closing || state.get().work !== null,

    async run(work, job) {
      const session = createTransferSession(desktop)
      transfer = session
      set({ work, hidden: false, canceling: false, cancelConfirming: false, progress: null })
      try {
        await job(session)
      } finally {
        transfer = null
        set({ work: null, importsSettings: false, canceling: false, cancelConfirming: false, progress: null })
        session.finish()
      }
    },

    async cancel() {
      const session = transfer
      if (!session) return
      set({ canceling: true, cancelConfirming: true })
      try {
        await session.cancel()
      } catch {
        ops.notify('暂时无法确认取消，请稍后重试。任务结束前会继续保护文件。', 'error')
      } finally {
        if (session === transfer) set({ cancelConfirming: false })
      }
    },
  }
}
