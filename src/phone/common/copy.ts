/**
 * Copies what stands in a field; false when the browser allows neither way. Over plain HTTP most have no clipboard,
 * yet they may copy what is selected.
 */
export async function copyField(field: HTMLInputElement): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(field.value)
    return true
  } catch {
    field.hidden = false
    field.focus()
    field.setSelectionRange(0, field.value.length)
    try {
      return document.execCommand('copy')
    } catch {
      return false
    }
  }
}
