import { expect, test } from 'vitest'
import { maximumWidth, PanelResize } from './panel-resize'

const BOTH = { sidebar: true, inspector: true }
const USUAL = { sidebar: 220, inspector: 330 }

test('a panel grows until the library has its least room', () => {
  expect(maximumWidth('sidebar', USUAL, 1000, BOTH)).toBe(316)
  expect(maximumWidth('inspector', USUAL, 1000, BOTH)).toBe(426)
  expect(maximumWidth('sidebar', USUAL, 300, BOTH)).toBe(200)
})

test('beyond an edge the way back counts at once', () => {
  const drag = new PanelResize('sidebar', 500, USUAL, 1280, BOTH)
  drag.moveTo(800, 1280)
  expect([drag.widths.sidebar, drag.heldAtEdge]).toEqual([380, true])
  drag.moveTo(790, 1280)
  expect([drag.widths.sidebar, drag.heldAtEdge]).toEqual([370, false])
})

test('the inspector widens to the left; a click moves nothing; a new window size goes on from here', () => {
  const drag = new PanelResize('inspector', 900, USUAL, 1280, BOTH)
  drag.moveTo(900, 1280)
  expect(drag.moved).toBe(false)
  drag.moveTo(880, 1280)
  expect(drag.widths).toEqual({ sidebar: 220, inspector: 350 })
  drag.refit({ sidebar: 210, inspector: 300 }, 900)
  drag.moveTo(870, 900)
  expect(drag.widths).toEqual({ sidebar: 210, inspector: 310 })
})
