import { type Observable, observable } from '#shared/observable'
import type { Player } from '../player/player'
import { createExports, type ShowExports } from './exporting'
import { createImports, type PackageSubjects, type ShowImports } from './importing'
import { createPackaging } from './packaging'
import { CLOSED, type PackagesState } from './state'

/** Show packages and music folders: one dialog, and one transfer at a time. */
export interface Packages extends Omit<ShowExports, 'close'>, Omit<ShowImports, 'close'> {
  readonly state: Observable<PackagesState>
  cancelPackageTransfer(): Promise<void>
  /** Closes the dialog; while something runs it is only put away. */
  closePackageDialog(): void
  /** Puts dialog and progress away, or brings them back. */
  setHidden(hidden: boolean): void
}

export function createPackages(player: Player, subjects: PackageSubjects): Packages {
  const packaging = createPackaging(player)
  const { state, set } = packaging
  const { close: closeExport, ...exports } = createExports(packaging)
  const { close: closeImport, ...imports } = createImports(packaging, subjects)

  // Progress changes nothing of what is allowed, and comes many times a second.
  const held = observable('')
  state.subscribe(() => {
    const { work, mode, importsSettings } = state.get()
    held.set([work, mode, importsSettings].join())
  })
  player.guards.add(
    {
      start: () => (state.get().importsSettings ? { message: '正在导入本机设置，请完成后播放。' } : null),
      edits: () => state.get().importsSettings,
      sound: () => state.get().work === 'import',
      imports() {
        const { work, mode } = state.get()
        if (work) return 'transfer'
        return mode && 'dialog'
      },
      busy: () => state.get().work !== null,
      plans() {
        const { work, progress } = state.get()
        // Before the first progress, the operator chooses a place. The checks behind an import let a planned card go first.
        const isWriting = progress !== null && progress.phase !== 'checking'
        return isWriting && (work === 'export' || work === 'import')
      },
    },
    [held],
  )

  return {
    state,
    ...exports,
    ...imports,
    cancelPackageTransfer: packaging.cancel,
    setHidden: (hidden) => set({ hidden }),
    closePackageDialog() {
      if (state.get().work) return set({ hidden: true })
      closeImport()
      closeExport()
      set(CLOSED)
    },
  }
}
