import type { DesktopBridge } from '#shared/bridge/table'
import { failureText } from '#shared/text/failure-text'
import { validOutputId } from '#shared/timecode/output-id'
import type { OutputRoad, RoadOptions } from './road'

/** MIDI timecode of the program beside the player, which has a clock of its own. */
export async function openProgramRoad(
  { player, config, scope, fail, offset: first }: RoadOptions,
  mtc: NonNullable<DesktopBridge['ombrixProMtc']>,
): Promise<OutputRoad> {
  const { outputMidiId: outputId, fps } = config
  if (!validOutputId(outputId, player.platform)) {
    throw new Error('MTC 输出接口已更新，请刷新设备后重新选择 USB MIDI 输出。')
  }
  /** One session has one start timecode. */
  let session: { readonly id: string; readonly offset: number; isNew: boolean } | null = null
  let wanted: number | null = null
  let switching: Promise<void> | null = null
  /** A session can fail before its start is answered. */
  const failures = new Map<string, string>()

  const failed = (message: string) => fail(`时间码输出失败：${message}`)
  const end = (id: string) => mtc.stop(id).catch(() => {})
  scope.add(
    mtc.onError(({ session: id, error }) => {
      if (id === session?.id) failed(error)
      else failures.set(id, error)
    }),
  )
  scope.add(() => {
    if (session) void end(session.id)
    session = null
  })

  const isRight = () => (session?.offset ?? null) === wanted
  async function switchSession(): Promise<void> {
    while (!scope.ended && !isRight()) {
      const old = session
      session = null
      if (old) await mtc.stop(old.id)
      const offset = wanted
      if (offset === null || scope.ended) continue
      const { session: id } = await mtc.start({ outputId, fps, offset })
      const failure = failures.get(id)
      if (failure) throw new Error(failure)
      if (scope.ended || wanted !== offset) await end(id)
      else session = { id, offset, isNew: true }
    }
    failures.clear()
  }
  function follow(offset: number | null): Promise<void> {
    wanted = offset
    if (!switching && !isRight()) {
      switching = switchSession()
        .catch((error) => failed(failureText(error)))
        .finally(() => {
          switching = null
        })
    }
    return switching ?? Promise.resolve()
  }

  await follow(first)
  return {
    step({ policy, trackId, position, running, locate, outputLatencySeconds }) {
      void follow(policy.enabled ? policy.offset : null)
      if (!session || switching || !policy.enabled) return
      mtc.transport(session.id, {
        trackId,
        position,
        playing: running,
        playbackRate: 1,
        locate: locate || session.isNew,
        outputLatencySeconds,
      })
      session.isNew = false
    },
    switching: () => switching !== null,
  }
}
