/*
 * Runs channel copying on a test player whose desktop holds every scan until the test answers it.
 * `open` selects three cards, two of which share a file, and queues each scan's resolver in
 * `waiting`; `answer` releases the oldest one. A test starts `setEnabled` without awaiting it,
 * answers or interrupts scans in between, and then compares the cards' modes, the text shown and
 * the number of desktop calls.
 */
import { expect, it } from 'vitest'
import type { ChannelScanResult } from '#shared/effects/audio-jobs'
import type { AudioTrack } from '#shared/show/records'
import { createTestDesktop } from '../testing/desktop'
import { go, testLibrary, testShow } from '../testing/player'

/**
 * The fake scan picks its answer by the first letter of this id, so `modes` in `open` can be keyed
 * by letter.
 */
const media = (letter: string) => letter.repeat(64)

async function open(modes: Record<string, ChannelScanResult['channelMode'] | 'wrong'> = {}) {
  const cards = ['a', 'b', 'c'].map((name) => ({ name, src: undefined, mediaId: media(name) }))
  // "c" plays the same file as "a".
  cards[2]!.mediaId = media('a')
  const waiting: (() => void)[] = []
  const desktop = createTestDesktop(testLibrary([testShow(cards), { ...testShow([]), id: 'other' }]), {
    'ombrixProAudio.analyzeChannels': (mediaId) =>
      new Promise((resolve) => {
        // A file without an entry counts as 'original'. The cast lets 'wrong' through, a value
        // that the types would keep out.
        const channelMode = (modes[mediaId[0]!] ?? 'original') as ChannelScanResult['channelMode']
        waiting.push(() => resolve({ channelMode }))
      }),
    'ombrixProAudio.cancel': () => true,
  })
  const player = await go({ desktop: desktop.bridge })
  const { channelCopy } = player.editing
  player.select('a', 'b', 'c')
  return {
    player,
    channelCopy,
    /** Answers the scan that is running. */
    async answer() {
      waiting.shift()?.()
      await player.advance(0)
    },
    asked: (channel: string) => desktop.asked.filter(([name]) => name === channel).length,
    modes: () => ['a', 'b', 'c'].map((name) => (player.card(name) as AudioTrack).channelMode),
    // One text is enough, because the state fills `progress` or `error` and empties the other.
    told: () => channelCopy.state.get().progress || channelCopy.state.get().error,
  }
}

it('looks at each file once, and writes all results together', async () => {
  const { player, channelCopy, answer, asked, modes, told } = await open({ a: 'left-to-both' })
  const running = channelCopy.setEnabled(true)
  await player.advance(0)
  expect(told()).toBe('正在检测声道 1 / 3')
  await answer()
  // The first answer is known by now, but no card has it: `write` runs once, after the last file.
  expect([told(), ...modes()]).toEqual(['正在检测声道 2 / 3', undefined, undefined, undefined])
  await answer()
  await running
  expect(modes()).toEqual(['left-to-both', 'original', 'left-to-both'])
  expect([asked('pro-audio:channels'), told()]).toEqual([2, '已开启，单边声音已补齐至双声道'])
  await channelCopy.setEnabled(false)
  expect([...modes(), told()]).toEqual(['original', 'original', 'original', ''])
})

it.each([
  ['the show lock comes on', (player) => void player.ops.toggleShowLock()],
  ['another show is opened', (player) => void player.ops.chooseProject('other')],
  ['a card gets another file', (player) => player.ops.patchTrack('b', { mediaId: media('f') })],
  ['the operator calls it off', (player) => void player.editing.channelCopy.setEnabled(true)],
] satisfies [string, (player: Awaited<ReturnType<typeof go>>) => void][])(
  'gives up without a word when %s',
  async (_, interrupt) => {
    const { player, channelCopy, answer, asked, modes, told } = await open({ a: 'left-to-both' })
    const running = channelCopy.setEnabled(true)
    await answer()
    interrupt(player)
    await player.advance(0.5)
    // The count stays at one however often the watchers look again, because `cancel` returns early
    // for a task that is already canceled.
    expect(asked('pro-audio:cancel')).toBe(1)
    // The fake cancel leaves the scan pending, so it still has to be answered before `running` can
    // settle.
    await answer()
    await running
    expect([told(), ...modes()]).toEqual(['', undefined, undefined, undefined])
    expect(channelCopy.state.get().busy).toBe(false)
  },
)

it('changes no card when one of them isn’t ready, or an answer makes no sense', async () => {
  const { player, channelCopy, answer, modes, told } = await open({ b: 'wrong' })
  let running = channelCopy.setEnabled(true)
  await answer()
  await answer()
  await running
  expect(told()).toBe('声道检测结果无效，请重试')
  player.ops.patchTrack('b', { status: 'checking' })
  running = channelCopy.setEnabled(true)
  // One answer will do: "a" is scanned, then "b" throws on its status before a scan of it starts.
  await answer()
  await running
  expect([told(), ...modes()]).toEqual([
    '部分音乐尚未就绪，请完成素材检查后重试',
    undefined,
    undefined,
    undefined,
  ])
})
