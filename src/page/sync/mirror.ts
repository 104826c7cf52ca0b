import type { SyncReceivedContent } from '#shared/sync/content'
import type { SyncScope } from '#shared/sync/scope'
import type { Player } from '../player/player'

export function createMirrors(_player: Player) {
  return {
    async make(_received: SyncReceivedContent, _isCurrent: () => boolean): Promise<SyncScope> {
      throw new Error('演出镜像保存不可用')
    },
  }
}
