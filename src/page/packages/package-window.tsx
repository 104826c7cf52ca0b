import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'
import { ShowPackageDialog } from './package-dialog'

/** The dialog for packages, while the Player has it open. */
export function PackageWindow() {
  const { packages } = usePlayer()
  const { mode, hidden, preview, work, error, folderDraft, canceling, cancelConfirming } = useObservable(
    packages.state,
  )
  if (!mode || hidden) return null
  return (
    <ShowPackageDialog
      mode={mode}
      preview={preview}
      busy={work === 'preview'}
      error={error}
      musicFolderDraft={folderDraft}
      onPickFile={() => void packages.pickShowPackage()}
      onConfirm={mode === 'export' ? packages.exportActiveShow : packages.importCompleteShow}
      onExportMusicFolder={packages.exportMusicFolder}
      onClose={packages.closePackageDialog}
      onCancel={packages.cancelPackageTransfer}
      canceling={canceling}
      cancelConfirming={cancelConfirming}
    />
  )
}
