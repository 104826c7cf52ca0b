const FAILED = '复制失败，请重试'

/** Puts a text on the system's clipboard; rejects with words for the operator. */
export async function copyText(text: string): Promise<void> {
  const desktop = window.ombrixDesktop
  if (desktop) {
    // The browser's own clipboard asks for permission, which must never swallow a copy.
    if (!(await desktop.copyText(text))) throw new Error(FAILED)
    return
  }
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    copyByHand(text)
  }
}

/** For browsers that refuse the page their clipboard: copies out of a field that nobody sees. */
function copyByHand(text: string): void {
  const focused = document.activeElement
  const field = document.createElement('textarea')
  field.readOnly = true
  field.value = text
  field.style.cssText = 'position:fixed;top:0;left:0;width:1px;height:1px;opacity:0;pointer-events:none'
  document.body.append(field)
  try {
    field.focus({ preventScroll: true })
    field.select()
    if (!document.execCommand('copy')) throw new Error(FAILED)
  } finally {
    field.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}
