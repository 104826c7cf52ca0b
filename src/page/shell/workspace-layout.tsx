import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react'
import {
  fitPanelWidths,
  HIDDEN_PANEL_WIDTH,
  PANEL_DIVIDER_WIDTH,
  PANEL_LIMITS,
  panelWidth,
  type SidePanel,
  type UiPreferences,
} from '#shared/preferences/ui-preferences'
import { Icon } from '../controls/icon'
import { CLASS, MARK, marked } from '../marks'
import { getUiPreferences, setUiPreferences, useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { DIRECTION, maximumWidth, PanelResize, type PanelWidths, type ShownPanels } from './panel-resize'
import './workspace-layout.css'

const KEY_STEP = 10
const LONG_KEY_STEP = 30
/** The page's width until it has been measured. */
const USUAL_WIDTH = 1280

const TEXTS = {
  sidebar: { hide: '隐藏演出与分类', show: '显示演出与分类', resize: '调整演出与分类宽度' },
  inspector: { hide: '隐藏编辑区', show: '显示编辑区', resize: '调整编辑区宽度' },
}

const HIDDEN = { sidebar: 'sidebarHidden', inspector: 'inspectorHidden' } as const

interface WorkspaceLayoutProps {
  sidebar: ReactNode
  /** Without it the library takes its room. */
  inspector?: ReactNode
  children: ReactNode
}

const shownPanels = (preferences: UiPreferences, hasInspector: boolean): ShownPanels => ({
  sidebar: !preferences.sidebarHidden,
  inspector: hasInspector && !preferences.inspectorHidden,
})

/** The widths that fit beside the library; an absent inspector asks for none. */
function fitWidths(
  available: number,
  preferences: UiPreferences,
  shown: ShownPanels,
  hasInspector: boolean,
  widths?: PanelWidths,
): PanelWidths {
  const room = hasInspector ? available : available + HIDDEN_PANEL_WIDTH
  const fitting = fitPanelWidths(room, {
    ...preferences,
    sidebarHidden: !shown.sidebar,
    inspectorHidden: !shown.inspector,
    ...(widths && { sidebarWidth: widths.sidebar, inspectorWidth: widths.inspector }),
  })
  return hasInspector ? fitting : { ...fitting, inspector: 0 }
}

/** Saves the shown widths of both panels, since fitting may have narrowed the other one too. */
function save(widths: PanelWidths, shown: ShownPanels): void {
  setUiPreferences({
    ...(shown.sidebar && { sidebarWidth: widths.sidebar }),
    ...(shown.inspector && { inspectorWidth: widths.inspector }),
  })
}

/** Shows and categories, the library, and the inspector, side by side. */
export function WorkspaceLayout({ sidebar, inspector, children }: WorkspaceLayoutProps) {
  const preferences = useUiPreferences()
  const { flexibleLayout } = preferences
  const workspace = useRef<HTMLDivElement>(null)
  const hasInspector = inspector !== undefined
  const shown = shownPanels(preferences, hasInspector)
  const { available, preview, start, cancel } = useResize(workspace, hasInspector)
  const widths = fitWidths(available, preferences, shown, hasInspector, preview ?? undefined)

  function toggle(side: SidePanel) {
    cancel()
    setUiPreferences({ [HIDDEN[side]]: !getUiPreferences()[HIDDEN[side]] })
  }

  function pressKey(event: KeyboardEvent, side: SidePanel) {
    if (event.key === 'Escape' && preview) cancel()
    else {
      const step = (event.shiftKey ? LONG_KEY_STEP : KEY_STEP) * DIRECTION[side]
      const wanted = {
        ArrowLeft: widths[side] - step,
        ArrowRight: widths[side] + step,
        Home: PANEL_LIMITS[side].min,
        End: PANEL_LIMITS[side].max,
      }[event.key]
      if (wanted === undefined) return
      const width = panelWidth(Math.min(wanted, maximumWidth(side, widths, available, shown)), side)
      if (width !== widths[side]) save({ ...widths, [side]: width }, shown)
    }
    event.preventDefault()
    event.stopPropagation()
  }

  const panel = (side: SidePanel, content: ReactNode) => {
    const hidden = flexibleLayout && preferences[HIDDEN[side]]
    const label = t(TEXTS[side][hidden ? 'show' : 'hide'])
    return (
      <section className={hidden ? `${CLASS[side]} hidden` : CLASS[side]}>
        {flexibleLayout && (
          <button
            type="button"
            className={hidden ? 'panel-strip' : 'panel-tab'}
            aria-label={label}
            aria-expanded={!hidden}
            title={label}
            // The keys stay with the show.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => toggle(side)}
          >
            <Icon name={(side === 'sidebar') === hidden ? 'right' : 'left'} />
            <span>{label}</span>
          </button>
        )}
        <div className="panel-content">{content}</div>
      </section>
    )
  }

  const divider = (side: SidePanel) =>
    flexibleLayout &&
    shown[side] && (
      // biome-ignore lint/a11y/useSemanticElements: a rule can't be focused or hold a value
      <div
        role="separator"
        tabIndex={0}
        className={`panel-divider ${side}-divider`}
        {...marked(MARK.keyExempt)}
        aria-orientation="vertical"
        aria-label={t(TEXTS[side].resize)}
        aria-valuemin={PANEL_LIMITS[side].min}
        aria-valuemax={PANEL_LIMITS[side].max}
        aria-valuenow={widths[side]}
        onPointerDown={(event) => start(side, event)}
        onKeyDown={(event) => pressKey(event, side)}
      />
    )

  const track = (side: SidePanel) => `${widths[side]}px`
  const gap = (side: SidePanel) => (shown[side] ? `${PANEL_DIVIDER_WIDTH}px` : '0px')
  const columns = [track('sidebar'), gap('sidebar'), 'minmax(0, 1fr)', gap('inspector'), track('inspector')]
  const classes = ['workspace', !hasInspector && 'no-inspector', preview && CLASS.resizing]
  return (
    <div
      ref={workspace}
      className={classes.filter(Boolean).join(' ')}
      style={flexibleLayout ? { gridTemplateColumns: columns.join(' ') } : undefined}
    >
      {panel('sidebar', sidebar)}
      {divider('sidebar')}
      <div className="workspace-centre">{children}</div>
      {divider('inspector')}
      {hasInspector && panel('inspector', inspector)}
    </div>
  )
}

interface Drag {
  readonly pointerId: number
  readonly target: HTMLElement
  readonly resize: PanelResize
}

/** The workspace's measured width, and the drag of a divider: shown once a frame, saved once at its end. */
function useResize(workspace: RefObject<HTMLDivElement | null>, hasInspector: boolean) {
  const [available, setAvailable] = useState(USUAL_WIDTH)
  const [preview, setPreview] = useState<PanelWidths | null>(null)
  const latestWidth = useRef(USUAL_WIDTH)
  const drag = useRef<Drag | null>(null)
  const frame = useRef(0)

  const end = useCallback((commit: boolean, x?: number) => {
    const ended = drag.current
    if (!ended) return
    const { resize, target, pointerId } = ended
    if (commit && x !== undefined && Number.isFinite(x) && !resize.heldAtEdge) {
      resize.moveTo(x, latestWidth.current)
    }
    drag.current = null
    cancelAnimationFrame(frame.current)
    frame.current = 0
    if (commit && resize.moved) save(resize.widths, resize.shown)
    setPreview(null)
    if (target.hasPointerCapture(pointerId)) target.releasePointerCapture(pointerId)
  }, [])

  const measured = useEffectEvent((width: number) => {
    if (width === latestWidth.current) return
    latestWidth.current = width
    const resize = drag.current?.resize
    if (resize) {
      resize.refit(fitWidths(width, getUiPreferences(), resize.shown, hasInspector, resize.widths), width)
      setPreview(resize.widths)
    }
    setAvailable(width)
  })

  useEffect(() => {
    const element = workspace.current
    if (!element || typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(() => measured(element.clientWidth))
    observer.observe(element)
    return () => observer.disconnect()
  }, [workspace])

  useEffect(() => {
    const isOwn = (event: globalThis.PointerEvent) => event.pointerId === drag.current?.pointerId
    const move = (event: globalThis.PointerEvent) => {
      const running = drag.current
      if (!running || !isOwn(event)) return
      if (event.pointerType !== 'touch' && (event.buttons & 1) === 0) return end(true)
      event.preventDefault()
      running.resize.moveTo(event.clientX, latestWidth.current)
      frame.current ||= requestAnimationFrame(() => {
        frame.current = 0
        if (drag.current) setPreview(drag.current.resize.widths)
      })
    }
    const up = (event: globalThis.PointerEvent) => isOwn(event) && end(true, event.clientX)
    const lost = (event: globalThis.PointerEvent) => isOwn(event) && end(true)
    const blur = () => end(true)
    const listeners = [
      ['pointermove', move],
      ['pointerup', up],
      ['pointercancel', lost],
      ['lostpointercapture', lost],
      ['blur', blur],
    ] as [string, EventListener][]
    for (const [type, listen] of listeners) window.addEventListener(type, listen, true)
    return () => {
      for (const [type, listen] of listeners) window.removeEventListener(type, listen, true)
      end(false)
    }
  }, [end])

  function start(side: SidePanel, event: PointerEvent<HTMLElement>) {
    const preferences = getUiPreferences()
    const shown = shownPanels(preferences, hasInspector)
    if (!event.isPrimary || event.button !== 0 || !preferences.flexibleLayout || !shown[side]) return
    if (drag.current && drag.current.pointerId !== event.pointerId) return
    end(true)
    const width = workspace.current?.clientWidth || latestWidth.current
    latestWidth.current = width
    setAvailable(width)
    const origin = fitWidths(width, preferences, shown, hasInspector)
    const target = event.currentTarget
    event.preventDefault()
    target.focus({ preventScroll: true })
    target.setPointerCapture(event.pointerId)
    const resize = new PanelResize(side, event.clientX, origin, width, shown)
    drag.current = { pointerId: event.pointerId, target, resize }
    setPreview(origin)
  }

  return { available, preview, start, cancel: () => end(false) }
}
