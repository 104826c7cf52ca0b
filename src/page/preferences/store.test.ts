// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { normalizeUiPreferences, type UiPreferences } from '#shared/preferences/ui-preferences'
import { createUiPreferenceStore } from './store'
import { type PreferenceHost, UI_PREFERENCES_KEY } from './stored'

function setUp({ stored, ...desktop }: { stored?: string } & NonNullable<PreferenceHost['desktop']> = {}) {
  localStorage.clear()
  if (stored) localStorage.setItem(UI_PREFERENCES_KEY, stored)
  const sent: UiPreferences[] = []
  const store = createUiPreferenceStore({
    document,
    storage: () => localStorage,
    desktop: { setUiPreferences: async (value) => sent.push(value), ...desktop },
  })
  return { store, sent, root: document.documentElement }
}

test('a change shows at once, is kept, and reaches the desktop side as the complete record', () => {
  const { store, sent, root } = setUp()
  const seen = vi.fn(() => store.getUiPreferences().locale)
  store.subscribe(seen)
  store.setUiPreferences({ locale: 'en', theme: 'dark' })
  expect([root.lang, root.dataset.theme]).toEqual(['en', 'dark'])
  expect(seen).toHaveReturnedWith('en')
  const record = normalizeUiPreferences({ locale: 'en', theme: 'dark' })
  expect(sent).toEqual([record])
  expect(JSON.parse(localStorage.getItem(UI_PREFERENCES_KEY)!)).toEqual(record)
})

test.each([
  ['its own copy comes first', '{"theme":"rock"}', 'graphite'],
  ['null counts as no copy', 'null', 'dark'],
  ['a broken copy counts as none', '{', 'dark'],
])('at start, %s', async (_, stored, theme) => {
  const { store, root } = setUp({ stored, initialUiPreferences: { theme: 'dark' } })
  await store.restoreUiPreferences()
  expect(root.dataset.theme).toBe(theme)
})

test('the record of the desktop side wins, and restoring stores nothing there', async () => {
  const getUiPreferences = vi.fn(async () => ({ theme: 'graphite', preciseTime: true }))
  const { store, sent } = setUp({ stored: '{"theme":"dark"}', getUiPreferences })
  await Promise.all([store.restoreUiPreferences(), store.restoreUiPreferences()])
  expect(store.getUiPreferences()).toMatchObject({ theme: 'graphite', preciseTime: true })
  expect(getUiPreferences).toHaveBeenCalledOnce()
  expect(sent).toEqual([])
})

test('a choice made while the desktop side answers is never overwritten', async () => {
  const { store } = setUp({ getUiPreferences: async () => ({ theme: 'graphite', preciseTime: true }) })
  const restored = store.restoreUiPreferences()
  store.setUiPreferences({ theme: 'dark' })
  await restored
  expect(store.getUiPreferences()).toMatchObject({ theme: 'dark', preciseTime: false })
})

test('without storage and with a failing desktop side, choices still apply', async () => {
  const fail = async () => Promise.reject(new Error('gone'))
  const store = createUiPreferenceStore({
    document,
    storage: () => {
      throw new Error('switched off')
    },
    desktop: { getUiPreferences: fail, setUiPreferences: fail },
  })
  await store.restoreUiPreferences()
  store.setUiPreferences({ theme: 'dark' })
  expect(document.documentElement.dataset.theme).toBe('dark')
})
