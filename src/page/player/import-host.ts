import type { ImportHost } from '../media/import/import-host'
import type { PlayerCore } from './core/core'

/** The Player as an import sees it. */
export function createImportHost(core: PlayerCore, openPackage: ImportHost['openPackage']): ImportHost {
  const { env, scope, desktop, store, memory, engine, guards, endings, ops } = core
  const isImporting = () => store.get().importBusy
  guards.add({
    busy: isImporting,
    // The dialog for files can stay open for long, and nothing comes in meanwhile.
    plans: () => isImporting() && store.get().importProgress?.phase !== 'choosing',
  })
  endings.add(() => ops.endImport())
  return {
    env,
    scope,
    desktop,
    checks: core.audioChecks,
    waveforms: core.waveforms,
    state: store.get,
    commit({ projects, ...view }) {
      store.batch(() => store.set({ projects: projects(store.get().projects), ...view }))
    },
    show: (feedback) => store.set(feedback),
    patchTrack: (id, patch) => ops.patchTrack(id, patch),
    select(id) {
      ops.setSelection(id)
      memory.selectionAnchorId = id
    },
    notify: (message, kind) => ops.notify(message, kind),
    saveNow: (force) => ops.saveNow(force),
    prepareDeck(track) {
      if (engine.isContextAlive()) ops.ensureDeck(track)
    },
    closing: () => memory.closing,
    obstacle: () => guards.imports(),
    openPackage,
  }
}
