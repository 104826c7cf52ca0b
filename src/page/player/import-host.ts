import type { ImportHost } from '../media/import/import-host'
import type { PlayerCore } from './core'

/** The Player as an import sees it. */
export function createImportHost({ env, store, memory, engine, ops }: PlayerCore): ImportHost {
  return {
    env,
    state: store.get,
    commit({ projects, ...view }) {
      store.batch(() => store.set({ projects: projects(store.get().projects), ...view }))
    },
    show: (feedback) => store.set(feedback),
    patchTrack: ops.patchTrack,
    select(id) {
      ops.setSelection(id)
      memory.selectionAnchorId = id
    },
    notify: ops.notify,
    saveNow: ops.saveNow,
    prepareDeck(track) {
      if (engine.isContextAlive()) ops.ensureDeck(track)
    },
    closing: () => memory.closing,
  }
}
