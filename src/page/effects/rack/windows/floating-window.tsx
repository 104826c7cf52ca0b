import {
  type ComponentProps,
  type CSSProperties,
  type ReactNode,
  type RefObject,
  type SyntheticEvent,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import './floating-window.css'
import { WINDOW_TITLE_END } from '#shared/windows/kinds'
import { Button } from '../../../controls/button'
import { Icon } from '../../../controls/icon'
import { CLASS } from '../../../marks'
import { useUiPreferences } from '../../../preferences/store'
import { t } from '../../../text/i18n'
import { windowScale } from '../../../windows/measures'
import {
  bringToFront,
  type PanelBounds,
  type Position,
  useFloatingPanelDrag,
} from '../../../windows/use-floating-panel-drag'
import { useProWindow } from '../../../windows/use-pro-window'
import { effectWindowBounds } from './bounds'

/** One count for all effect windows: whoever was touched last lies above the others. */
let nextFloatingLayer = 100
/** Until it is raised. */
const FIRST_LAYER = 90
const TITLE_BAR = 48
/** From the pointer that has pulled a window out to its corner. */
const PULLED_OUT = { x: -100, y: -20 }

interface FloatingWindowProps {
  /** A source text. */
  title: string
  /** At an interface scale of 100 %. */
  width: number
  height: number
  /** How many were open before it. */
  order?: number
  /** Another record each time that the operator asks for it: it comes to the front. */
  asked?: object | null
  onClose: () => void
  children: ReactNode
}

/** A window over the main one, which can be pulled out to another screen and taken back. */
export function ProFloatingWindow(props: FloatingWindowProps) {
  const { title, width, height, order = 0, asked = null, onClose, children } = props
  useUiPreferences()
  const position = useRef<Position>(null)
  const [bounds] = useState(() => effectWindowBounds(order))
  const [layer, setLayer] = useState(FIRST_LAYER + order)
  const { view, failed, open, close } = useProWindow()

  const raise = useCallback((panel: HTMLElement) => {
    nextFloatingLayer += 1
    setLayer(nextFloatingLayer)
    bringToFront(panel.parentElement!)
  }, [])

  const focusOwn = useEffectEvent(() => view?.window.focus())
  useEffect(() => {
    if (asked) focusOwn()
  }, [asked])

  function detach(at?: Position): void {
    const scale = windowScale()
    const [wide, high] = [width * scale, (height + TITLE_BAR) * scale]
    void open('fx', title + WINDOW_TITLE_END, wide, high, onClose, at)
  }

  if (view) {
    const dock = { label: '收回', hint: '收回软件内', run: close }
    return createPortal(<Frame {...{ title, onClose, children }} action={dock} />, view.root)
  }
  return (
    <Docked {...{ title, onClose, position, bounds, raise, layer, width, detach, asked }}>
      {children}
      {failed && (
        <p className="failure-note" role="alert">
          {t('无法打开独立效果器窗口')}
        </p>
      )}
    </Docked>
  )
}

interface DockedProps extends Pick<FloatingWindowProps, 'title' | 'width' | 'onClose' | 'children'> {
  position: RefObject<Position | null>
  bounds: PanelBounds
  raise: (panel: HTMLElement) => void
  layer: number
  asked: object | null
  detach: (at?: Position) => void
}

function Docked({ position, bounds, raise, layer, width, detach, asked, ...frame }: DockedProps) {
  const panel = useRef<HTMLElement>(null)
  // When it opens, and each time that it is asked for.
  useLayoutEffect(() => raise(panel.current!), [raise])
  useLayoutEffect(() => {
    if (asked) raise(panel.current!)
  }, [asked, raise])
  const handle = useFloatingPanelDrag(panel, position, {
    bounds,
    raise,
    onDrop({ clientX, clientY, screenX, screenY }) {
      const inside = clientX >= 0 && clientX <= innerWidth && clientY >= 0 && clientY <= innerHeight
      if (!inside) detach({ x: screenX + PULLED_OUT.x, y: screenY + PULLED_OUT.y })
    },
  })
  return (
    <Frame
      {...frame}
      {...{ panel, handle }}
      action={{ label: '弹出 ↗', hint: '独立窗口，可拖至其他屏幕', run: () => detach() }}
      style={{ zIndex: layer, width: `calc(${width}px * var(--scale))` }}
    />
  )
}

interface FrameProps extends Pick<FloatingWindowProps, 'title' | 'onClose' | 'children'> {
  /** Out of the main window, or back into it; source texts. */
  action: { label: string; hint: string; run: () => void }
  panel?: RefObject<HTMLElement | null>
  /** Moves the window by its title bar. */
  handle?: ComponentProps<'header'>
  style?: CSSProperties
}

/** What is pressed in here is no matter of what lies around it. */
const keep = (event: SyntheticEvent) => event.stopPropagation()

function Frame({ title, onClose, children, action, panel, handle, style }: FrameProps) {
  const name = t(title)
  return (
    <section
      ref={panel}
      className={CLASS.floatingWindow}
      aria-label={t('{0}效果器窗口', [name])}
      style={style}
      onPointerDown={keep}
      onKeyDown={keep}
    >
      <header {...handle}>
        <Icon name="grip" />
        <strong>{name}</strong>
        <span className="eyebrow">OUTPUT INSERT</span>
        <Button dense title={t(action.hint)} onClick={action.run}>
          {t(action.label)}
        </Button>
        <Button look="quiet" dense icon="close" label={t('关闭{0}窗口', [name])} onClick={onClose} />
      </header>
      <div className="effect-window-content slim-bar">{children}</div>
    </section>
  )
}
