const SHARPEST = 2

/** A canvas that has as many points as the screen in its place; null while it has no place. */
export function sharpCanvas(canvas: HTMLCanvasElement): () => CanvasRenderingContext2D | null {
  const context = canvas.getContext('2d')
  let hasPlace = false

  function measure(): void {
    const box = canvas.getBoundingClientRect()
    const ratio = Math.min(devicePixelRatio || 1, SHARPEST)
    const [width, height] = [Math.round(box.width * ratio), Math.round(box.height * ratio)]
    hasPlace = width > 0 && height > 0
    if (!hasPlace) return
    if (canvas.width !== width) canvas.width = width
    if (canvas.height !== height) canvas.height = height
  }
  // Measuring for each picture would lay out the page each time.
  const isWatched = typeof ResizeObserver === 'function'
  if (isWatched) new ResizeObserver(measure).observe(canvas)
  return () => {
    if (!isWatched) measure()
    return hasPlace ? context : null
  }
}

export interface Colors {
  readonly accent: string
  readonly wave: string
  readonly line: string
}

/** The colours of the theme that the page wears now; a canvas doesn't know its style sheet. */
export function readColors(): Colors {
  const style = getComputedStyle(document.documentElement)
  const read = (name: string) => style.getPropertyValue(name).trim()
  return { accent: read('--accent-ink'), wave: read('--wave'), line: read('--line') }
}
