import { Scope } from '#shared/scope'
import { ATTRIBUTE } from '../marks'
import { getWindowVisible, onWindowVisible } from './window-visibility'

export interface AnalysisVisibility {
  visible(): boolean
  dispose(): void
}

/**
 * Tells whether a live drawing can be seen: it lies in view, and the window that holds it is shown. `onChange` is
 * called at once and whenever the answer may be another one. Nothing that is `enabled: false` can be seen.
 */
export function observeAnalysisVisibility(
  element: Element,
  onChange: (visible: boolean) => void,
  enabled = true,
): AnalysisVisibility {
  const page = element.ownerDocument
  const view = page.defaultView
  const scope = new Scope()
  let inView = true

  function windowShown(): boolean {
    const told = page.documentElement.getAttribute(ATTRIBUTE.proWindowVisible)
    if (told !== null) return told === 'true'
    return page === document ? getWindowVisible() : page.visibilityState !== 'hidden'
  }
  const visible = () => enabled && inView && windowShown() && !scope.ended
  const tell = () => onChange(visible())

  const marks = new MutationObserver(tell)
  marks.observe(page.documentElement, { attributeFilter: [ATTRIBUTE.proWindowVisible] })
  scope.add(() => marks.disconnect())
  if (page === document) {
    scope.add(onWindowVisible(tell))
  } else {
    page.addEventListener('visibilitychange', tell)
    scope.add(() => page.removeEventListener('visibilitychange', tell))
  }
  // Of the window that holds the drawing: another one's observer would never see it in view.
  const Observer = (view as typeof globalThis | null)?.IntersectionObserver
  if (Observer) {
    const crossing = new Observer((entries) => {
      inView = entries.at(-1)?.isIntersecting ?? false
      tell()
    })
    crossing.observe(element)
    scope.add(() => crossing.disconnect())
  }
  tell()
  return { visible, dispose: () => scope.dispose() }
}
