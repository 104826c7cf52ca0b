// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { observeAnalysisVisibility } from './analysis-visibility'

let crossed: (inView: boolean) => void

/** A drawing in the main window, or in a further one. */
function drawing(further: boolean) {
  const frame = document.body.appendChild(document.createElement('iframe'))
  const page = further ? frame.contentDocument! : document
  Object.assign(page.defaultView!, {
    IntersectionObserver: class {
      constructor(tell: (entries: { isIntersecting: boolean }[]) => void) {
        crossed = (isIntersecting) => tell([{ isIntersecting }])
      }
      observe() {}
      disconnect() {}
    },
  })
  return page.body.appendChild(page.createElement('canvas'))
}

function show(page: Document, visible: boolean) {
  vi.spyOn(page, 'visibilityState', 'get').mockReturnValue(visible ? 'visible' : 'hidden')
  page.dispatchEvent(new Event('visibilitychange'))
}

afterEach(() => {
  vi.restoreAllMocks()
  show(document, true)
})

test('a drawing of the main window rests while that is hidden, or while it is scrolled away', () => {
  const seen: boolean[] = []
  const view = observeAnalysisVisibility(drawing(false), (visible) => seen.push(visible))
  show(document, false)
  show(document, true)
  crossed(false)
  expect(seen).toEqual([true, false, true, false])
  view.dispose()
  crossed(true)
  expect(view.visible()).toBe(false)
  expect(observeAnalysisVisibility(drawing(false), () => {}, false).visible()).toBe(false)
})

test('a drawing in a further window goes by what the system tells of that window alone', async () => {
  const canvas = drawing(true)
  const root = canvas.ownerDocument.documentElement
  root.dataset.proWindowVisible = 'true'
  const seen: boolean[] = []
  observeAnalysisVisibility(canvas, (visible) => seen.push(visible))
  show(document, false)
  root.dataset.proWindowVisible = 'false'
  await Promise.resolve()
  expect(seen).toEqual([true, false])
})
