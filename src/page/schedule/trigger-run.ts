import type { ScheduleRule } from '#shared/schedule/records'
import type { ScheduleAck, ScheduleTrigger } from '#shared/schedule/service'
import { createScheduleSnapshot, type ScheduleSnapshot, scheduleTrackSeconds } from '#shared/schedule/targets'
import { cueLabel } from '#shared/show/cards'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import { PLAYBACK_LIMIT_MESSAGE } from '../audio/capacity'
import { canBePlanned, endsSchedule, isForMain } from '../player/order/scheduled-run'
import type { Player } from '../player/player'
import { t } from '../text/i18n'

const EXPIRED = '指令已过期，未补播'
const UNAVAILABLE = '目标演出、分类或曲目不可用'
const ON_MONITOR = '目标曲目已分配监听通道或监听设置尚未就绪，本计划未启动'
const BUSY = '音频处理或导入导出进行中'
const MUSIC_PLAYS = '已有音乐播放，按计划跳过'
const OTHER_PREPARES = '已有更高或相同优先级计划正在准备'
const OVERTAKEN = '计划准备已取消或过期，未补播'
const TOO_LATE = '计划启动超时，已取消，未补播'
const REPLACED = '计划启动已取消或被替换'
const SILENT = '播放器未开始播放，请检查音频输出'

/** A plan is not carried out; its message is what the history says. */
class Declined extends Error {
  readonly status: 'skipped' | 'failed'

  constructor(message: string, status: Declined['status'] = 'skipped') {
    super(message)
    this.status = status
  }
}

/** Other music has its place, as the plans or somebody's hand wanted it: the hall misses nothing. */
class GaveWay extends Declined {}

/** One plan that is due. */
interface Attempt {
  readonly rule: ScheduleRule
  /** Nobody has taken its place, and its time hasn't passed. */
  wanted(): boolean
  isLate(): boolean
  /** Settles when its time has passed. */
  readonly expired: Promise<'late'>
  /** The card that holds a place for it. */
  cardId?: string
}

