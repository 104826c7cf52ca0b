import { expect, test } from 'vitest'
import { createFakeHost } from '../host/fake'
import { auxiliaryWindowOperations } from './auxiliary-operations'

const ID = '0123abcd-0123-4567-89ab-0123456789ab'

test('a theme recolours only the monitor or stage window that it is meant for', () => {
  const fake = createFakeHost()
  const look = { title: '', width: 800, height: 600, minWidth: 0, minHeight: 0, background: '#000' }
  const names = ['monitor', 'monitor', 'timecode'].map((kind, n) => `ombrix-pro-${kind}-${n}${ID.slice(1)}`)
  const auxiliaryWindows = new Map(names.map((name) => [name, fake.open(look)]))
  const { host } = fake
  const { 'ombrixProWindows.setTheme': setTheme } = auxiliaryWindowOperations({ host, auxiliaryWindows })
  const answer = (name: string, theme: string) => setTheme!(fake.open(look), name, theme as 'dark')

  expect(answer(names[1]!, 'graphite')).toBe(true)
  expect([answer(names[2]!, 'dark'), answer(names[0]!, 'rock'), answer('__proto__', 'dark')]).toEqual([
    false,
    false,
    false,
  ])
  expect(fake.calls).toEqual([
    ['setBackground', 2, '#252525'],
    ['setTitleBarColours', 2, { background: '#252525', symbols: '#ececec', height: 38 }],
  ])
})
