import { useEffect, useRef } from 'react'

/** The live form grows from the left until it fills the width with so many levels. */
const LIVE_COLUMNS = 120
const LEAST_BAR = 3
const ROOM = 7

interface Drawing {
  levels: readonly number[]
  live: boolean
}

/** A recording as bars around a line. */
function paintWave(canvas: HTMLCanvasElement, { levels, live }: Drawing): void {
  const view = canvas.ownerDocument.defaultView!
  const { clientWidth: width, clientHeight: height } = canvas
  const scale = Math.min(2, view.devicePixelRatio || 1)
  if (canvas.width !== width * scale) canvas.width = width * scale
  if (canvas.height !== height * scale) canvas.height = height * scale
  const context = canvas.getContext('2d')
  if (!context || !width) return
  const style = view.getComputedStyle(canvas)
  context.setTransform(scale, 0, 0, scale, 0, 0)
  context.clearRect(0, 0, width, height)
  context.fillStyle = style.getPropertyValue('--scope-line')
  context.fillRect(0, height / 2, width, 1)
  context.fillStyle = style.getPropertyValue('--scope-accent')
  const shown = live ? levels.slice(-LIVE_COLUMNS) : levels
  const filled = live ? (width * shown.length) / LIVE_COLUMNS : width
  const bars = Math.min(shown.length, Math.floor(filled / LEAST_BAR))
  for (let bar = 0; bar < bars; bar++) {
    const from = Math.floor((bar * shown.length) / bars)
    const to = Math.max(from + 1, Math.floor(((bar + 1) * shown.length) / bars))
    const level = Math.min(1, Math.max(...shown.slice(from, to)))
    const tall = Math.max(1, level * (height - ROOM))
    context.fillRect((bar * filled) / bars, (height - tall) / 2, Math.max(1, filled / bars - 1), tall)
  }
}

export function RecordingWave({ levels, live = false }: { levels: readonly number[]; live?: boolean }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const element = canvas.current!
    const paint = () => paintWave(element, { levels, live })
    const sizes = new ResizeObserver(paint)
    sizes.observe(element)
    paint()
    return () => sizes.disconnect()
  }, [levels, live])
  return <canvas ref={canvas} className="recording-wave" />
}
