import { expect, test } from 'vitest'
import type { SyncConfig } from './config/records'
import { type NumberedSettings, SyncSettingsInbox, settingsChunks, settingsDocument } from './settings'

const config = (...titles: string[]) =>
  ({ version: 1, name: 'Show', tracks: titles.map((title) => ({ title })) }) as unknown as SyncConfig
const long = 'x'.repeat(25_000)

const take = (inbox: SyncSettingsInbox, part: unknown) => {
  const whole = inbox.receive(part)
  return whole && inbox.read(whole.revision, whole.text)
}
const send = (inbox: SyncSettingsInbox, wanted: SyncConfig, revision: number, previous?: NumberedSettings) =>
  settingsChunks(settingsDocument(wanted, previous), revision).map((part) => take(inbox, part))

test('settings arrive whole, and later ones only with what has changed', () => {
  const inbox = new SyncSettingsInbox()
  const first = config(long, 'b', 'c')
  const answers = send(inbox, first, 3)
  expect(answers).toEqual([null, null, { revision: 3, config: first }])
  expect(inbox.revision).toBe(0)
  inbox.commit(3, first)

  const second = config(long, 'B', 'c')
  const delta = settingsDocument(second, { revision: 3, config: first })
  expect(delta.length).toBeLessThan(100)
  expect(send(inbox, second, 4, { revision: 3, config: first })).toEqual([{ revision: 4, config: second }])
  // Whoever lacks the base waits for everything.
  expect(send(new SyncSettingsInbox(), second, 4, { revision: 3, config: first })).toEqual([null])
  // Another number of cards is another list.
  expect(settingsDocument(config('b'), { revision: 3, config: first })).toContain('"base":0')
})

test('a lost part, a repeated one and an older revision do no harm', () => {
  const inbox = new SyncSettingsInbox()
  const wanted = config(long)
  const [a, b, c] = settingsChunks(settingsDocument(wanted), 1)
  const answers = [a, c, b, c, a, b, b, c].map((part) => take(inbox, part))
  expect(answers.filter(Boolean)).toEqual([{ revision: 1, config: wanted }])
  inbox.commit(1, wanted)
  expect(inbox.receive(a)).toBeNull()
})

test('nonsense is refused', () => {
  const inbox = new SyncSettingsInbox()
  inbox.commit(1, config('a', 'b'))
  const part = (data: string, total = 1) => ({ revision: 2, part: 0, total, data })
  for (const sent of [
    part('{}', 1400),
    part('[]'),
    part('{"base":1}'),
    part('{"base":1,"header":{},"tracks":[[0,{}],[0,{}]]}'),
    part('{"base":1,"header":{},"tracks":[[2,{}]]}'),
  ]) {
    expect(() => take(inbox, sent), sent.data).toThrow()
  }
})
