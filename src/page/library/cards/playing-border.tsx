import { type CSSProperties, memo, useLayoutEffect, useRef } from 'react'
import './playing-border.css'

interface Light {
  readonly length: number
  readonly colour: string
  readonly opacity: number
}

const TAIL = [65, 151, 119] as const
const BODY = [231, 212, 164] as const
const HEAD = [245, 243, 216] as const
/** Where along the comet its body has its full colour. */
const BODY_AT = 0.65

/** Strokes that lie on each other, long and faint ones first: together they make a comet. */
export const lights: readonly Light[] = Array.from({ length: 16 }, (_, at) => {
  const p = at / 15
  const [from, to, part] =
    p < BODY_AT
      ? ([TAIL, BODY, p / BODY_AT] as const)
      : ([BODY, HEAD, (p - BODY_AT) / (1 - BODY_AT)] as const)
  const colour = from.map((channel, of) => Math.round(channel + (to[of]! - channel) * part))
  return { length: 18 - 17 * p, colour: `rgb(${colour.join(',')})`, opacity: 0.1 + 0.7 * p ** 1.8 }
})

/** The ways of the two lights, over the top and under the bottom, in a border of this size. */
function borderRoutes(width: number, height: number, radius: number): { upper: string; lower: string } {
  const inset = Math.min(5.1, (width - 2) / 2, (height - 2) / 2)
  const right = width - inset
  const middle = height / 2
  const r = Math.max(0, Math.min(radius - inset, (width - 2 * inset) / 2, (height - 2 * inset) / 2))
  const route = (edge: number, turn: number) =>
    `M${inset} ${middle}V${edge + turn}Q${inset} ${edge} ${inset + r} ${edge}` +
    `H${right - r}Q${right} ${edge} ${right} ${edge + turn}V${middle}`
  return { upper: route(inset, r), lower: route(height - inset, -r) }
}

/** The moving frame of a card that sounds: two lights leave the middle of its left edge and meet at the right. */
export const MusicCardConvergeBorder = memo(function MusicCardConvergeBorder() {
  const frame = useRef<SVGSVGElement>(null)

  useLayoutEffect(() => {
    const svg = frame.current
    if (!svg || typeof ResizeObserver === 'undefined') return
    let measured = ''
    const measure = () => {
      const { width, height } = svg.getBoundingClientRect()
      const corner = Number.parseFloat(getComputedStyle(svg).borderTopLeftRadius)
      const radius = Number.isFinite(corner) ? corner : 12
      const key = [width, height, radius].join(':')
      if (!(width >= 4 && height >= 4) || key === measured) return
      measured = key
      svg.setAttribute('viewBox', `0 0 ${width} ${height}`)
      const routes = borderRoutes(width, height, radius)
      for (const path of svg.querySelectorAll('path')) {
        path.setAttribute('d', path.closest('.lower') ? routes.lower : routes.upper)
      }
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(svg)
    return () => observer.disconnect()
  }, [])

  return (
    <svg ref={frame} className="card-frame" aria-hidden="true">
      {['upper', 'lower'].map((route) => (
        <g key={route} className={route}>
          <path className="rail" />
          <g className="lights">
            {lights.map(({ length, colour, opacity }) => (
              <path
                key={length}
                className="light"
                pathLength={100}
                opacity={opacity}
                style={{ '--length': length, '--light': colour } as CSSProperties}
              />
            ))}
          </g>
        </g>
      ))}
    </svg>
  )
})
