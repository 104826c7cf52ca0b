/** Written around this script by the host: the elements that answer, and the way to the host. */
declare const dialogStart: { binding: string; buttons: string[] }

const call = (globalThis as unknown as Record<string, (text: string) => void>)[dialogStart.binding]!
const answer = (id: string | null) => call(JSON.stringify(id))

addEventListener('click', (event) => {
  const pressed = event.target instanceof Element ? event.target.closest('[id]')?.id : undefined
  if (pressed && dialogStart.buttons.includes(pressed)) answer(pressed)
})
addEventListener('keydown', (event) => {
  if (event.key === 'Escape') answer(null)
  // The document shows which button has the focus only while the keyboard is used.
  if (event.key === 'Tab' || event.key.startsWith('Arrow')) document.body.dataset.keyboardNav = 'true'
  if (!event.key.startsWith('Arrow')) return
  const step = event.key === 'ArrowRight' || event.key === 'ArrowDown' ? 1 : -1
  const all = dialogStart.buttons.flatMap((id) => document.getElementById(id) ?? [])
  const at = all.indexOf(document.activeElement as HTMLElement)
  all[(at + step + all.length) % all.length]?.focus()
})
addEventListener('pointerdown', () => {
  delete document.body.dataset.keyboardNav
})
addEventListener('contextmenu', (event) => event.preventDefault())
// It runs before the document is there, so that no press of a button is lost.
addEventListener('DOMContentLoaded', () => document.querySelector<HTMLElement>('[autofocus]')?.focus())
