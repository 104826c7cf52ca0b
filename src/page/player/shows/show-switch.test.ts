import { expect, it } from 'vitest'
import { go, testLibrary, testShow } from '../../testing/player'

const shows = () =>
  testLibrary([
    { ...testShow([{ name: 'a' }]), id: 'A' },
    { ...testShow([{ name: 'b' }]), id: 'B' },
    { ...testShow([{ name: 'c' }]), id: 'C' },
  ])

it('opens the show that was chosen last, while the music plays on', async () => {
  const player = await go({ library: shows() })
  await player.open('a')
  void player.ops.chooseProject('B')
  void player.ops.chooseProject('C')
  await player.advance(0.5)
  expect(player.store.get()).toMatchObject({
    activeProjectId: 'C',
    selection: { primaryId: null },
    projectSwitchPending: false,
  })
  expect(player.heard()).toEqual({ a: 1 })
  expect(player.derived.transport()).toMatchObject({ track: { id: 'a' }, playing: true })

  // Back to the open show means: no switch at all.
  void player.ops.chooseProject('B')
  void player.ops.chooseProject('C')
  await player.advance(0.5)
  expect(player.store.get().activeProjectId).toBe('C')
})

it('keeps its show under the lock, also when the lock comes during the switch', async () => {
  const player = await go({ library: shows() })
  void player.ops.chooseProject('B')
  void player.ops.toggleShowLock()
  await player.advance(0.5)
  expect(player.store.get().activeProjectId).toBe('A')
  void player.ops.chooseProject('B')
  await player.advance(0.5)
  expect(player.store.get()).toMatchObject({
    activeProjectId: 'A',
    infoNotice: '演出锁已开启，解锁后才能切换演出项目',
  })
})
