import { Scope } from '#shared/scope'

/** Below the first gap a label gives way, above the second it comes back: between them nothing flickers. */
const TOO_CLOSE = 3
const CLEAR = 9

export interface Footprint {
  readonly left: number
  readonly right: number
}

/** Whether the OUT label must leave the lane that it shares with IN. */
export function shouldRaiseCueOut(cueIn: Footprint, cueOut: Footprint, raised: boolean): boolean {
  const gap = Math.max(cueIn.left, cueOut.left) - Math.min(cueIn.right, cueOut.right)
  return gap < (raised ? CLEAR : TOO_CLOSE)
}

/** Keeps the labels of IN and OUT apart, by the widths that they really have. */
export function layOutCueLabels(layer: HTMLElement) {
  const scope = new Scope()
  const label = (kind: string) => layer.querySelector<HTMLElement>(`.cue-grip.${kind} > span`)
  let observed: (HTMLElement | null)[] = []

  function update(): void {
    if (scope.ended) return
    const labels = [label('in'), label('out')]
    const [cueIn, cueOut] = labels
    if (labels.some((one, at) => one !== observed[at])) {
      for (const old of observed) if (old) sizes.unobserve(old)
      for (const one of labels) if (one) sizes.observe(one)
      observed = labels
    }
    const grip = cueOut?.parentElement
    if (!grip) return
    const raised = grip.dataset.labelRaised === 'true'
    const apart =
      !cueIn || !shouldRaiseCueOut(cueIn.getBoundingClientRect(), cueOut.getBoundingClientRect(), raised)
    if (apart === !raised) return
    if (apart) delete grip.dataset.labelRaised
    else grip.dataset.labelRaised = 'true'
  }

  const sizes = new ResizeObserver(update)
  sizes.observe(layer)
  scope.add(() => sizes.disconnect())
  update()
  return { update, disconnect: () => scope.dispose() }
}
