import type { PhoneTextCue } from '#shared/remote/records'
import { isCardColor, isLightPaper } from '#shared/show/card-fields'
import { normalizeNoteRuns } from '#shared/show/text-content'
import { clamp } from '#shared/values'
import { type Entry, fillOptions, make, setFlag } from './dom'
import './old-browsers'

const SMALLEST = 16
const LARGEST = 48
const USUAL = 22
const DARK_INK = '#172A20'
const LIGHT_INK = '#F0F5EB'
const FAMILIES = {
  sans: '',
  serif: '"Songti SC", SimSun, Georgia, serif',
  mono: '"SFMono-Regular", Consolas, monospace',
}

/** A size of letters that can be read on a phone; what is none gives the fallback. */
export function fontSize(value: unknown, fallback = USUAL): number {
  const size = value === null || value === '' ? Number.NaN : Number(value)
  return Number.isFinite(size) ? clamp(Math.round(size), SMALLEST, LARGEST) : fallback
}

/** The item that was chosen; the only one there is, where that needs no choice. */
export function selected<Item extends { readonly id: string }>(
  items: readonly Item[],
  id: string,
  autoSingle = false,
): Item | undefined {
  return items.find((item) => item.id === id) ?? (autoSingle && items.length === 1 ? items[0] : undefined)
}

/** What stands in an element, and whose text it is. */
const painted = new WeakMap<HTMLElement, { readonly key: string; readonly id: string | undefined }>()

/** Shows a text card in its colours. Painting the same again keeps the reader's place and selection. */
export function paint(
  node: HTMLElement,
  cue: PhoneTextCue | undefined,
  size: number | undefined,
  emptyText: string,
): void {
  const text = cue?.text ?? ''
  const runs = normalizeNoteRuns(text, cue?.runs)
  const key = JSON.stringify([cue?.id, runs, text ? '' : emptyText])
  const before = painted.get(node)
  if (before?.key !== key) {
    const { scrollTop } = node
    node.textContent = ''
    for (const run of runs) {
      const span = make('span', '', run.text)
      if (run.color) span.style.color = run.color
      node.append(span)
    }
    if (!text) node.append(make('span', 'cue-text-empty', emptyText))
    node.scrollTop = before && before.id === cue?.id ? scrollTop : 0
    painted.set(node, { key, id: cue?.id })
  }
  node.classList.toggle('cue-text-blank', !text)
  applyLook(node, cue, fontSize(size, fontSize(cue?.fontSize)))
}

function applyLook(node: HTMLElement, cue: PhoneTextCue | undefined, size: number): void {
  const paper = cue && paperOf(cue)
  const ink = paper && (isLightPaper(paper) ? DARK_INK : LIGHT_INK)
  const { style } = node
  style.fontSize = `${size}px`
  style.textAlign = cue?.textAlign ?? 'left'
  style.fontFamily = FAMILIES[cue?.fontFamily ?? 'sans']
  style.fontWeight = cue?.fontWeight === 'bold' ? '700' : '400'
  style.fontStyle = cue?.italic ? 'italic' : 'normal'
  style.color = colorOf(cue?.textColor) ?? ink ?? ''
  // The letters stay solid while a page lets its paper fade.
  style.background = paper ? `rgba(${channels(paper)}, var(--program-opacity, 1))` : ''
  style.setProperty('--cue-card-color', paper ?? 'transparent')
  setFlag(node, 'paper', paper !== undefined)
}

/** Older programme sheets took the card's colour as their paper. */
function paperOf(cue: PhoneTextCue): string | undefined {
  const { kind, backgroundColor, documentStyleVersion, cardColor } = cue
  const paper =
    kind === 'program' ? (backgroundColor ?? (documentStyleVersion === 1 ? undefined : cardColor)) : cardColor
  return colorOf(paper)
}

const colorOf = (value: unknown) => (isCardColor(value) ? value : undefined)

const channels = (color: string) => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))

/** Fills a list of cards; with none chosen it shows the placeholder. `more` says at the end what the list lacks. */
export function fillSelect<Item extends { readonly id: string }>(
  node: HTMLSelectElement,
  items: readonly Item[],
  id: string,
  placeholder: string,
  label: (item: Item) => string,
  more?: string | false,
): void {
  const entries: Entry[] = items.map((item) => ({ value: item.id, text: label(item) }))
  if (more) entries.push({ value: ' ', text: more, isNote: true })
  const isThere = items.some((item) => item.id === id)
  fillOptions(node, [{ value: '', text: placeholder }, ...entries], isThere ? id : '')
  node.disabled = items.length === 0
}
