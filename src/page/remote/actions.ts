import type { RemoteAction } from '#shared/remote/records'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import { remoteTextCuePatch } from '../editing/text/remote-text'
import type { Tap } from '../player/hands/overtaking'
import type { Player } from '../player/player'
import type { Stage } from '../stage/stage'
import { t } from '../text/i18n'

const OTHER_SHOW = '演出列表已切换，请刷新后重试'
const OTHER_CARD = '播放曲目已变化，未调整进度'
const OVERTAKEN = '其他人刚刚操作了播放，本指令未执行'
const NOT_STARTED = '播放未开始，请查看电脑上的提示'

/**
 * Carries out what a phone asks, as the operator would. Refusals are thrown in Chinese: the phone's page translates
 * them, whatever language this window speaks.
 */
export function createRemoteActions(player: Player, stage: Pick<Stage, 'assistant' | 'notice'>) {
  const { env, store, library, derived, guards, moments, ops } = player

  function requireActiveShow({ projectId }: { readonly projectId?: string }): void {
    if (projectId !== undefined && projectId !== store.get().activeProjectId) throw new Error(OTHER_SHOW)
  }

  /** The card that is named, else the selected one, else the one that plays: music of the active show. */
  function target(trackId: string | undefined): AudioTrack | undefined {
    const { selected } = derived.readSelection()
    const ids = trackId === undefined ? [selected?.id, store.get().playingId] : [trackId]
    const cards = ids.map((id) => library.activeProject()?.tracks.find((track) => track.id === id))
    return cards.find((card): card is AudioTrack => card !== undefined && isAudioTrack(card))
  }

  const isHeard = (id: string) =>
    ops.readDecks().some((deck) => deck.id === id && deck.phase !== 'silent' && deck.stop === null)

  async function play(trackId: string | undefined, { isOvertaken }: Tap): Promise<void> {
    const card = target(trackId)
    if (!card || !ops.canPlay(card)) throw new Error('请先选择一首 READY 曲目')
    if (isOvertaken && !isHeard(card.id)) throw new Error(OVERTAKEN)
    const refusal = guards.start(card, 'request', 'phone')
    if (refusal) throw new Error(refusal.message ?? NOT_STARTED)
    if (trackId !== undefined) ops.selectTrack(card, 'replace', 'phone')
    // A start would begin with a silence, even for a card that sounds already. One that is about to be replaced needs it.
    const isReplaced = ops.readDecks().some(({ bus, phase }) => bus === 'main' && phase === 'starting')
    if (isHeard(card.id) && !isReplaced) return
    let reason = NOT_STARTED
    const stopHearing = moments.on('command', ({ kind, cards }) => {
      if (kind !== 'start' || cards.some(({ id }) => id !== card.id)) reason = OVERTAKEN
    })
    await ops.playCue(card, { by: 'phone', restart: false }).finally(stopHearing)
    if (!isHeard(card.id)) throw new Error(reason)
  }

  /** What the operator has started since the tap isn't what was to be paused. A stop means whatever sounds. */
  function pause({ isOvertaken }: Tap): void {
    if (isOvertaken && ops.readDecks().some(({ id }) => isHeard(id))) throw new Error(OVERTAKEN)
    ops.pauseAll('phone')
  }

  async function navigate(direction: 1 | -1, tap: Tap): Promise<void> {
    const refusal = await ops.navigateTrack(direction, 'phone', tap)
    const reason = tap.isOvertaken ? OVERTAKEN : '播放未开始，请查看电脑上的提示；再次操作会重试此曲目'
    if (refusal) throw new Error(refusal.message ?? reason)
  }

  function chooseShow(id: string): void {
    if (!library.project(id)) throw new Error('演出项目已不存在，请刷新列表')
    if (id === store.get().activeProjectId) return
    if (store.get().showLocked) throw new Error('演出锁已开启，解锁后才能切换演出项目')
    void ops.chooseProject(id)
  }

  async function seek(seconds: number, trackId: string | undefined): Promise<void> {
    const primary = library.track(store.get().playingId)
    // A marker's card that plays on alone leads nothing, and the transport shows it.
    const playing = primary ?? derived.hall()
    if (!playing || !(primary || derived.transport().track?.id === playing.id)) {
      throw new Error('请先播放一首曲目')
    }
    if (trackId !== undefined && trackId !== playing.id) throw new Error(OTHER_CARD)
    ops.seekTo(seconds / Math.max(0.001, playing.duration), primary ? 'main' : 'display', 'phone')
    // Its answer brings the new position along, and a sounding card gets there a moment later.
    const isSeeking = () => ops.readDecks().some((deck) => deck.id === playing.id && deck.seeking)
    for (let look = 0; look < 20 && isSeeking(); look += 1) {
      await new Promise<void>((resolve) => env.timer(50, resolve))
    }
  }

  return async (action: RemoteAction, tap: Tap): Promise<void> => {
    const refusal = guards.remote(action.type, 'phone')
    if (refusal) throw new Error(refusal.message ?? '指令执行失败')
    switch (action.type) {
      case 'stage-assistant-ack':
        stage.assistant.acknowledge(action)
        return
      case 'stop':
        return ops.requestStopAll('phone')
      case 'stopEsc':
        return ops.requestEscapeStopAll('phone')
      case 'notice-send':
        stage.notice.send(action.text, action.durationMs, action.senderName ?? t('手机遥控'))
        return
      case 'notice-clear':
        return stage.notice.clear()
      case 'editTextCue':
        requireActiveShow(action)
        return ops.patchTrack(action.trackId, remoteTextCuePatch(library.track(action.trackId), action))
      case 'project':
        return chooseShow(action.projectId)
      case 'clearPlayed':
        requireActiveShow(action)
        return ops.resetPlayedTracks()
      case 'select': {
        requireActiveShow(action)
        const card = target(action.trackId)
        if (!card) throw new Error('曲目已不存在')
        return ops.selectTrack(card, 'replace', 'phone')
      }
      case 'volume':
        return ops.changeVolume(action.value * 100)
      case 'next':
      case 'previous':
        requireActiveShow(action)
        return navigate(action.type === 'next' ? 1 : -1, tap)
      case 'pause':
        return pause(tap)
      case 'seek':
        return seek(action.value, action.trackId)
      case 'play':
        requireActiveShow(action)
        return play(action.trackId, tap)
    }
  }
}
