// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { RemoteAction } from '#shared/remote/records'
import { createCommands } from './commands'
import type { Computer } from './computer'
import { createPage } from './page'

beforeEach(() => void vi.useFakeTimers())

/** A page whose commands a test answers, one by one and in any order. */
function setUp() {
  const page = createPage()
  page.set({ connection: 'connected' })
  const sent: { type: string; answer: () => void; refuse: (why: string) => void }[] = []
  const act = ({ type }: RemoteAction) =>
    new Promise((resolve, reject) => {
      sent.push({ type, answer: () => resolve({}), refuse: (why) => reject(new Error(why)) })
    })
  const polls = { refresh: async () => {}, refreshWhole: async () => {} }
  const commands = createCommands(page, { act } as unknown as Computer, polls)
  return { page, sent, commands, types: () => sent.map(({ type }) => type) }
}

test('a shaking finger skips no card, and the next tap is a new step, on a slow network too', async () => {
  const { sent, commands, types } = setUp()
  void commands.send({ type: 'next' })
  await vi.advanceTimersByTimeAsync(400)
  sent[0]!.answer()
  for (let tap = 0; tap < 4; tap++) {
    await vi.advanceTimersByTimeAsync(100)
    void commands.send({ type: 'next' })
  }
  expect(types()).toEqual(['next'])
  await vi.advanceTimersByTimeAsync(100)
  void commands.send({ type: 'next' })
  expect(types()).toEqual(['next', 'next'])
})

test('a stop overtakes a command that waits, and what became of that is no news any more', async () => {
  const { page, sent, commands, types } = setUp()
  void commands.send({ type: 'play', trackId: 'song' })
  void commands.send({ type: 'pause' })
  void commands.send({ type: 'stop' })
  expect(types()).toEqual(['play', 'stop'])
  sent[0]!.refuse('播放未开始')
  await vi.advanceTimersByTimeAsync(0)
  expect(page.view).toMatchObject({ sending: true, message: { text: expect.not.stringContaining('{0}') } })
  sent[1]!.answer()
  await vi.advanceTimersByTimeAsync(0)
  expect(page.view).toMatchObject({
    sending: false,
    settling: false,
    message: { text: '电脑已接收控制指令' },
  })
})

test('while the answer takes its time, the last news isn’t taken for it', async () => {
  const { page, sent, commands } = setUp()
  page.set({ message: { text: '电脑已接收控制指令' } })
  void commands.send({ type: 'pause' })
  await vi.advanceTimersByTimeAsync(1000)
  expect(page.view.message.text).toBe('正在发送…')
  sent[0]!.answer()
  await vi.advanceTimersByTimeAsync(1000)
  expect(page.view.message.text).toBe('电脑已接收控制指令')
})

test('"play" waits for no card that was tapped here, and goes out once', async () => {
  const { page, sent, commands, types } = setUp()
  void commands.send({ type: 'select', trackId: 'song' })
  expect(page.view.tapped).toBe('song')
  void commands.send({ type: 'play', trackId: 'song' })
  void commands.send({ type: 'play', trackId: 'song' })
  expect(types()).toEqual(['select', 'play'])
  sent[0]!.answer()
  await vi.advanceTimersByTimeAsync(0)
  expect(page.view.sending).toBe(true)
  sent[1]!.answer()
  await vi.advanceTimersByTimeAsync(0)
  expect(page.view).toMatchObject({ sending: false, settling: false, tapped: '' })
})

test('a card that is tapped while another command waits is told next, and "play" means it', async () => {
  const { page, sent, commands, types } = setUp()
  void commands.send({ type: 'stop' })
  void commands.send({ type: 'select', trackId: 'a' })
  sent[0]!.answer()
  await vi.advanceTimersByTimeAsync(0)
  expect([types(), page.view.tapped]).toEqual([['stop', 'select'], 'a'])
  void commands.send({ type: 'select', trackId: 'b' })
  expect(page.view.tapped).toBe('b')
  void commands.send({ type: 'play', trackId: 'b' })
  for (const { answer } of sent) answer()
  await vi.advanceTimersByTimeAsync(1000)
  expect(types()).toEqual(['stop', 'select', 'play'])
})
