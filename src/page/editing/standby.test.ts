import { expect, it } from 'vitest'
import type { Category } from '#shared/show/records'
import { go, type TestPlayer, testLibrary, testShow } from '../testing/player'

const room = (id: string): Category => ({ id, name: id, color: '#11a99a', isStandby: true })

const open = (...rooms: string[]) =>
  go({
    library: testLibrary([
      testShow([{ name: 'a' }, { name: 'b' }], {
        categories: [...testShow([]).categories, ...rooms.map(room)],
      }),
    ]),
  })
const rooms = (player: TestPlayer) => ['a', 'b'].map((name) => player.card(name).standbyCategoryId)
const asked = (player: TestPlayer) => player.editing.standby.get()

it('with one room the jump is switched on and off', async () => {
  const player = await open('one')
  player.ops.requestStandbyTarget(['a'])
  player.ops.requestStandbyTarget(['a', 'b'])
  expect(rooms(player)).toEqual(['one', 'one'])
  player.ops.requestStandbyTarget(['a', 'b'])
  expect(rooms(player)).toEqual([undefined, undefined])
  expect(asked(player)).toBeNull()
})

it('with several rooms the operator is asked, beginning with where all cards go', async () => {
  const player = await open('one', 'two')
  const ask = (...ids: string[]) => {
    player.ops.requestStandbyTarget(ids)
    return asked(player)!.request
  }
  expect(ask('a', 'b').initialCategoryId).toBeNull()
  player.ops.commitStandbyTarget(ask('a'), 'two')
  expect(ask('a').initialCategoryId).toBe('two')
  expect(ask('a', 'b').initialCategoryId).toBeUndefined()
  player.ops.commitStandbyTarget(ask('a', 'b'), 'one')
  expect([...rooms(player), asked(player)]).toEqual(['one', 'one', null])
})

it('what has changed behind the dialog is told in it, and changes nothing', async () => {
  const player = await open('one', 'two')
  player.ops.requestStandbyTarget(['a', 'b'])
  const { request } = asked(player)!
  const error = (categoryId: string | null) => {
    player.ops.commitStandbyTarget(request, categoryId)
    return asked(player)?.error
  }
  expect(error('category')).toBe('此候场分类已不存在，请重新选择。')
  await player.ops.toggleShowLock()
  expect(error('one')).toMatch('当前暂不能编辑')
  await player.ops.toggleShowLock()
  player.ops.setTracks((tracks) => tracks.slice(1))
  expect(error('one')).toBe('所选音乐已发生变化，请关闭后重新选择。')
  expect(player.card('b').jumpToStandby).toBeFalsy()
})
