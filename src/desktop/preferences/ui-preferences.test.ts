import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { normalizeUiPreferences } from '#shared/preferences/ui-preferences'
import { createFakeHost } from '../host/fake'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { getLocale, setLocale } from '../text/localization'
import { preferenceEffects } from './effects'
import { Preferences } from './ui-preferences'

let folder: string
beforeEach(async () => {
  folder = await temporaryFolder()
})
afterEach(async () => {
  setLocale('zh')
})
const storage = new StateStorage({ platform: 'linux', log: () => {} })
const open = (file = join(folder, 'ui-preferences.json')) => new Preferences({ file, storage, effects: [] })

test('a new record is in force at once, also when it could not be written', async () => {
  const preferences = open(join(folder, 'missing', 'ui-preferences.json'))
  const saved = preferences.setUiPreferences({ locale: 'en', theme: 'dark' })
  expect(preferences.getUiPreferences()).toMatchObject({ locale: 'en', theme: 'dark', duckingPercent: 25 })
  await expect(saved).rejects.toThrow()
  expect(preferences.getUiPreferences().locale).toBe('en')
})

test('a renamed theme is accepted from the disk and refused from the page', async () => {
  await writeFile(join(folder, 'ui-preferences.json'), '{"locale":"en","theme":"rock"}')
  const preferences = open()
  await preferences.load()
  expect(preferences.getUiPreferences()).toEqual(normalizeUiPreferences({ locale: 'en', theme: 'graphite' }))
  for (const value of [null, { locale: 'en', theme: 'rock' }, { locale: 'fr', theme: 'dark' }]) {
    await expect(preferences.setUiPreferences(value)).rejects.toThrow('Invalid UI preferences')
  }
})

test('the language and the colours of the system follow a change, and only a change', async () => {
  const fake = createFakeHost()
  const menus: string[] = []
  const effects = preferenceEffects({
    host: fake.host,
    mainWindow: () => null,
    rebuildMenu: () => void menus.push(getLocale()),
  })
  const preferences = new Preferences({ file: join(folder, 'ui-preferences.json'), storage, effects })
  await preferences.setUiPreferences({ locale: 'en', theme: 'dark' })
  await preferences.setUiPreferences({ locale: 'en', theme: 'dark', preciseTime: true })
  expect(menus).toEqual(['en'])
  expect(fake.calls.filter(([name]) => name === 'setColourScheme')).toEqual([['setColourScheme', 'dark']])
})
