// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { createTestEnv } from '../../testing/env'
import { watchFileDrags } from './file-drags'
import { createAudioImportFeedback } from './import-feedback'
import type { ImportProgress, ImportView } from './import-host'
import { LibraryActivity } from './library-activity'

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  document.body.innerHTML = ''
})

const progress = { phase: 'copying', importRequestId: 'import-1', startedAt: 0, updatedAt: 0 } as const

test.each<[Partial<ImportProgress>, string]>([
  [{ done: 7, total: 0 }, '正在导入 0/0 [取消]'],
  [{ done: 50, total: 40, phase: 'checking' }, '正在检查 40/40 [取消]'],
  [{ canceling: true, cancelConfirming: true }, '正在导入 0/0 (正在确认…)'],
  [{ canceling: true }, '正在导入 0/0 (正在取消…)'],
  [{ canceling: true, cancelPending: true }, '正在导入 0/0 [重试取消]'],
])('%o is shown as %s', (state, expected) => {
  const root = createRoot(document.body)
  act(() => root.render(<LibraryActivity progress={{ ...progress, ...state }} onCancel={() => {}} />))
  const button = document.querySelector('button')!
  const text = button.disabled ? `(${button.textContent})` : `[${button.textContent}]`
  expect(`${document.querySelector('[role=status]')!.textContent} ${text}`).toBe(expected)
  act(() => root.unmount())
})

test('of many files that are checked, those are told that are further than the queue', async () => {
  const env = createTestEnv()
  const told: string[] = []
  const files = ['a', 'b', 'c', 'd'].map((id) => ({ id, fileName: id }))
  const feedback = createAudioImportFeedback(env, files, ({ done, activeFiles }) =>
    told.push(`${done} ${activeFiles.map(({ id }) => id).join('')}`),
  )
  const phases = { a: 'renderer_queue', b: 'native_decode', c: 'renderer_queue', d: 'browser_probe' }
  for (const [id, phase] of Object.entries(phases)) {
    feedback.update(id, { requestId: id, phase, startedAt: 0, elapsedMs: 0 })
  }
  await env.advance(0.1)
  feedback.finish('b')
  await env.advance(0.1)
  for (const { id } of files) feedback.finish(id)
  expect(told).toEqual(['0 bd', '1 da', '4 '])
})

test('the hint follows files over the window, also when what they lie over vanishes', () => {
  const state = { importBusy: false, showLocked: false, isDragging: false }
  const ops = { onDrop: vi.fn(), blockBusyImportDrag: vi.fn() }
  const stop = watchFileDrags(window, {
    store: { get: () => state as unknown as ImportView, set: (patch) => Object.assign(state, patch) },
    ops,
  })
  let taken = false
  const drag = (type: string, on: Element, relatedTarget: Element | null = null, kind = 'Files') => {
    const event = new Event(type, { bubbles: true, cancelable: true })
    taken = !on.dispatchEvent(Object.assign(event, { relatedTarget, dataTransfer: { types: [kind] } }))
    return `${state.isDragging}`
  }
  const [card, other] = [document.createElement('i'), document.createElement('i')]
  document.body.append(card, other)
  expect(drag('dragenter', card, null, 'text/plain')).toBe('false')
  expect(drag('dragenter', card)).toBe('true')
  card.remove()
  expect(drag('dragenter', other)).toBe('true')
  // Let go here, the files would be opened by the browser.
  expect(taken).toBe(true)
  expect(drag('dragleave', other, document.body)).toBe('true')
  expect(drag('dragleave', document.body)).toBe('false')
  drag('dragover', other)
  expect(drag('drop', other)).toBe('false')
  expect(ops.onDrop).toHaveBeenCalledTimes(1)
  state.showLocked = true
  expect(drag('dragenter', other)).toBe('false')
  stop()
})
