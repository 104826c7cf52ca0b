import {
  LIBRARY_MIN_WIDTH,
  PANEL_DIVIDER_WIDTH,
  PANEL_LIMITS,
  panelWidth,
  type SidePanel,
} from '#shared/preferences/ui-preferences'

export interface PanelWidths {
  readonly sidebar: number
  readonly inspector: number
}

/** Which side panels are shown and not hidden to a strip. */
export interface ShownPanels {
  readonly sidebar: boolean
  readonly inspector: boolean
}

/** Moving a divider to the right widens the sidebar and narrows the inspector. */
export const DIRECTION = { sidebar: 1, inspector: -1 } as const
const OTHER = { sidebar: 'inspector', inspector: 'sidebar' } as const

/** The widest that a panel may be while the library keeps its room. */
export function maximumWidth(
  side: SidePanel,
  widths: PanelWidths,
  available: number,
  shown: ShownPanels,
): number {
  const dividers = PANEL_DIVIDER_WIDTH * (Number(shown.sidebar) + Number(shown.inspector))
  return panelWidth(available - widths[OTHER[side]] - dividers - LIBRARY_MIN_WIDTH, side)
}

/** One drag of a divider, told only of pointer positions. */
export class PanelResize {
  readonly side: SidePanel
  readonly shown: ShownPanels
  /** The width has differed from the one at the start. */
  moved = false
  #anchor: PanelWidths
  #anchorX: number
  #lastX: number
  #maximum: number
  #now: PanelWidths

  constructor(side: SidePanel, x: number, widths: PanelWidths, available: number, shown: ShownPanels) {
    this.side = side
    this.shown = shown
    this.#anchor = widths
    this.#now = widths
    this.#anchorX = x
    this.#lastX = x
    this.#maximum = maximumWidth(side, widths, available, shown)
  }

  get widths(): PanelWidths {
    return this.#now
  }

  /** A release that is reported a few pixels off must not take a panel from the edge that it was pushed to. */
  get heldAtEdge(): boolean {
    const width = this.#now[this.side]
    return this.moved && (width === PANEL_LIMITS[this.side].min || width === this.#maximum)
  }

  moveTo(x: number, available: number): void {
    const { side } = this
    this.#maximum = maximumWidth(side, this.#now, available, this.shown)
    this.#lastX = x
    const desired = this.#anchor[side] + DIRECTION[side] * (x - this.#anchorX)
    const width = panelWidth(Math.min(desired, this.#maximum), side)
    if (width !== this.#anchor[side]) this.moved = true
    this.#now = { ...this.#anchor, [side]: width }
    // Beyond an edge the anchor goes along, so that the way back counts from the first pixel.
    if (desired < PANEL_LIMITS[side].min || desired > this.#maximum) {
      this.#anchorX = x
      this.#anchor = this.#now
    }
  }

  /** The window was resized under the drag: it goes on from here with the widths that fit. */
  refit(widths: PanelWidths, available: number): void {
    this.#anchor = widths
    this.#now = widths
    this.#anchorX = this.#lastX
    this.#maximum = maximumWidth(this.side, widths, available, this.shown)
  }
}
