import { EDITION, PROGRAM_NAME } from '../text/product'

interface WindowKind {
  /** Its name until the page gives it another: a source text for `t`. */
  title: string
  minWidth: number
  minHeight: number
  /** Its title bar takes the colours of the theme: from the system where that can, else from the page. */
  themed?: true
  /** Read from afar, so the interface scale of the operator's own window doesn't hold. */
  fixedScale?: true
  /** False where the page draws the title row itself. */
  frame?: false
  canEnterFullScreen?: false
}

export type WindowKindName = 'monitor' | 'stage-assistant' | 'program' | 'fx' | 'timecode'

/** The further windows that the page can open and draw into. */
export const WINDOW_KINDS: Record<WindowKindName, WindowKind> = {
  monitor: { title: '多端看板', minWidth: 720, minHeight: 540, themed: true, fixedScale: true },
  'stage-assistant': { title: '台助反馈', minWidth: 360, minHeight: 240, themed: true, fixedScale: true },
  program: { title: '节目单', minWidth: 540, minHeight: 380 },
  fx: { title: '输出效果器', minWidth: 540, minHeight: 380, frame: false },
  timecode: { title: '时间码', minWidth: 300, minHeight: 150, frame: false, canEnterFullScreen: false },
}

const WINDOW_NAME = /^ombrix-pro-([a-z-]+)-[0-9a-f-]{36}$/

/** Both halves know a window by this name. `id` is a fresh UUID. */
export const windowName = (kind: WindowKindName, id: string): string => `ombrix-pro-${kind}-${id}`

/** The kind that a window's name tells, or null for a window that isn't one of these. */
export function kindOfWindow(name: string): WindowKind | null {
  const kind = WINDOW_NAME.exec(name)?.[1] ?? ''
  return Object.hasOwn(WINDOW_KINDS, kind) ? WINDOW_KINDS[kind as WindowKindName] : null
}

/** How the titles of most further windows end. */
export const WINDOW_TITLE_END = ` · ${PROGRAM_NAME} ${EDITION}`

/** Of a title bar that takes the colours of the theme. */
export const TITLE_BAR_HEIGHT = 38
