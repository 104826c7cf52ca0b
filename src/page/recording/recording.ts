import { observable } from '#shared/observable'
import type { AudioHost } from '../env'
import type { Player } from '../player/player'
import { createStudio, type Studio } from './studio'

export type RecordingView = 'closed' | 'expanded' | 'collapsed'

/** The recording studio: there while its panel is open, also when that is folded. */
export function createRecording(player: Player, { audio }: { audio: AudioHost }) {
  const view = observable<RecordingView>('closed')
  const studio = observable<Studio | null>(null)
  const close = () => {
    view.set('closed')
    studio.get()?.dispose()
    studio.set(null)
  }
  player.scope.add(close)
  return {
    view,
    studio,
    open() {
      player.ops.closeSupport()
      if (!studio.get()) studio.set(createStudio(player, { audio, close }))
      view.set('expanded')
    },
    collapse(folded: boolean) {
      if (!studio.get()) return
      if (folded) {
        studio.get()?.stopPreview()
        studio.get()?.doubt()
      }
      view.set(folded ? 'collapsed' : 'expanded')
    },
    close,
  }
}
