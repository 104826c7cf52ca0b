import { expect, it, vi } from 'vitest'
import { createTestEnv } from '../../testing/env'
import { createStore } from './store'

const setUp = () => {
  const env = createTestEnv()
  const store = createStore({ a: 0, b: 0 }, env)
  return { env, store }
}

it('tells views once per frame and never from inside a change, hidden or not', async () => {
  const { env, store } = setUp()
  const view = vi.fn()
  store.subscribe(view)
  store.set({ a: 1 })
  store.set({ b: 1 })
  expect(view).not.toHaveBeenCalled()
  await env.advance(0.02)
  expect(view).toHaveBeenCalledTimes(1)

  store.set({ a: 2 })
  env.show(false)
  await env.advance(0.1)
  expect(view).toHaveBeenCalledTimes(2)
})

it('repairs before anybody hears of a change', () => {
  const { store } = setUp()
  store.repair(() => store.set({ b: store.get().a * 2 }))
  const heard: number[] = []
  store.watch(
    (state) => state.b,
    (b) => heard.push(b),
  )
  store.batch(() => {
    store.set({ a: 1 })
    store.set({ a: 2 })
    expect(store.get().b).toBe(0)
  })
  expect(heard).toEqual([4])
})

it('a change that changes nothing tells nobody', async () => {
  const { env, store } = setUp()
  const view = vi.fn()
  store.subscribe(view)
  const before = store.get()
  store.set({ a: 0 })
  await env.advance(0.1)
  expect(store.get()).toBe(before)
  expect(view).not.toHaveBeenCalled()
})
