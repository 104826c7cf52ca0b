/*
 * Checks that a phone's text becomes a patch with its colours kept, and that unusable requests
 * throw the message meant for the phone.
 */
import { expect, test } from 'vitest'
import { note, song } from '#shared/testing/cards'
import { remoteTextCuePatch } from './remote-text'

const card = note('note', {
  noteText: '灯光准备',
  noteRuns: [{ text: '灯光', color: '#ff0000' }, { text: '准备' }],
})

test('what a phone writes keeps the colours around it', () => {
  expect(remoteTextCuePatch(card, { text: '灯光就绪', baseText: '灯光准备' })).toEqual({
    noteText: '灯光就绪',
    noteRuns: [{ text: '灯光', color: '#ff0000' }, { text: '就绪' }],
    noteContentVersion: 1,
  })
})

// The text of exactly 20,000 units passes the length check and fails only on its outdated
// baseText, which shows that the limit itself is allowed.
test.each([
  ['文字卡已不存在，请刷新后重试', undefined, {}],
  ['文字卡已不存在，请刷新后重试', song('a'), { text: 'a', baseText: '' }],
  ['文字内容无效或超过 20,000 字', card, { text: 'a' }],
  ['文字内容无效或超过 20,000 字', card, { text: 'a'.repeat(20001), baseText: '灯光准备' }],
  ['内容已在其他端修改，请重新载入后再保存', card, { text: 'a'.repeat(20000), baseText: '灯光' }],
])('%s', (message, known, action) => {
  expect(() => remoteTextCuePatch(known, action)).toThrow(message)
})
