// @vitest-environment jsdom
import { act, type ReactNode, useState } from 'react'
import { createPortal } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DEFAULT_SHORTCUTS } from '#shared/keyboard/shortcuts'
import { Dialog } from './controls/surfaces/dialog'
import { Menu } from './controls/surfaces/menu'
import type { KeyboardCommands } from './keyboard/commands'
import { installKeyboard } from './keyboard/dispatcher'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

let root: Root
let stops: number
let uninstall: () => void

beforeEach(() => {
  stops = 0
  const place = document.createElement('div')
  document.body.replaceChildren(place)
  root = createRoot(place)
  uninstall = installKeyboard({
    page: document,
    commands: {
      onEscape: () => (stops += 1),
      onLeftField() {},
      isProgramOpen: () => false,
    } as unknown as KeyboardCommands,
    platform: 'linux',
    shortcuts: () => DEFAULT_SHORTCUTS,
    selectedIds: () => [],
  })
})
afterEach(() => {
  act(() => root.unmount())
  uninstall()
})

const draw = (node: ReactNode) => act(async () => root.render(node))
const press = (target: Element = document.body, fields: KeyboardEventInit = {}) =>
  act(
    async () =>
      void target.dispatchEvent(
        new KeyboardEvent('keydown', {
          key: 'Escape',
          code: 'Escape',
          bubbles: true,
          cancelable: true,
          ...fields,
        }),
      ),
  )
const open = () => [...document.querySelectorAll('[role="dialog"], [role="menu"]')].map(({ id }) => id)

interface BoxProps {
  id: string
  busy?: boolean
  children?: ReactNode
}

function Box({ id, busy = false, children }: BoxProps) {
  const [shown, setShown] = useState(true)
  const close = () => setShown(false)
  return (
    shown && (
      <Dialog id={id} eyebrow="" title="" busy={busy} onClose={close}>
        {children}
      </Dialog>
    )
  )
}

function List() {
  const [shown, setShown] = useState(true)
  return shown && <Menu id="menu" label="" place={{ x: 0, y: 0 }} onClose={() => setShown(false)} />
}

test('each press closes what was opened last, and the music stops only when nothing is open', async () => {
  // The menu stands in its dialog from the first drawing on; the second dialog opens later, but before it in the page.
  const first = (
    <Box key="1" id="first">
      <List />
    </Box>
  )
  await draw([first])
  await draw([<Box key="2" id="second" />, first])
  const seen = []
  for (let time = 0; time < 4; time += 1) {
    await press()
    seen.push([...open(), stops])
  }
  expect(seen).toEqual([['first', 'menu', 0], ['first', 0], [0], [1]])
})

test('a busy dialog takes the key and stays; gone by itself, it leaves the key to what is below', async () => {
  await draw([<Box key="1" id="below" />, <Box key="2" id="busy" busy />])
  await press()
  expect([open(), stops]).toEqual([['below', 'busy'], 0])
  await draw([<Box key="1" id="below" />])
  await press()
  await press(document.body, { repeat: true })
  expect([open(), stops]).toEqual([[], 0])
})

test('an input method and a recorder that waits for a key keep their Escape', async () => {
  await draw(
    <Box id="box">
      <input />
    </Box>,
  )
  await press(document.querySelector('input')!, { isComposing: true })
  const recorder = document.createElement('button')
  recorder.dataset.shortcutCapture = 'true'
  document.body.append(recorder)
  await press(recorder)
  expect([open(), stops]).toEqual([['box'], 0])
  recorder.remove()
  await press(document.querySelector('input')!)
  expect([open(), stops]).toEqual([[], 0])
})

test('another window has a stack of its own, and needs no dispatcher', async () => {
  const frame = document.body.appendChild(document.createElement('iframe'))
  const page = frame.contentDocument!
  const there = () => page.querySelectorAll('[role="dialog"]').length
  await draw([<Box key="1" id="here" />, createPortal(<Box id="there" />, page.body)])
  await press()
  expect([open(), there()]).toEqual([[], 1])
  await press(page.body)
  expect([there(), stops]).toEqual([0, 0])
})
