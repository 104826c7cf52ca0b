const SMALLEST = 12

/** Makes the text of a row as small as it has to be to stay in one line. */
export function fitLine(row: HTMLElement): void {
  const text = row.firstElementChild as HTMLElement | null
  if (!text) return
  text.style.fontSize = ''
  let size = Number.parseFloat(row.ownerDocument.defaultView!.getComputedStyle(text).fontSize)
  const part = (room: number, needed: number) => (room > 0 ? room / Math.max(1, needed) : 1)
  // Small letters of a typeface may be wider than their size says: it is looked at again.
  for (let pass = 0; pass < 3 && size > SMALLEST; pass++) {
    const ratio = Math.min(part(row.clientWidth, text.scrollWidth), part(row.clientHeight, text.scrollHeight))
    if (ratio >= 1) return
    size = Math.max(SMALLEST, Math.floor(size * ratio * 10) / 10)
    text.style.fontSize = `${size}px`
  }
}
