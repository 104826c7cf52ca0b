/*
 * Checks the import picker against a scripted bridge that records what it is asked. The tests
 * drive the picker's methods in turn, then compare its state, the results its owner took in and
 * the sessions it cancelled. Some close it or forbid importing between a call and its await, while
 * an answer is still on its way.
 */
import { expect, test } from 'vitest'
import type { LyricsDirectoryListing, LyricsImportResult } from '#shared/lyrics/import'
import { type Answers, createJoinedBridge } from '../../bridge/joined'
import { createImportPicker } from './picker'

const listing = (path: string): LyricsDirectoryListing => ({
  path,
  parent: '/',
  items: [{ name: 'a.lrc', path: `${path}/a.lrc`, kind: 'file' }],
  truncated: false,
})
const result: LyricsImportResult = { canceled: false, entries: [], failures: [], failed: 0 }

/**
 * The given answers are spread last, so a test replaces just the one it is about.
 */
function open(answers: Answers = {}) {
  const { bridge, asked } = createJoinedBridge({
    'ombrixLyricsImport.begin': () => ({
      mode: 'browse',
      token: 'one',
      locations: [],
      directory: listing('/m'),
    }),
    'ombrixLyricsImport.list': (_, path) => listing(path),
    'ombrixLyricsImport.read': () => result,
    'ombrixLyricsImport.cancel': () => true,
    ...answers,
  })
  const owner = { disabled: false, imported: [] as LyricsImportResult[] }
  const picker = createImportPicker({
    bridge: bridge.ombrixLyricsImport,
    disabled: () => owner.disabled,
    onImported: async (given) => void owner.imported.push(given),
  })
  const canceled = () =>
    asked.filter(([channel]) => channel === 'lyrics-import:cancel').map(([, token]) => token)
  return { picker, owner, asked, canceled, state: picker.state.get }
}
const refusing = (message: string) => () => {
  throw new Error(message)
}

test('what is ticked is read in the order of ticking; the whole folder takes the place of the rest', async () => {
  const { picker, owner, asked, canceled, state } = open()
  await picker.begin()
  await picker.navigate('/n')
  // /n/b goes in, out and in again, so it ends up behind /n/a.lrc.
  for (const path of ['/n/b', '/n/a.lrc', '/n/b', '/n/b']) picker.toggle(path)
  expect(state().selected).toEqual(['/n/a.lrc', '/n/b'])
  picker.toggleFolder()
  await picker.confirm()
  expect(asked.at(-1)).toEqual(['lyrics-import:read', 'one', ['/n']])
  // No cancel goes out, since a successful read clears the token.
  expect([owner.imported, state().directory, canceled()]).toEqual([[result], null, []])
})

test('a picker that was closed takes no answer any more, and leaves no session behind', async () => {
  const { picker, owner, canceled, state } = open()
  const beginning = picker.begin()
  picker.close()
  await beginning
  // Closing came before any token was held, so the late answer's own token is cancelled when it
  // arrives.
  expect([state().directory, state().busy, canceled()]).toEqual([null, false, ['one']])
  await picker.begin()
  picker.toggle('/m/a.lrc')
  const reading = picker.confirm()
  picker.close()
  await reading
  // This time closing itself cancels the held token, and what was read is dropped.
  expect([owner.imported, canceled()]).toEqual([[], ['one', 'one']])
})

test.each([
  ['没有读取权限', true, '/m'],
  ['歌词选择窗口已失效，请重新打开', false, undefined],
])('a folder refused with "%s" leaves the picker open: %s', async (message, open_, path) => {
  const { picker, canceled, state } = open({ 'ombrixLyricsImport.list': refusing(message) })
  await picker.begin()
  await picker.navigate('/n')
  // A plain refusal keeps the old folder /m on show; an expired session closes the browser, and
  // its token is forgotten without a cancel.
  expect([state().directory !== null, state().directory?.path, canceled()]).toEqual([open_, path, []])
  expect(state().error).toContain(message)
})

test('a failed read ends the session, so that the next attempt begins anew', async () => {
  const { picker, canceled, state } = open({ 'ombrixLyricsImport.read': refusing('正在读取歌词，请稍候') })
  await picker.begin()
  picker.toggle('/m/a.lrc')
  await picker.confirm()
  // The token is still held when reading fails, so it is cancelled once. The message is set after
  // the browser is cleared and so outlasts it.
  expect([state().directory, canceled()]).toEqual([null, ['one']])
  expect(state().error).toContain('正在读取歌词，请稍候')
})

test('what the system’s own dialog answers is taken in, unless importing was forbidden meanwhile', async () => {
  const { picker, owner } = open({ 'ombrixLyricsImport.begin': () => ({ mode: 'native', ...result }) })
  await picker.begin()
  const second = picker.begin()
  // The second call has already passed its first check here; the check made when the answer is
  // taken in stops it.
  owner.disabled = true
  await second
  expect(owner.imported).toHaveLength(1)
})
