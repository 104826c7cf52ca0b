// @vitest-environment jsdom

import { expect, it } from 'vitest'
import { go } from '../../testing/player'

it('shows the newest error, and afterwards one that it covered before anybody could read it', async () => {
  const { store, ops, advance } = await go()
  const shown = async (seconds: number) => {
    await advance(seconds)
    return store.get().errorNotice
  }
  ops.notify('read', 'error')
  await advance(2)
  ops.notify('covered', 'error')
  await advance(0.2)
  ops.notify('newest', 'error')
  expect([await shown(7.9), await shown(0.2), await shown(7.9)]).toEqual(['newest', 'covered', null])

  ops.notify('covered', 'error')
  ops.notify('newest', 'error')
  ops.closeNotice('error')
  expect(await shown(0)).toBe('covered')
  ops.closeNotice('error')
  expect(await shown(0)).toBeNull()
})
