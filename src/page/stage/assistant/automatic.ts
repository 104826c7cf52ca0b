import type { Stop } from '#shared/scope'
import type { NavigationScope } from '#shared/show/order/navigation'
import { stageAssistantNotesAfter } from '#shared/stage/assistant'
import { remoteTextCues } from '#shared/stage/text-cues'
import { failureText } from '#shared/text/failure-text'
import type { Player } from '../../player/player'
import type { StageAssistantStore } from './delivery'

/**
 * Sends the notes behind a song when it starts: once for each start, and once for a group. Going on after a
 * pause, a seek or a gap in the network is no start.
 */
export function sendWithMusic(player: Player, store: StageAssistantStore): void {
  const { env, moments, library, ops, scope } = player
  /** Cards that were started and aren't heard yet. */
  const armed = new Set<string>()
  /** Cards that were put back to their beginning: whatever starts them next is a start. */
  const rewound = new Set<string>()
  let sounding: { readonly id: string; readonly from: NavigationScope | undefined }[] = []
  let stopTimer: Stop = () => {}
  scope.add(() => stopTimer())

  function deliver(): void {
    const started = sounding.filter(({ id }) => ops.readPlaybackSession(id)?.sounding)
    sounding = []
    const notes = started.flatMap(({ id, from }) => {
      const project = from ? library.project(from.projectId) : library.projectOf(id)
      return project ? stageAssistantNotesAfter(project, id, from?.categoryId) : []
    })
    if (notes.length === 0) return
    try {
      store.send(remoteTextCues([...new Set(notes)]))
    } catch (error) {
      ops.notify(failureText(error) || '台助提示发送失败，请手动重试', 'error')
    }
  }

  const rewind = ({ id }: { id: string }) => {
    armed.delete(id)
    rewound.add(id)
  }
  scope.add(
    moments.on('starting', ({ id, bus, afresh }) => {
      if (bus === 'main' && (afresh || rewound.has(id))) armed.add(id)
      else armed.delete(id)
    }),
  )
  scope.add(moments.on('ended', rewind))
  scope.add(moments.on('stopped', rewind))
  scope.add(
    moments.on('sounding', ({ id, bus, from }) => {
      if (!armed.delete(id) || bus !== 'main') return
      rewound.delete(id)
      // Cards that start together are confirmed one after the other: a task later all of them are there.
      if (sounding.push({ id, from }) === 1) stopTimer = env.timer(0, deliver)
    }),
  )
}
