import { useCallback, useState } from 'react'
import type { UiTheme } from '#shared/preferences/ui-theme'

export type ClockKind = 'remaining' | 'elapsed'

/** What one board shows. It is forgotten when the board closes. */
export interface BoardChoices {
  readonly theme: UiTheme | 'auto'
  readonly largeClock: ClockKind
  readonly smallClock: ClockKind | 'hidden'
  readonly spectrum: boolean
  readonly meter: boolean
  readonly details: boolean
  readonly lyrics: boolean
  readonly cues: boolean
  /** The delivery that is hidden on this board alone. */
  readonly dismissedCue: string | null
  readonly precise: boolean
}

const FIRST: BoardChoices = {
  theme: 'auto',
  largeClock: 'remaining',
  smallClock: 'hidden',
  spectrum: false,
  meter: true,
  details: false,
  lyrics: false,
  cues: false,
  dismissedCue: null,
  precise: false,
}

export function useBoardChoices() {
  const [choices, setChoices] = useState(FIRST)
  const choose = useCallback(
    (patch: Partial<BoardChoices>) =>
      setChoices((before) => ({ ...before, ...patch, ...('cues' in patch && { dismissedCue: null }) })),
    [],
  )
  return [choices, choose] as const
}

export type Choose = ReturnType<typeof useBoardChoices>[1]
