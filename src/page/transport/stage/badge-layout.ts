import { Scope } from '#shared/scope'
import { byClass, CLASS } from '../../marks'
import type { Footprint } from './label-layout'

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

/**
 * Keeps markers, quick actions and the pointer's time from covering each other: badges stay inside the
 * frame, the actions give way to them, and the time goes to the next free lane.
 */
export function layOutWaveBadges(frame: HTMLElement) {
  const scope = new Scope()
  const actions = frame.querySelector<HTMLElement>(byClass(CLASS.waveActions))
  const buttons = [...(actions?.children ?? [])] as HTMLElement[]
  const badges = [...frame.querySelectorAll<HTMLElement>('.wave-marker b')]

  const set = (element: HTMLElement, name: string, value: string | null) => {
    if (element.style.getPropertyValue(name) === (value ?? '')) return
    if (value === null) element.style.removeProperty(name)
    else element.style.setProperty(name, value)
  }

  function layOut(): void {
    const { left: edge, right: end } = frame.getBoundingClientRect()
    const hanging = badges
      .map((badge) => {
        const anchor = badge.parentElement!.getBoundingClientRect().left
        const left = Math.max(edge, anchor - badge.offsetWidth)
        const right = left + badge.offsetWidth
        set(badge, 'translate', right > anchor + 0.5 ? `${right - anchor}px` : null)
        return { left, right }
      })
      .sort((a, b) => b.right - a.right)
    if (!actions || buttons.length === 0) return
    // They are shorter in the second line, and would jump back and forth.
    delete actions.dataset.secondLine
    const width = buttons.at(-1)!.getBoundingClientRect().right - buttons[0]!.getBoundingClientRect().left
    const shift = shiftActions(hanging, { left: edge, right: end }, width)
    set(actions, 'translate', shift ? `${shift}px` : null)
    if (shift === null) actions.dataset.secondLine = 'true'
  }

  function placeTime(): void {
    const time = frame.querySelector<HTMLElement>('.pointer-time')
    if (!time) return
    const box = time.getBoundingClientRect()
    const { top } = frame.getBoundingClientRect()
    const step = box.height + GAP
    const lanes = Array.from({ length: LANES }, (_, at) => ({
      top: top + at * step,
      bottom: top + at * step + box.height,
    }))
    const others = [...badges, ...buttons, ...frame.querySelectorAll('.cue-grip > span')]
    const lane = freeLane(
      box,
      others.map((other) => other.getBoundingClientRect()),
      lanes,
    )
    set(time, 'top', lane > 0 ? `${lane * step}px` : null)
  }

  const sizes = new ResizeObserver(() => {
    layOut()
    placeTime()
  })
  for (const element of [frame, ...badges, ...buttons]) sizes.observe(element)
  scope.add(() => sizes.disconnect())
  layOut()
  placeTime()
  return { placeTime, disconnect: () => scope.dispose() }
}

export type BadgeLayout = ReturnType<typeof layOutWaveBadges>
