// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Header, type HeaderProps } from './header'
import { installWindowDragRegionRecovery } from './window-drag-region'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
)

let root: Root
let shell: HTMLElement
beforeEach(() => {
  shell = document.createElement('main')
  shell.className = 'app-shell'
  document.body.replaceChildren(shell)
  root = createRoot(shell)
})
afterEach(() => act(() => root.unmount()))

const draw = (props: Partial<HeaderProps>) =>
  act(async () => root.render(<Header showStatus="演出就绪" platform="linux" {...props} />))
const settle = () => act(async () => {})
const status = () => document.querySelector<HTMLButtonElement>('.show-status')!
const named = (name: string) => document.querySelector<HTMLButtonElement>(`[aria-label="${name}"]`)

test('the status leads to broken media, and on Windows moves the window while all is well', async () => {
  const onLocateError = vi.fn()
  await draw({ onLocateError })
  expect([status().tagName, status().disabled]).toEqual(['BUTTON', true])
  await draw({ onLocateError, platform: 'win32' })
  expect(status().tagName).toBe('DIV')
  await draw({ onLocateError, platform: 'win32', warning: true, showStatus: '2 项素材异常' })
  named('2 项素材异常，点击定位异常音乐')!.click()
  expect(onLocateError).toHaveBeenCalledOnce()
})

test('only what has an action is drawn; window buttons exist on Windows alone', async () => {
  await draw({})
  expect(document.querySelectorAll('button:enabled')).toHaveLength(0)
  expect(named('窗口控制')).toBeNull()
  const onExportShow = () => {}
  await draw({ onExportShow, onImportShow: onExportShow, showLocked: true, platform: 'win32' })
  const [exporting, importing] = document.querySelectorAll<HTMLButtonElement>('.header-actions > .button')
  expect([exporting!.disabled, importing!.disabled]).toEqual([false, true])
  expect(named('窗口控制')?.querySelectorAll('button')).toHaveLength(3)
})

test('the shell is marked while a dialog or the programme sheet covers the header', async () => {
  await draw({})
  const dialog = document.createElement('div')
  dialog.className = 'support-backdrop'
  shell.append(dialog)
  await settle()
  expect(shell.hasAttribute('data-header-dialog-open')).toBe(true)
  dialog.className = 'program-sheet-backdrop'
  document.body.append(dialog)
  await settle()
  expect(shell.hasAttribute('data-header-dialog-open')).toBe(false)
  expect(shell.hasAttribute('data-header-program-open')).toBe(true)
})

test('the drag area is refreshed once for many requests, and never under a dialog', async () => {
  await draw({ platform: 'win32' })
  const frames: FrameRequestCallback[] = []
  const request = vi.spyOn(window, 'requestAnimationFrame').mockImplementation((run) => frames.push(run))
  let recover = () => {}
  const stop = installWindowDragRegionRecovery(document.querySelector('header')!, {
    platform: 'win32',
    onWindowDragRecovery: (handler) => {
      recover = handler
      return () => {}
    },
  })!
  const marker = document.querySelector<HTMLElement>('.window-drag-refresh-marker')!
  recover()
  recover()
  expect(frames).toHaveLength(1)

  shell.insertAdjacentHTML('beforeend', '<div class="dialog-backdrop"></div>')
  await settle()
  recover()
  expect([frames.length, marker.getAttribute('style') ?? '']).toEqual([1, ''])

  document.querySelector('.dialog-backdrop')!.remove()
  await settle()
  expect(frames).toHaveLength(2)
  stop()
  expect(marker.isConnected).toBe(false)
  request.mockRestore()
})
