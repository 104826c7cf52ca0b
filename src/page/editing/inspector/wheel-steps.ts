/** How far a wheel turns for one step, in pixels; a notch that counts in lines is one step. */
const PIXELS = 10
/** After a rest, what was left over of the last turn no longer counts. */
const REST_MS = 180

/** Turns the fine movements of wheels and touch pads into steps, one for each event at most; 1 is down. */
export function wheelSteps(step: (direction: 1 | -1) => void) {
  let turned = 0
  let last = Number.NEGATIVE_INFINITY
  return (event: WheelEvent) => {
    const { deltaY, deltaMode, timeStamp } = event
    if (event.ctrlKey || event.metaKey || !Number.isFinite(deltaY) || deltaY === 0) return
    event.preventDefault()
    event.stopPropagation()
    const delta = deltaMode === WheelEvent.DOM_DELTA_PIXEL ? deltaY : PIXELS * Math.sign(deltaY)
    if (timeStamp - last > REST_MS || Math.sign(turned) !== Math.sign(delta)) turned = 0
    last = timeStamp
    turned += delta
    if (Math.abs(turned) < PIXELS) return
    const direction = turned > 0 ? 1 : -1
    turned %= PIXELS
    step(direction)
  }
}
