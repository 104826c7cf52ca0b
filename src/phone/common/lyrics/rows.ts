import { clamp } from '#shared/values'
import { make } from '../dom'

const SHARE = 0.21
const SMALLEST = 18
const LARGEST = 76
/** What the lines around the current one are smaller. */
const ASIDE = 0.7
const LINE_HEIGHT = 1.4

export interface LyricRow {
  readonly row: HTMLElement
  readonly text: HTMLElement
  readonly isCurrent: boolean
}

export function makeRows(host: HTMLElement): readonly [LyricRow, LyricRow, LyricRow] {
  host.textContent = ''
  host.classList.add('lyrics-lines')
  const add = (name: string): LyricRow => {
    const row = make('p', `lyrics-line lyrics-${name}`)
    const text = make('span')
    row.append(text)
    host.append(row)
    return { row, text, isCurrent: name === 'current' }
  }
  return [add('previous'), add('current'), add('next')]
}

/** Gives each line the size that its row has room for: none is wrapped or cut. */
export function fitRows(host: HTMLElement, rows: readonly LyricRow[], scale: number): void {
  if (host.clientWidth < 1 || host.clientHeight < 1) return
  const base = clamp(host.clientHeight * SHARE, SMALLEST, LARGEST) * scale
  const sizes = rows.map(({ row, isCurrent }) =>
    Math.min(base * (isCurrent ? 1 : ASIDE), Math.max(1, row.clientHeight / LINE_HEIGHT)),
  )
  rows.forEach(({ text }, at) => {
    text.style.fontSize = `${sizes[at]}px`
  })
  // All are written before any is measured, so that the page is laid out once.
  const widths = rows.map(({ row, text }) => ({
    room: Math.max(1, row.clientWidth),
    needed: text.scrollWidth,
  }))
  widths.forEach(({ room, needed }, at) => {
    if (needed > room) rows[at]!.text.style.fontSize = `${Math.max(1, (sizes[at]! * room) / needed)}px`
  })
}