/** Decides whether a plan that has come due may start, and starts it. Every refusal is an answer with its reason. */
export function createTriggerRun(player: Player): (trigger: ScheduleTrigger) => Promise<ScheduleAck> {
  const { store, env, library, guards, moments, ops } = player
  /** The plan whose first card is being made ready. */
  let preparing: Attempt | null = null
  moments.on('command', (command) => {
    if (endsSchedule(command)) preparing = null
  })

  function membersOf(rule: ScheduleRule): ScheduleSnapshot {
    const { projects } = store.get()
    const canPlay = (track: AudioTrack) => canBePlanned({ ops }, track)
    const members = createScheduleSnapshot(
      rule,
      projects,
      (track) => canPlay(track) && isForMain(store.get(), track),
    )
    if (members) return members
    throw new Declined(createScheduleSnapshot(rule, projects, canPlay) ? ON_MONITOR : UNAVAILABLE)
  }

  /** Some cards may be refused now and others not, such as one whose copy in another key is being made. */
  function cardsToTry(rule: ScheduleRule): readonly string[] {
    const { trackIds } = membersOf(rule)
    const refusalOf = (id: string) => guards.start(library.track(id)!, 'request', 'schedule')
    const free = trackIds.filter((id) => !refusalOf(id))
    if (free.length === 0) throw new Declined(refusalOf(trackIds[0]!)?.message ?? SILENT)
    return free
  }

  /**
   * Between plans their priority decides; about music that nobody has planned, the plan's own choice. A card that a plan
   * still makes ready is no music yet.
   */
  function giveWay({ priority, conflict }: ScheduleRule): void {
    const run = store.get().scheduledRun
    const sounds = ops.readDecks().some(({ id, phase }) => id === run?.currentId && phase !== 'silent')
    if (!run || !sounds) {
      if (conflict === 'skip' && ops.isMainOutputInUse(preparing?.cardId)) throw new GaveWay(MUSIC_PLAYS)
    } else if (priority <= run.priority) {
      const { title, priority: running } = run
      throw new GaveWay(`计划“${title}”正在播放（优先级 ${running}），本计划优先级 ${priority}，已跳过`)
    }
  }

  /** The card with its check behind it; null when it can't be played after all. */
  async function readyCard(id: string, attempt: Attempt): Promise<AudioTrack | null> {
    const candidate = library.track(id)
    const place = candidate && ops.reservePlaybackStart([candidate], ['main'])
    if (!candidate) return null
    if (!place) throw new Declined(PLAYBACK_LIMIT_MESSAGE)
    attempt.cardId = id
    try {
      if (ops.isRestoredResourcePending(id)) {
        await Promise.race([ops.prepareRestoredTracks([id]), attempt.expired])
      }
      if (attempt.isLate()) throw new Declined(OVERTAKEN)
      if (!place.isCurrent(id) || !attempt.wanted()) throw new GaveWay(OVERTAKEN)
      const track = library.track(id)
      if (!track || !isAudioTrack(track) || scheduleTrackSeconds(track) === null) return null
      const refusal = guards.start(track, 'waiting', 'schedule')
      if (refusal) throw new Declined(refusal.message ?? SILENT)
      giveWay(attempt.rule)
      return track
    } finally {
      place.release()
    }
  }

  /** True when it sounds; false when its file can't be played, and another card may. */
  async function sounds(track: AudioTrack, snapshot: ScheduleSnapshot, attempt: Attempt): Promise<boolean> {
    const { title, priority } = attempt.rule
    const run = { snapshot, currentId: track.id, priority, title: title || cueLabel(track) }
    const start = ops.startScheduledRun(run, () => !attempt.isLate())
    const outcome = await Promise.race([start, attempt.expired])
    if (outcome === 'sounding') return true
    if (attempt.isLate()) {
      if (store.get().scheduledRun === run) ops.stopMainForSchedule()
      throw new Declined(TOO_LATE)
    }
    if (!attempt.wanted()) throw new GaveWay(REPLACED)
    if (outcome !== 'broken') throw new Declined(SILENT, 'failed')
    return false
  }

  /** Answers what plays. */
  async function start(attempt: Attempt): Promise<string> {
    const { rule } = attempt
    const cards = cardsToTry(rule)
    if (guards.plans()) throw new Declined(BUSY)
    giveWay(rule)
    if (preparing && rule.priority <= preparing.rule.priority) throw new GaveWay(OTHER_PREPARES)
    preparing = attempt
    for (const id of cards) {
      const track = await readyCard(id, attempt)
      const snapshot = track && membersOf(rule)
      if (!track || !(await sounds(track, snapshot!, attempt))) continue
      const name = cueLabel(track)
      // In the operator's language already: a name is never translated.
      ops.notify(t('定时播放：{0}', [name]))
      return rule.mode === 'single' ? name : `分类计划已开始，共 ${snapshot!.trackIds.length} 首`
    }
    throw new Declined(SILENT, 'failed')
  }

  return async function runScheduledEvent({ rule, expiresAt }) {
    const isLate = () => env.wallClock() > expiresAt
    let forget = () => {}
    const expired = new Promise<'late'>((resolve) => {
      forget = env.timer(Math.max(0, expiresAt - env.wallClock()) + 1, () => resolve('late'))
    })
    const attempt: Attempt = { rule, expired, isLate, wanted: () => preparing === attempt && !isLate() }
    try {
      if (isLate()) throw new Declined(EXPIRED)
      return { status: 'played', message: await start(attempt) }
    } catch (reason) {
      if (!(reason instanceof Declined)) throw reason
      const { status, message } = reason
      // Where music was expected, somebody waits for it and doesn't look into the history.
      if (!(reason instanceof GaveWay)) {
        ops.notify(
          t('计划“{0}”未播放：{1}', [rule.title, t(message)]),
          status === 'failed' ? 'error' : 'info',
        )
      }
      return { status, message }
    } finally {
      forget()
      if (preparing === attempt) preparing = null
    }
  }
}
