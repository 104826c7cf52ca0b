/** Dialogs that also open where a browser has no modal ones, as inside some chat programs. */

export const isDialogOpen = (dialog: HTMLDialogElement): boolean => dialog.hasAttribute('open')

export function showDialog(dialog: HTMLDialogElement): void {
  if (isDialogOpen(dialog)) return
  try {
    dialog.showModal()
  } catch {
    dialog.classList.add('dialog-inline')
    dialog.setAttribute('open', '')
  }
}

export function hideDialog(dialog: HTMLDialogElement): void {
  if (!isDialogOpen(dialog)) return
  if (dialog.classList.contains('dialog-inline')) {
    dialog.classList.remove('dialog-inline')
    dialog.removeAttribute('open')
  } else {
    dialog.close()
  }
}
