import { Scope, type Stop } from '#shared/scope'

/** What of an element's surroundings changes how a canvas has to be painted. */
const LOOKS = ['data-theme', 'data-monitor-scale', 'class', 'style']

/** Tells whenever a canvas may need other sizes, colours or typefaces than those that it was painted with. */
export function onLookChange(canvas: HTMLElement, changed: () => void): Stop {
  const page = canvas.ownerDocument
  const view = page.defaultView as Window & typeof globalThis
  const scope = new Scope()
  const on = (target: EventTarget, type: string, listen: (event: Event) => void) => {
    target.addEventListener(type, listen, true)
    scope.add(() => target.removeEventListener(type, listen, true))
  }

  const sizes = new view.ResizeObserver(changed)
  sizes.observe(canvas)
  scope.add(() => sizes.disconnect())
  const looks = new MutationObserver(changed)
  for (let part: Element | null = canvas; part; part = part.parentElement) {
    looks.observe(part, { attributeFilter: LOOKS })
  }
  scope.add(() => looks.disconnect())

  on(view, 'resize', changed)
  on(page, 'load', ({ target }) => {
    if ((target as Partial<Element>).tagName === 'LINK') changed()
  })
  on(page.fonts, 'loadingdone', changed)

  let stopRatio: Stop = () => {}
  const followRatio = () => {
    const query = view.matchMedia(`(resolution: ${view.devicePixelRatio}dppx)`)
    const moved = () => {
      followRatio()
      changed()
    }
    query.addEventListener('change', moved, { once: true })
    stopRatio = () => query.removeEventListener('change', moved)
  }
  followRatio()
  scope.add(() => stopRatio())
  return () => scope.dispose()
}
