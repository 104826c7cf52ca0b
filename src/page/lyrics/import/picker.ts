import type { DesktopBridge } from '#shared/bridge/table'
import {
  type LyricsDirectoryListing,
  type LyricsImportBegin,
  type LyricsImportResult,
  type LyricsLocation,
  PICKER_CANCELED,
  PICKER_EXPIRED,
} from '#shared/lyrics/import'
import { type Observable, observable } from '#shared/observable'
import { failureText } from '#shared/text/failure-text'

export interface PickerState {
  /** The folder that is shown; null while no browser is open. */
  readonly directory: LyricsDirectoryListing | null
  readonly locations: readonly LyricsLocation[]
  /** What stands in the location field. */
  readonly location: string
  /** Paths, in the order of choosing. */
  readonly selected: readonly string[]
  /** The desktop half is at work, or what it read is being taken in. */
  readonly busy: boolean
  /** What went wrong last, in the words of the desktop half; empty when nothing did. */
  readonly error: string
}

export interface ImportPicker {
  readonly state: Observable<PickerState>
  begin(): Promise<void>
  navigate(path: string): Promise<void>
  setLocation(text: string): void
  toggle(path: string): void
  /** The shown folder in place of all that was chosen in it. */
  toggleFolder(): void
  confirm(): Promise<void>
  /** Also while something is under way: its answer is then dropped. */
  close(): void
}

interface PickerOptions {
  /** Absent in an ordinary browser. */
  bridge: DesktopBridge['ombrixLyricsImport'] | undefined
  /** Importing is forbidden now. */
  disabled: () => boolean
  onImported: (result: LyricsImportResult) => Promise<void>
}

const CLOSED = { directory: null, locations: [], location: '', selected: [] } as const

/** The folder browser behind the import button. It holds one session of the desktop half at a time. */
export function createImportPicker({ bridge, disabled, onImported }: PickerOptions): ImportPicker {
  const state = observable<PickerState>({ ...CLOSED, busy: false, error: '' })
  const set = (patch: Partial<PickerState>) => state.set({ ...state.get(), ...patch })
  let token = ''
  /** Answers that were asked for in an earlier one count no more. */
  let generation = 0

  const cancel = (ended: string) => void bridge?.cancel(ended).catch(() => {})

  function leaveSession(): void {
    if (token) cancel(token)
    token = ''
  }

  async function run(work: (isCurrent: () => boolean) => Promise<void>, failed?: (message: string) => void) {
    const own = generation
    const isCurrent = () => own === generation
    set({ busy: true, error: '' })
    try {
      await work(isCurrent)
    } catch (error) {
      if (!isCurrent()) return
      const message = failureText(error) || '歌词导入失败'
      failed?.(message)
      set({ error: message })
    } finally {
      if (isCurrent()) set({ busy: false })
    }
  }

  async function takeIn(answer: LyricsImportResult): Promise<void> {
    if (!answer.canceled && !disabled()) await onImported(answer)
  }

  function opened(answer: LyricsImportBegin, isCurrent: () => boolean): Promise<void> | undefined {
    if (answer.mode === 'native') return isCurrent() ? takeIn(answer) : undefined
    if (!isCurrent() || disabled()) {
      cancel(answer.token)
      return undefined
    }
    token = answer.token
    const { directory, locations } = answer
    set({ directory, locations, location: directory.path, selected: [] })
    return undefined
  }

  /** The open browser, unless nothing may be done in it now. */
  const usable = () => {
    const { directory, busy } = state.get()
    return bridge && directory && !busy && !disabled() ? { bridge, directory } : null
  }

  return {
    state,
    async begin() {
      if (disabled() || state.get().busy) return
      if (!bridge) return set({ error: '请在桌面客户端中导入歌词' })
      generation += 1
      await run(async (isCurrent) => opened(await bridge.begin(), isCurrent))
    },
    async navigate(path) {
      const open = usable()
      if (!open) return
      await run(
        async (isCurrent) => {
          const directory = await open.bridge.list(token, path)
          if (isCurrent()) set({ directory, location: directory.path, selected: [] })
        },
        (message) => {
          if (![PICKER_EXPIRED, PICKER_CANCELED].some((end) => message.includes(end))) return
          token = ''
          set(CLOSED)
        },
      )
    },
    setLocation: (location) => set({ location }),
    toggle(path) {
      const { selected } = state.get()
      if (!usable()) return
      set({
        selected: selected.includes(path) ? selected.filter((other) => other !== path) : [...selected, path],
      })
    },
    toggleFolder() {
      const path = usable()?.directory.path
      if (path) set({ selected: state.get().selected.includes(path) ? [] : [path] })
    },
    async confirm() {
      const open = usable()
      const { selected } = state.get()
      if (!open || selected.length === 0) return
      await run(
        async (isCurrent) => {
          const answer = await open.bridge.read(token, selected)
          if (!isCurrent()) return
          token = ''
          set(CLOSED)
          await takeIn(answer)
        },
        () => {
          leaveSession()
          set(CLOSED)
        },
      )
    },
    close() {
      generation += 1
      leaveSession()
      set({ ...CLOSED, busy: false, error: '' })
    },
  }
}
