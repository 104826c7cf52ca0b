import type { Stop } from '#shared/scope'
import type { PageEnv } from '../../env'
import type { PreparationProgress } from '../playable-audio'
import type { ImportProgress } from './import-host'

const SPACING_MS = 100
const SHOWN_FILES = 2
/** The card's own mark says these. */
const OVER = new Set(['ready', 'failed', 'canceled', 'ui_publish'])

type ActiveFile = NonNullable<ImportProgress['activeFiles']>[number]

export interface CheckingFeedback {
  readonly done: number
  readonly activeFiles: readonly ActiveFile[]
}

/** Joins what the checks of many new cards report into a few records, the last one without delay. */
export function createAudioImportFeedback(
  env: Pick<PageEnv, 'timer'>,
  files: readonly { readonly id: string; readonly fileName: string }[],
  publish: (feedback: CheckingFeedback) => void,
) {
  const pending = new Set(files.map(({ id }) => id))
  const phases = new Map<string, PreparationProgress>()
  let timer: Stop | null = null

  function tell(): void {
    timer?.()
    timer = null
    const active = files.flatMap(({ id, fileName }): ActiveFile[] => {
      const progress = pending.has(id) && phases.get(id)
      return progress && !OVER.has(progress.phase) ? [{ id, fileName, ...progress }] : []
    })
    const queued = active.filter(({ phase }) => phase === 'renderer_queue')
    const working = active.filter(({ phase }) => phase !== 'renderer_queue')
    publish({
      done: files.length - pending.size,
      activeFiles: [...working, ...queued].slice(0, SHOWN_FILES),
    })
  }
  const schedule = () => {
    timer ??= env.timer(SPACING_MS, tell)
  }

  return {
    update(id: string, progress: PreparationProgress): void {
      if (!pending.has(id)) return
      phases.set(id, progress)
      schedule()
    },
    finish(id: string): void {
      if (!pending.delete(id)) return
      if (pending.size === 0) tell()
      else schedule()
    },
    dispose(): void {
      timer?.()
      timer = null
      pending.clear()
    },
  }
}
