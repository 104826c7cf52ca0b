const SMALLEST = 12

/** Makes the text of a row as small as it has to be to stay in one line. */
export function fitLine(row: HTMLElement): void {
  const text = row.firstElementChild as HTMLElement | null
  if (!text) return
  text.style.fontSize = ''
  const natural = Number.parseFloat(row.ownerDocument.defaultView!.getComputedStyle(text).fontSize)
  const part = (room: number, needed: number) => (room > 0 ? room / Math.max(1, needed) : 1)
  const ratio = Math.min(
    1,
    part(row.clientWidth, text.scrollWidth),
    part(row.clientHeight, text.scrollHeight),
  )
  if (ratio < 1) text.style.fontSize = `${Math.max(SMALLEST, Math.floor(natural * ratio * 10) / 10)}px`
}
