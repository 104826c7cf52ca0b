import type { DesktopBridge } from '#shared/bridge/table'
import type { Stop } from '#shared/scope'

/** One long piece of work of the desktop half, as the page holds it. */
export interface TransferSession {
  /** Names it in its request, its progress and its cancellation. */
  readonly id: string
  /** Aborted by the first `cancel`. */
  readonly signal: AbortSignal
  /** Resolves once nothing more is wanted of it. */
  readonly done: Promise<void>
  /** Stops the page's part at once, and asks everybody else to; a failed request can be sent again. */
  cancel(): Promise<void>
  /** Runs with each cancellation. */
  onCancel(handler: () => unknown): Stop
  finish(): void
}

export function createTransferSession(desktop: DesktopBridge | undefined): TransferSession {
  const id = crypto.randomUUID()
  const controller = new AbortController()
  const handlers = new Set<() => unknown>()
  let attempt: Promise<void> | null = null
  let finished = false
  let end = () => {}
  const done = new Promise<void>((resolve) => {
    end = resolve
  })

  async function askEverybody(): Promise<void> {
    // Whoever cancels goes on with its own work first.
    await Promise.resolve()
    const asked = [...handlers].map(async (handler) => handler())
    await Promise.all([desktop?.ombrixDesktop.cancelTransfer(id), ...asked])
  }

  return {
    id,
    signal: controller.signal,
    done,
    async cancel() {
      if (finished) return
      controller.abort()
      attempt ??= askEverybody().finally(() => {
        attempt = null
      })
      await attempt
    },
    onCancel(handler) {
      handlers.add(handler)
      return () => handlers.delete(handler)
    },
    finish() {
      finished = true
      handlers.clear()
      end()
    },
  }
}
