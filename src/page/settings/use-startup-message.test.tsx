// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useStartupMessage } from './use-startup-message'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

function Window({ ready }: { ready: boolean }) {
  return useStartupMessage(ready).splash ? 'splash' : 'window'
}

test('the splash stays until all is ready, and never comes back when the interface is drawn anew', async () => {
  vi.useFakeTimers()
  const root = createRoot(document.body)
  const draw = (ready: boolean, key = 0) => act(() => root.render(<Window key={key} ready={ready} />))
  await draw(true)
  expect(document.body.textContent).toBe('splash')
  await draw(false)
  await act(() => vi.advanceTimersByTimeAsync(2000))
  expect(document.body.textContent).toBe('splash')
  await draw(true)
  expect(document.body.textContent).toBe('window')
  await draw(true, 1)
  expect(document.body.textContent).toBe('window')
  act(() => root.unmount())
  vi.useRealTimers()
})
