import { Scope } from '#shared/scope'
import { byClass, CLASS } from '../../marks'
import type { Footprint } from './label-layout'
import { type LabelEdge, waveformCueLabelEdge } from './viewport'

const GAP = 2

/**
 * Where the quick actions stand so that no marker's badge lies under them: how far they move to the
 * left, or nothing when there is no room left in their line. Badges come from right to left.
 */
export function shiftActions(badges: readonly Footprint[], row: Footprint, width: number): number | null {
  let right = row.right
  for (const badge of badges) {
    if (badge.right + GAP <= right - width) break
    if (badge.left - GAP < right) right = badge.left - GAP
  }
  return right - width < row.left ? null : right - row.right
}

interface Lane {
  readonly top: number
  readonly bottom: number
}

/** The first lane in which a label of this width covers nothing. */
export function freeLane(label: Footprint, obstacles: readonly (Footprint & Lane)[], lanes: readonly Lane[]) {
  const crosses = (a: Footprint & Lane, lane: Lane) =>
    a.left < label.right && a.right > label.left && a.top < lane.bottom && a.bottom > lane.top
  const free = lanes.findIndex((lane) => !obstacles.some((obstacle) => crosses(obstacle, lane)))
  return Math.max(0, free)
}

const LANES = 3
const BEFORE: Record<LabelEdge, number> = { start: 0, center: 0.5, end: 1 }

function write(element: HTMLElement, name: 'top' | 'translate', value: string): void {
  if (element.style[name] !== value) element.style[name] = value
}

/**
 * Keeps markers, quick actions and the pointer's time from covering each other: badges stay inside the
 * frame, the actions give way to them, and the time goes to the next free lane.
 */
export function layOutWaveBadges(frame: HTMLElement) {
  const scope = new Scope()
  const actions = frame.querySelector<HTMLElement>(byClass(CLASS.waveActions))
  const buttons = [...(actions?.children ?? [])] as HTMLElement[]
  const badges = [...frame.querySelectorAll<HTMLElement>('.wave-marker b')]
  /** As last measured: a moving pointer must not have the page laid out again. */
  let box = frame.getBoundingClientRect()
  let obstacles: DOMRect[] = []
  const timeSizes = new Map<number, { width: number; height: number }>()

  function layOut(): void {
    box = frame.getBoundingClientRect()
    const hanging = badges
      .map((badge) => {
        const anchor = badge.parentElement!.getBoundingClientRect().left
        const left = Math.max(box.left, anchor - badge.offsetWidth)
        const right = left + badge.offsetWidth
        write(badge, 'translate', right > anchor + 0.5 ? `${right - anchor}px` : '')
        return { left, right }
      })
      .sort((a, b) => b.right - a.right)
    if (actions && buttons.length > 0) {
      // They are shorter in the second line, and would jump back and forth.
      delete actions.dataset.secondLine
      const width = buttons.at(-1)!.getBoundingClientRect().right - buttons[0]!.getBoundingClientRect().left
      const shift = shiftActions(hanging, box, width)
      write(actions, 'translate', shift ? `${shift}px` : '')
      if (shift === null) actions.dataset.secondLine = 'true'
    }
    const labels = frame.querySelectorAll('.cue-grip > span')
    obstacles = [...badges, ...buttons, ...labels].map((element) => element.getBoundingClientRect())
    timeSizes.clear()
  }

  /** Called with each place of the pointer, as part of the width. */
  function placeTime(ratio: number): void {
    const time = frame.querySelector<HTMLElement>('.pointer-time')
    if (!time) return
    // All figures are equally wide.
    const length = time.textContent!.length
    const { width, height } = timeSizes.get(length) ?? time.getBoundingClientRect()
    timeSizes.set(length, { width, height })
    const left = box.left + ratio * box.width - BEFORE[waveformCueLabelEdge(ratio)] * width
    const lanes = Array.from({ length: LANES }, (_, at) => {
      const top = box.top + at * (height + GAP)
      return { top, bottom: top + height }
    })
    const lane = freeLane({ left, right: left + width }, obstacles, lanes)
    write(time, 'top', lane > 0 ? `${lane * (height + GAP)}px` : '')
  }

  const sizes = new ResizeObserver(layOut)
  for (const element of [frame, ...badges, ...buttons]) sizes.observe(element)
  scope.add(() => sizes.disconnect())
  layOut()
  return { placeTime, disconnect: () => scope.dispose() }
}

export type BadgeLayout = ReturnType<typeof layOutWaveBadges>
