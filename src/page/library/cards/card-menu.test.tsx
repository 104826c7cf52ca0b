// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { note, song } from '#shared/testing/cards'
import type { LibraryProps } from '../props'
import { CardMenu } from './card-menu'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

let root: ReturnType<typeof createRoot>
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
})

const events = {
  onSongReceive: vi.fn(),
  onSongShare: vi.fn(),
  onAddNote: vi.fn(),
  onAddProgram: vi.fn(),
  onUpdateTracks: vi.fn(),
  onDeleteTracks: vi.fn(),
  onRequestStandby: vi.fn(),
  onMonitorOutputChange: vi.fn(),
  onStopAfterPlayingChange: vi.fn(),
  onSendStageAssistant: vi.fn(),
}
const onClose = vi.fn()

const cards = [song('a', { monitorOutput: true }), song('b'), note('n', { kind: 'note' })]

function open(ids: readonly string[], props: Partial<LibraryProps> = {}): void {
  const library = {
    visible: cards,
    activeProject: {},
    stopAfterPlayingIds: [],
    monitorEnabled: true,
    ...events,
  }
  const menu = { x: 0, y: 0, trackId: ids[0] ?? null, ids, placement: { scope: 'all', slot: 4 } as const }
  const drawn = (
    <CardMenu
      library={{ ...library, ...props } as never}
      menu={menu}
      opener={{ current: null }}
      onClose={onClose}
    />
  )
  act(() => root.render(drawn))
}

/** What can be chosen, colours aside. */
const entries = () =>
  Array.from(document.querySelectorAll('.menu-item:enabled'), (entry) => entry.textContent)
const entry = (text: string) =>
  Array.from(document.querySelectorAll<HTMLElement>('.menu-item')).find((one) => one.textContent === text)!

test.each<[string, string[], Partial<LibraryProps>, string[]]>([
  [
    'music',
    ['a', 'b'],
    { hasStandby: true },
    ['扫码取歌', '在后方添加提示卡', '播放结束后跳转候场', '开启监听通道', '播放结束后停止', '删除'],
  ],
  ['a note', ['n'], {}, ['发送给台助', '加入自动发送', '在后方添加提示卡', '删除']],
  ['a note of a locked show', ['n'], { showLocked: true }, ['发送给台助']],
  ['an empty place', [], {}, ['扫码收歌', '添加提示卡', '添加节目单']],
])('the menu of %s', (_, ids, props, expected) => {
  open(ids, props)
  expect(entries()).toEqual(expected)
})

test('what some of the cards have, all of them get; the menu goes first', async () => {
  open(['a', 'b'])
  expect(entry('开启监听通道').getAttribute('aria-checked')).toBe('mixed')
  await act(async () => entry('开启监听通道').click())
  expect(events.onMonitorOutputChange).toHaveBeenCalledWith(['a', 'b'], true)
  expect(onClose.mock.invocationCallOrder[0]).toBeLessThan(
    events.onMonitorOutputChange.mock.invocationCallOrder[0]!,
  )
})

test('an empty cell tells which one it is, and the arrow keys go round', async () => {
  open([])
  const press = (key: string) =>
    act(() => document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })))
  press('ArrowUp')
  expect(document.activeElement?.textContent).toBe('添加节目单')
  await act(async () => entry('添加节目单').click())
  expect(events.onAddProgram).toHaveBeenCalledWith(undefined, { scope: 'all', slot: 4 })
})
