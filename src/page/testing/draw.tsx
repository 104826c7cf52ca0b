import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { PlayerProvider } from '../player/use-player'
import type { Program } from '../program'

/** Views of a test on an empty page, with the program behind them. */
export function createPage(player: Program) {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const place = document.createElement('div')
  document.body.replaceChildren(place)
  const root = createRoot(place)
  return {
    draw: (view: ReactNode) =>
      act(async () => root.render(<PlayerProvider player={player}>{view}</PlayerProvider>)),
    end: () => act(async () => root.unmount()),
  }
}
