/** What the root of a further window repeats of the main window's. */
export const COPIED_ATTRIBUTES = ['data-theme', 'lang', 'style', 'data-caption'] as const

const COPIED = 'data-pro-copied'

/** Gives a further window the style sheets of the main one, in the same order. */
export function copyStyles(from: Document, to: Document): void {
  const copies = Array.from(from.head.querySelectorAll('link[rel~="stylesheet"], style'), (sheet) => {
    const copy = to.importNode(sheet, true)
    copy.setAttribute(COPIED, 'true')
    return copy
  })
  const present = [...to.head.querySelectorAll(`[${COPIED}]`)]
  // What is there already stays: a sheet that loads anew would leave the window bare for a moment.
  let same = 0
  while (same < copies.length && present[same]?.isEqualNode(copies[same]!)) same += 1
  for (const old of present.slice(same)) old.remove()
  to.head.append(...copies.slice(same))
}
