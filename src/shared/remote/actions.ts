import { cleanAssistantName, isAssistantId } from '../stage/assistant'
import { isNoticeDuration, normalizeNoticeSender, noticeTextToSend } from '../stage/notice'
import { isRecord } from '../values'
import type { RemoteAction, RemoteActionType, RemoteState } from './records'
import { MAX_CUE_TEXT } from './text-cues'

/** The largest command that is read at all. */
export const MAX_ACTION_BYTES = 262_144

const CHANGED_SHOW = '电脑已切换演出，请刷新后重试'
const LOST_TRACK = '曲目已不存在，请刷新列表'

type Given = Record<string, unknown>
type Fields<Type extends RemoteActionType> = Omit<RemoteAction<Type>, 'id' | 'type'>

/** Keeps what a command of this type may say, or refuses it in the words that its phone hears. */
const FIELDS: { readonly [Type in RemoteActionType]: (given: Given, state: RemoteState) => Fields<Type> } = {
  play: (given, state) => ({
    ...sameShow(given, state),
    ...(given.trackId !== undefined && { trackId: listedTrack(given, state) }),
  }),
  pause: () => ({}),
  stop: () => ({}),
  stopEsc: () => ({}),
  next: sameShow,
  previous: sameShow,
  select: (given, state) => ({ ...sameShow(given, state), trackId: listedTrack(given, state) }),
  project: ({ projectId }, { showLocked, projects }) => {
    if (showLocked) throw new Error('演出已锁定，请先在电脑解锁')
    return { projectId: listed(projectId, projects, '演出已不存在，请刷新列表') }
  },
  clearPlayed: ({ projectId }, state) => ({ projectId: activeShow(projectId, state) }),
  seek: ({ value, trackId }, { duration, tracks }) => ({
    value: within(value, duration),
    // A card that the list lacks plays all the same.
    ...(tracks.some(({ id }) => id === trackId) && { trackId: String(trackId) }),
  }),
  volume: ({ value }) => ({ value: within(value, 1) }),
  editTextCue: (given, state) => {
    if (state.showLocked || !state.canEditTextCues) {
      throw new Error('当前状态不允许编辑文字卡，请在电脑上解锁或退出跟随')
    }
    const { text, baseText } = given
    const projectId = activeShow(given.projectId, state)
    const trackId = listed(given.trackId, state.textCues, '文字卡已不存在，请刷新后重试')
    if (!isCueText(text) || !isCueText(baseText)) throw new Error('文字内容无效或超过 20,000 字')
    return { projectId, trackId, text, baseText }
  },
  'notice-send': (given, state) => {
    requireNotices(state)
    const { durationMs } = given
    const text = noticeTextToSend(typeof given.text === 'string' ? given.text : '')
    if (!isNoticeDuration(durationMs)) throw new Error('无效的通知显示时长')
    const senderName = normalizeNoticeSender(given.senderName)
    return { text, durationMs, ...(senderName && { senderName }) }
  },
  'notice-clear': (_, state) => {
    requireNotices(state)
    return {}
  },
  'stage-assistant-ack': ({ deliveryId, clientId, name }, { stageAssistant }) => {
    const delivery = stageAssistant?.cue
    if (!delivery) throw new Error('当前没有待确认的提示，请等待电脑发送')
    if (deliveryId !== delivery.deliveryId) throw new Error('提示已更新，请阅读当前提示后再确认')
    const cleanName = typeof name === 'string' && name.length <= 32 ? cleanAssistantName(name) : ''
    if (!isAssistantId(clientId) || cleanName === '') throw new Error('请填写 1 至 32 字的台助称呼')
    return { deliveryId: delivery.deliveryId, clientId, name: cleanName }
  },
}

export const ACTIONS: ReadonlySet<string> = new Set(Object.keys(FIELDS))

/** Judges a phone's command by the player's present state. The answer holds nothing that its type doesn't need. */
export function validateAction(value: unknown, state: RemoteState): RemoteAction {
  if (!isRecord(value) || !isActionType(value.type) || !isActionId(value.id)) throw new Error('控制指令无效')
  const { id, type } = value
  return { id, type, ...FIELDS[type](value, state) } as RemoteAction
}

const isActionType = (type: unknown): type is RemoteActionType => ACTIONS.has(type as string)

const isActionId = (id: unknown): id is string => typeof id === 'string' && /^[A-Za-z0-9_-]{8,96}$/.test(id)

const isOfType =
  (...types: RemoteActionType[]) =>
  (action: unknown): boolean =>
    isRecord(action) && types.includes(action.type as RemoteActionType)

export const isNoticeAction = isOfType('notice-send', 'notice-clear')
export const isStageAssistantAction = isOfType('stage-assistant-ack')

/** A command that names a show means what is open in it, and no other. */
function sameShow({ projectId }: Given, state: RemoteState): { projectId?: string } {
  if (projectId === undefined) return {}
  if (projectId !== state.projectId) throw new Error(CHANGED_SHOW)
  return { projectId: state.projectId }
}

function activeShow(projectId: unknown, state: RemoteState): string {
  if (state.projectId === '' || projectId !== state.projectId) throw new Error(CHANGED_SHOW)
  return state.projectId
}

function listed(id: unknown, entries: readonly { readonly id: string }[], refusal: string): string {
  const entry = entries.find((candidate) => candidate.id === id)
  if (!entry) throw new Error(refusal)
  return entry.id
}

const listedTrack = ({ trackId }: Given, { tracks }: RemoteState) => listed(trackId, tracks, LOST_TRACK)

function within(value: unknown, high: number): number {
  if (typeof value !== 'number' || !(value >= 0 && value <= high)) throw new Error('控制数值超出范围')
  return value
}

const isCueText = (text: unknown): text is string => typeof text === 'string' && text.length <= MAX_CUE_TEXT

function requireNotices({ canSendNotice }: RemoteState): void {
  if (!canSendNotice) throw new Error('当前电脑暂不支持发送通知，请更新客户端或从主机操作')
}
