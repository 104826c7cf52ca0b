const SHARPEST = 2

/** A canvas with as many points as the screen has in its place, or null while it has none. */
export function sharpCanvas(canvas: HTMLCanvasElement): CanvasRenderingContext2D | null {
  const box = canvas.getBoundingClientRect()
  const ratio = Math.min(devicePixelRatio || 1, SHARPEST)
  const [width, height] = [Math.round(box.width * ratio), Math.round(box.height * ratio)]
  if (width < 1 || height < 1) return null
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  return canvas.getContext('2d')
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
