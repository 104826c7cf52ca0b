import { remoteTextCues } from '#shared/stage/text-cues'
import { failureText } from '#shared/text/failure-text'
import type { Player } from '../player/player'
import type { Timecode } from '../timecode/timecode'
import { sendWithMusic } from './assistant/automatic'
import { StageAssistantStore } from './assistant/delivery'
import { createAssistantWindow } from './assistant/window'
import { createBoards } from './boards/board-list'
import { createMonitorSnapshot } from './boards/snapshot'
import { createDisplaySettings } from './display-settings'
import { MonitorNoticeStore } from './notice/notice-store'

export type Stage = ReturnType<typeof createStage>

interface Neighbours {
  readonly timecode: Pick<Timecode, 'running'>
  /** Lets phones in; false when they were in already. */
  letPhonesIn(): boolean
}

/** What everybody around the stage sees. */
export function createStage(player: Player, { letPhonesIn, timecode }: Neighbours) {
  const { env, library, ops } = player
  const assistant = new StageAssistantStore(env.wallClock)
  sendWithMusic(player, assistant)

  return {
    snapshot: createMonitorSnapshot(player, timecode),
    boards: createBoards(player),
    display: createDisplaySettings(player),
    notice: new MonitorNoticeStore(env),
    assistant,
    assistantWindow: createAssistantWindow(player),
    /** The notes among these cards, by hand. */
    sendStageAssistant(ids: readonly string[]): void {
      try {
        assistant.send(remoteTextCues(ids.flatMap((id) => library.track(id) ?? [])))
        if (letPhonesIn()) ops.notify('台助提示已准备，正在开启扫码连接')
      } catch (error) {
        ops.notify(failureText(error) || '台助提示发送失败，请重试', 'error')
      }
    },
  }
}
