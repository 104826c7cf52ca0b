import type { Stop } from '#shared/scope'
import type { NavigationScope } from '#shared/show/order/navigation'
import { stageAssistantNotesAfter } from '#shared/stage/assistant'
import { remoteTextCues } from '#shared/stage/text-cues'
import { failureText } from '#shared/text/failure-text'
import type { Player } from '../../player/player'
import type { StageAssistantStore } from './delivery'

/** Cards that start together are heard one after the other; how long those that are heard wait for the rest. */
const WAIT_MS = 2000
const LOOK_AGAIN_MS = 50

interface Heard {
  readonly id: string
  readonly from: NavigationScope | undefined
  readonly order: number
}

/**
 * Sends the notes behind a song when it starts: once for each start, and once for a group. Going on after a
 * pause, a seek or a gap in the network is no start.
 */
export function sendWithMusic(player: Player, store: StageAssistantStore): void {
  const { env, moments, library, following, ops, scope } = player
  /** Cards that were started and aren't heard yet, with the number of their start. */
  const armed = new Map<string, number>()
  let starts = 0
  /** Cards that were put back to their beginning: whatever starts them next is a start. */
  const rewound = new Set<string>()
  let heard: Heard[] = []
  let stopTimer: Stop = () => {}
  scope.add(() => stopTimer())

  const isOneLate = () => ops.readDecks().some(({ id, phase }) => phase === 'starting' && armed.has(id))

  function deliver(waited = 0): void {
    if (waited < WAIT_MS && isOneLate()) {
      stopTimer = env.timer(LOOK_AGAIN_MS, () => deliver(waited + LOOK_AGAIN_MS))
      return
    }
    const started = heard
      .filter(({ id }) => ops.readPlaybackSession(id)?.sounding)
      .sort((a, b) => a.order - b.order)
    heard = []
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
      if (bus === 'main' && (afresh || rewound.has(id))) armed.set(id, starts++)
      else armed.delete(id)
    }),
  )
  scope.add(moments.on('ended', rewind))
  scope.add(moments.on('stopped', rewind))
  scope.add(
    moments.on('sounding', ({ id, bus, from }) => {
      const order = armed.get(id)
      armed.delete(id)
      // The leading computer sends them.
      if (order === undefined || bus !== 'main' || following.on.get()) return
      rewound.delete(id)
      if (heard.push({ id, from, order }) === 1) stopTimer = env.timer(0, deliver)
    }),
  )
}
