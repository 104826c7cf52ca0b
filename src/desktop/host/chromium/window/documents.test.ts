import { expect, test } from 'vitest'
import type { Session } from '../browser/connection'
import { Documents } from './documents'

/** A browser whose loads go as the test says: refused before the page came, or cut off half-way. */
function browserThat(...loads: ('is stopped' | 'stops half-way' | 'loads')[]) {
  const handlers = new Map<string, (event: object) => void>()
  const tell = (event: string, fields: object) => handlers.get(event)?.({ frameId: 'top', ...fields })
  const call = async (_method: string, { url }: { url: string }) => {
    const load = loads.shift()
    const loaderId = `load ${loads.length}`
    if (load === 'is stopped') return { loaderId, errorText: 'net::ERR_ABORTED' }
    queueMicrotask(() => {
      tell('Page.frameNavigated', { frame: { id: 'top', loaderId, url } })
      if (load === 'loads') tell('Page.lifecycleEvent', { loaderId, name: 'load' })
      tell('Page.frameStoppedLoading', {})
    })
    return { loaderId }
  }
  const on = (event: string, handler: (event: object) => void) => handlers.set(event, handler)
  return { session: { id: 'page', call, on } as unknown as Session, loads }
}

test('a page that Escape has stopped on its way is loaded again', async () => {
  const { session, loads } = browserThat('is stopped', 'stops half-way', 'loads')
  const told: string[] = []
  const documents = new Documents(session, {
    mayLeave: () => true,
    started() {},
    painted() {},
    loaded: () => told.push('loaded'),
    failed: () => told.push('failed'),
  })
  await documents.load('http://127.0.0.1:1/')
  expect(loads).toEqual([])
  expect(told).toEqual(['loaded'])
})
