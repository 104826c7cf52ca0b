// @vitest-environment jsdom
import { act, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { exportPlaybackDiagnostics, recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import { ErrorBoundary } from './error-boundary'
import { PanelErrorBoundary } from './panel-error-boundary'

vi.mock('../../diagnostics/diagnostics', () => ({
  exportPlaybackDiagnostics: vi.fn(),
  recordPlaybackDiagnostic: vi.fn(),
}))
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

let root: Root
beforeEach(() => {
  vi.clearAllMocks()
  root = createRoot(document.body, { onCaughtError: () => {} })
})
afterEach(() => act(() => root.unmount()))

const draw = (node: ReactNode) => act(async () => root.render(node))
const buttons = () => Array.from(document.querySelectorAll('button'))
const press = (text: string) =>
  act(async () =>
    buttons()
      .find((button) => button.textContent === text)!
      .click(),
  )

function Area({ broken }: { broken: boolean }) {
  if (broken) throw new TypeError('no waveform')
  return <p>drawn</p>
}

const panel = (show: string, broken: boolean) => (
  <>
    <PanelErrorBoundary name="音乐列表" resetKey={show} onStop={() => {}}>
      <Area broken={broken} />
    </PanelErrorBoundary>
    <footer>rest</footer>
  </>
)

test('a failed panel offers its ways out, the rest goes on, and another show draws it again', async () => {
  await draw(panel('A', true))
  expect(document.body.textContent).toContain('音乐列表暂时无法显示')
  expect(document.querySelector('footer')).not.toBeNull()
  expect(buttons().map((button) => button.textContent)).toEqual([
    '停止全部播放',
    '重试此区域',
    '导出诊断记录',
  ])
  expect(recordPlaybackDiagnostic).toHaveBeenCalledWith(
    'ui.panel-error',
    { panel: '音乐列表', errorName: 'TypeError' },
    true,
  )
  await draw(panel('A', false))
  expect(document.querySelector('p.soft')).not.toBeNull()
  await draw(panel('B', false))
  expect(document.querySelector('p')?.textContent).toBe('drawn')
})

test.each([
  ['in its own window', 1],
  ['and leaves the music its key in another one', 0],
])('Escape closes what failed to open, %s', async (_, times) => {
  const close = vi.fn()
  const page = times ? document : document.implementation.createHTMLDocument()
  const failed = (
    <PanelErrorBoundary name="设置" onDismiss={close}>
      <Area broken />
    </PanelErrorBoundary>
  )
  await draw(createPortal(failed, page.body))
  const press = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })
  await act(async () => void document.body.dispatchEvent(press))
  expect(close).toHaveBeenCalledTimes(times)
})

test('an export runs once at a time; only a failure is told', async () => {
  let finish: (failure?: Error) => void = () => {}
  vi.mocked(exportPlaybackDiagnostics).mockImplementation(
    () =>
      new Promise((resolve, reject) => {
        finish = (failure) => (failure ? reject(failure) : resolve({ canceled: true }))
      }),
  )
  await draw(panel('A', true))
  await press('导出诊断记录')
  await press('正在导出…')
  expect(exportPlaybackDiagnostics).toHaveBeenCalledOnce()
  await act(async () => finish())
  expect(document.body.textContent).not.toContain('诊断记录未能导出')
  await press('导出诊断记录')
  await act(async () => finish(new Error('disk full')))
  expect(document.body.textContent).toContain('诊断记录未能导出')
})

test('a failure of the whole drawing is shown in its own words, and the interface can be loaded again', async () => {
  const page = (broken: boolean) => (
    <ErrorBoundary>
      <Area broken={broken} />
    </ErrorBoundary>
  )
  await draw(page(true))
  expect(document.querySelector('[role="alert"] code')?.textContent).toBe('no waveform')
  await press('重新加载界面')
  expect(recordPlaybackDiagnostic).toHaveBeenCalledTimes(2)
  await draw(page(false))
  await press('重新加载界面')
  expect(document.body.textContent).toBe('drawn')
})
