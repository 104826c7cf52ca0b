// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import {
  type CueQuickPhrasesPatch,
  type CueQuickPhrasesState,
  DEFAULT_STATE,
  type Phrase,
  validateCueQuickPhrasePatch,
} from '#shared/editing/quick-phrases'
import { CUE_QUICK_PHRASES_KEY, createCueQuickPhraseStore, type PhraseHost } from './store'

const phrases = (...texts: string[]): Phrase[] =>
  texts.map((text, at) => ({ id: `${at}`, text, kind: 'action' }))

beforeEach(() => localStorage.clear())

const open = (desktop?: PhraseHost['desktop']) =>
  createCueQuickPhraseStore({ window, storage: () => localStorage, desktop })

function desktopWith(state: CueQuickPhrasesState, read: () => Promise<void> = async () => {}) {
  const patches: CueQuickPhrasesPatch[] = []
  return {
    patches,
    async getCueQuickPhrases() {
      await read()
      return state
    },
    async saveCueQuickPhrases(patch: CueQuickPhrasesPatch) {
      patches.push(patch)
      return validateCueQuickPhrasePatch(patch, state)
    },
  }
}

test('without a desktop side the library lives in the page, and other pages are heard', async () => {
  const store = open()
  const seen = vi.fn()
  const stop = store.subscribeCueQuickPhrases(seen)
  await Promise.all([
    store.saveCueQuickPhrases({ phrases: phrases('追光') }),
    store.saveCueQuickPhrases({ collapsed: true }),
  ])
  expect(await open().loadCueQuickPhrases()).toEqual({ phrases: phrases('追光'), collapsed: true })

  localStorage.setItem(CUE_QUICK_PHRASES_KEY, JSON.stringify({ version: 1, phrases: phrases('别处') }))
  window.dispatchEvent(new StorageEvent('storage', { key: CUE_QUICK_PHRASES_KEY }))
  expect(store.getCueQuickPhrasesView()).toEqual({
    phrases: phrases('别处'),
    collapsed: false,
    following: false,
  })
  stop()
  seen.mockClear()
  window.dispatchEvent(new StorageEvent('storage', { key: null }))
  expect(seen).not.toHaveBeenCalled()
})

test('a load that is slower than a save never brings the older library back', async () => {
  let answer = () => {}
  const desktop = desktopWith(DEFAULT_STATE, () => new Promise((resolve) => (answer = resolve)))
  const store = open(desktop)
  const loaded = store.loadCueQuickPhrases()
  expect(await store.saveCueQuickPhrases({ phrases: phrases(' 新 ') })).toEqual({ ok: true })
  expect(desktop.patches).toEqual([{ phrases: phrases('新') }])
  answer()
  expect((await loaded).phrases).toEqual(phrases('新'))
})

test('a library that could not be read is asked for again; a save that failed says why and changes nothing', async () => {
  const read = vi.fn<() => Promise<void>>().mockRejectedValueOnce(new Error('EACCES')).mockResolvedValue()
  const desktop = desktopWith({ phrases: phrases('自己的'), collapsed: false }, read)
  const store = open(desktop)
  await expect(store.loadCueQuickPhrases()).rejects.toThrow('本机词库读取失败，请重试。')
  expect((await store.loadCueQuickPhrases()).phrases).toEqual(phrases('自己的'))

  desktop.saveCueQuickPhrases = async () => ({ ok: false, error: '没有空间' })
  expect(await store.saveCueQuickPhrases({ phrases: [] })).toEqual({ ok: false, error: '没有空间' })
  desktop.saveCueQuickPhrases = () => Promise.reject(new Error('gone'))
  expect(await store.saveCueQuickPhrases({ phrases: [] })).toMatchObject({ ok: false })
  expect(store.getCueQuickPhrases().phrases).toEqual(phrases('自己的'))
})

test('the phrases of a leading computer are a view: the own ones stay, and come back', async () => {
  const desktop = desktopWith({ phrases: phrases('自己的'), collapsed: false })
  const store = open(desktop)
  await store.loadCueQuickPhrases()
  store.setCueQuickPhrasesOverlay(phrases('太早'))
  store.setCueQuickPhrasesFollowing(true)
  expect(store.getCueQuickPhrasesView().phrases).toEqual(phrases('自己的'))
  store.setCueQuickPhrasesOverlay(phrases('主机的'))
  await store.saveCueQuickPhrases({ collapsed: true })
  expect(store.getCueQuickPhrasesView()).toEqual({
    phrases: phrases('主机的'),
    collapsed: true,
    following: true,
  })
  expect(store.getCueQuickPhrases().phrases).toEqual(phrases('自己的'))
  expect(desktop.patches).toEqual([{ collapsed: true }])
  expect(() => store.setCueQuickPhrasesOverlay(phrases(''))).toThrow('词条不能为空')
  store.setCueQuickPhrasesFollowing(false)
  expect(store.getCueQuickPhrasesView().phrases).toEqual(phrases('自己的'))
})
