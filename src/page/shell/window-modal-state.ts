import type { Stop } from '#shared/scope'
import { ATTRIBUTE, byClass, CLASS } from '../marks'

const DIALOGS = `${byClass(CLASS.dialogBackdrop)}, ${byClass(CLASS.supportBackdrop)}`
const PROGRAM = byClass(CLASS.programBackdrop)

export interface Covered {
  /** A dialog or the function menu is open. */
  dialog: boolean
  /** The programme sheet is open, in the shell or directly in the body. */
  program: boolean
}

/** What lies over the header at this moment. */
export function coveredBy(shell: Element): Covered {
  const { body } = shell.ownerDocument
  return {
    dialog: shell.querySelector(DIALOGS) !== null,
    program: shell.querySelector(PROGRAM) !== null || body.querySelector(`:scope > ${PROGRAM}`) !== null,
  }
}

/**
 * Marks the shell while something covers the header, which then no longer moves the window. Only direct
 * children of shell and body are watched: cards and clocks that change all the time cost nothing here.
 */
export function installWindowModalState(header: Element): Stop | undefined {
  const shell = header.closest(byClass(CLASS.shell))
  if (!shell) return undefined

  function mark(attribute: string, present: boolean) {
    if (shell!.hasAttribute(attribute) !== present) shell!.toggleAttribute(attribute, present)
  }
  function update() {
    const { dialog, program } = coveredBy(shell!)
    mark(ATTRIBUTE.dialogOpen, dialog)
    mark(ATTRIBUTE.programOpen, program)
  }

  const changes = new MutationObserver(update)
  changes.observe(shell, { childList: true })
  changes.observe(shell.ownerDocument.body, { childList: true })
  update()
  return () => {
    changes.disconnect()
    mark(ATTRIBUTE.dialogOpen, false)
    mark(ATTRIBUTE.programOpen, false)
  }
}
