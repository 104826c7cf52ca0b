import { expect, it } from 'vitest'
import { normalizeMonitorSettings } from '#shared/audio/monitor-settings'
import { createTestDesktop } from '../testing/desktop'
import { go, testLibrary, testShow } from '../testing/player'
import { createSettings } from './stored-settings'

const OPTIONS = {
  key: 'monitor',
  normalise: normalizeMonitorSettings,
  texts: { notRead: 'not read', notSaved: 'not saved' },
  browser: { storedAs: 'kept' },
} as const

const device = (deviceId: string) => ({ enabled: true, deviceId })

/** The program with a desktop half that takes its time to write settings. */
async function slowDesktop() {
  const written: string[] = []
  let works = true
  const desktop = createTestDesktop(testLibrary([testShow([])]), {
    'ombrixProSettings.set': async (_key, value) => {
      await new Promise<void>((resolve) => void player.env.timer(200, resolve))
      written.push((value as { deviceId: string }).deviceId)
      if (!works) throw new Error('disk full')
      return { ok: true }
    },
  })
  const player = await go({ desktop: desktop.bridge })
  const fail = (failing = true) => {
    works = !failing
  }
  return { player, desktop, written, fail }
}

it('puts a value in force once it is saved, and the last choice wins', async () => {
  const { player, written, fail } = await slowDesktop()
  const settings = createSettings(player, OPTIONS)
  expect(await settings.change(device('too early'))).toBe(false)
  await player.advance(0.1)
  const both = [settings.change(device('first')), settings.change(device('second'))]
  expect(settings.state.get()).toMatchObject({ value: { deviceId: '' }, saving: true })
  await player.advance(1)
  expect([await Promise.all(both), written]).toEqual([
    [false, true],
    ['first', 'second'],
  ])
  fail()
  void settings.change(device('third'))
  await player.advance(1)
  expect(settings.state.get()).toMatchObject({ value: device('second'), saving: false, error: 'not saved' })
})

it('what is turned by hand is in force at once, and the window closes only when the newest value is saved', async () => {
  const { player, desktop, written, fail } = await slowDesktop()
  const settings = createSettings(player, { ...OPTIONS, saveBehind: player })
  await player.advance(0.1)
  for (let turn = 1; turn <= 60; turn += 1) {
    void settings.change(device(`${turn}`))
    expect(settings.state.get().value.deviceId).toBe(`${turn}`)
    await player.advance(1 / 60)
  }
  expect(written.length).toBeLessThan(8)
  void settings.change(device('last'))
  let closed = false
  void desktop.close().then(() => {
    closed = true
    expect(written.at(-1)).toBe('last')
  })
  await player.advance(0.1)
  expect(closed).toBe(false)
  await player.advance(1)
  expect([closed, settings.state.get().saving]).toEqual([true, false])

  for (const failing of [true, false]) {
    fail(failing)
    if (failing) void settings.change(device('unsaved'))
    const closing = desktop.close()
    await player.advance(2)
    expect(await closing).toEqual({ ok: true, ...(failing && { lost: 'not saved' }) })
  }
  expect(settings.state.get().error).toBe('')
})

it('nothing is written over what can’t be read, unless the operator was told to choose anew', async () => {
  const written: unknown[] = []
  const desktop = createTestDesktop(testLibrary([testShow([])]), {
    'ombrixProSettings.get': async () => Promise.reject(new Error('locked')),
    'ombrixProSettings.set': async (_key, value) => {
      written.push(value)
      return { ok: true }
    },
  })
  const player = await go({ desktop: desktop.bridge })
  written.length = 0
  for (const options of [{}, { saveBehind: player }, { replacesUnread: true as const }]) {
    const settings = createSettings(player, { ...OPTIONS, ...options })
    await player.advance(0.1)
    expect(settings.state.get().error).toBe('not read')
    const changing = settings.change(device('phones'))
    await player.advance(1)
    expect([await changing, settings.state.get().value]).toEqual([true, device('phones')])
  }
  expect(written).toEqual([device('phones')])
})

it('an ordinary browser keeps it, or says why it can’t', async () => {
  const player = await go()
  const start = async (options = {}) => {
    const settings = createSettings(player, { ...OPTIONS, ...options })
    await player.advance(0.1)
    return settings
  }
  await (await start()).change(device('phones'))
  expect((await start()).state.get().value).toEqual(device('phones'))
  const refusing = await start({ browser: { refusal: 'no' } })
  expect([await refusing.change(device('phones')), refusing.state.get().error]).toEqual([false, 'no'])
})
