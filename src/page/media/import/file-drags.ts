import { Scope, type Stop } from '#shared/scope'
import type { FileDrag, ImportOps, ImportView } from './import-host'

export const isExternalFileDrag = ({ dataTransfer }: Pick<FileDrag, 'dataTransfer'>): boolean =>
  dataTransfer?.types.includes('Files') ?? false

interface FileDragHost {
  readonly store: { get(): ImportView; set(patch: { isDragging: boolean }): void }
  readonly ops: Pick<ImportOps, 'onDrop' | 'blockBusyImportDrag'>
}

/**
 * Follows files that are dragged over the window. What is below hears of them only where it may take them;
 * where nobody does, the import takes the drop, and the browser never opens a file itself.
 */
export function watchFileDrags(view: Window, { store, ops }: FileDragHost): Stop {
  const scope = new Scope()
  const listen = (
    name: 'dragenter' | 'dragover' | 'dragleave' | 'drop',
    capture: boolean,
    run: (event: DragEvent) => void,
  ) => {
    const listener = (event: DragEvent) => isExternalFileDrag(event) && run(event)
    view.addEventListener(name, listener, capture)
    scope.add(() => view.removeEventListener(name, listener, capture))
  }
  const over = (event: DragEvent) => {
    ops.blockBusyImportDrag(event)
    store.set({ isDragging: !store.get().showLocked })
  }
  listen('dragenter', true, over)
  listen('dragover', true, over)
  listen('dragleave', true, ({ relatedTarget }) => {
    // From one part of the window to another: elements that vanish meanwhile never tell that they were left.
    if (!relatedTarget) store.set({ isDragging: false })
  })
  listen('drop', true, (event) => {
    ops.blockBusyImportDrag(event, true)
    store.set({ isDragging: false })
  })
  // The last move before a drop may tell only that it entered what lies there.
  for (const name of ['dragenter', 'dragover'] as const) {
    listen(name, false, (event) => {
      event.preventDefault()
      event.dataTransfer!.dropEffect = 'copy'
    })
  }
  listen('drop', false, (event) => void ops.onDrop(event))
  return () => scope.dispose()
}
