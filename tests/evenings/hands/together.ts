import type { Hands } from './hand'

/** What only computers do that play together. */
export const TOGETHER: Hands = {
  follow: (_, __, room) => room.follow(),
  'leave the host': ({ player }, { is }) => is(0.3) && player.sync.stop(),
  'accept the show': ({ player }) => player.sync.acceptContent(),
  'cable out': ({ address }, { from }, { cables, clock }) => {
    if (cables.isOut(address)) return
    cables.pull(address)
    clock.timer(from(300, 12_000), () => cables.plug(address))
  },
}
