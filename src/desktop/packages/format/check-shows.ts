import { isMediaId } from '#shared/identifiers'
import { isCardColor, validTagLabel } from '#shared/show/card-fields'
import { isAllTrackSlot } from '#shared/show/cells/all-music-cells'
import { inRange, isFiniteNumber, isFlag, isText, oneOf } from '#shared/show/field-rules'
import { CHANNEL_MODES, type Project } from '#shared/show/records'
import { validNoteContent } from '#shared/show/text-content'
import { isRecord } from '#shared/values'
import { t } from '../../text/localization'

type Values = Readonly<Record<string, unknown>>

/** What a card may refer to, and what others have taken before it. */
interface Surroundings {
  /** Identifiers of the show's standby rooms. */
  readonly rooms: ReadonlySet<unknown>
  /** Identifiers of the cards before it, in all shows. */
  readonly cards: Set<unknown>
}

type Rule = readonly [message: string, accepts: (card: Values, around: Surroundings) => boolean]

const isName = (value: unknown) => isText(value) && value !== ''

/** In characters. A longer one stops the window wherever it is shown. */
const MAX_NAME = 1000
const TOO_LONG = '演出中有名称超过 1000 个字符，请缩短后重试'
const fits = (value: unknown) => !isText(value) || value.length <= MAX_NAME

/** A field that may be missing, and otherwise holds what it should. */
const optional = (field: string, accepts: (value: unknown) => boolean) => (card: Values) =>
  card[field] === undefined || accepts(card[field])

const all =
  (...rules: ((card: Values) => boolean)[]) =>
  (card: Values) =>
    rules.every((accepts) => accepts(card))

const isTextCard = ({ kind }: Values) => kind === 'note' || kind === 'program'

/** Takes an identifier; false when it is taken. */
function claim(taken: Set<unknown>, id: unknown): boolean {
  const isFree = !taken.has(id)
  taken.add(id)
  return isFree
}

/** The order counts: the first rule that a card breaks is the one that is told. */
const EVERY_CARD: readonly Rule[] = [
  ['演出包中的曲目设置无效', ({ id }) => isName(id)],
  [TOO_LONG, ({ title, note, fileName, programName }) => [title, note, fileName, programName].every(fits)],
  ['演出包中的卡片类型无效', optional('kind', oneOf(['audio', 'note', 'program']))],
  ['演出包中的卡片颜色无效', optional('cardColor', isCardColor)],
  ['演出包中的提示内容或文字样式无效', validNoteContent],
  [
    '演出包中的台助自动发送设置无效',
    (card) => optional('stageAssistantAutoSend', (value) => card.kind === 'note' && isFlag(value))(card),
  ],
  ['演出包中的标签标记无效', optional('tagLabel', validTagLabel)],
  ['演出包中的标签颜色无效', optional('tagColor', isCardColor)],
  ['演出包中的候场跳转设置无效', optional('jumpToStandby', isFlag)],
  [
    '演出包中的候场目标分类无效',
    (card, { rooms }) => optional('standbyCategoryId', (id) => rooms.has(id))(card),
  ],
  ['演出包包含重复的音乐曲目', ({ id }, { cards }) => claim(cards, id)],
  ['演出包中的全库卡片位置无效', optional('allSlot', isAllTrackSlot)],
]

const NEVER_IN_TEXT = [
  ...['mediaId', 'src', 'originalMediaId', 'originalSrc'],
  ...['quickPlayKey', 'channelMode', 'monitorOutput', 'standbyCategoryId'],
]

const TEXT_CARD: readonly Rule[] = [
  [
    '演出包中的提示卡设置无效',
    (card) =>
      isText(card.title) &&
      isText(card.categoryId) &&
      card.duration === 0 &&
      card.status === 'ready' &&
      card.fileName === '' &&
      card.format === '' &&
      NEVER_IN_TEXT.every((field) => card[field] === undefined),
  ],
]

const MUSIC_CARD: readonly Rule[] = [
  ['演出包中的曲目设置无效', ({ mediaId }) => isMediaId(mediaId)],
  [
    '演出包中的单曲音频参数无效',
    all(
      optional('playbackRate', inRange(0.5, 2)),
      optional('pitchSemitones', inRange(-12, 12)),
      optional('loudnessGainDb', inRange(-120, 60)),
    ),
  ],
  ['演出包中的智能双声道设置无效', optional('channelCopyEnabled', isFlag)],
  ['演出包中的监听标记无效', optional('monitorOutput', isFlag)],
  ['演出包中的声道模式无效', optional('channelMode', oneOf(CHANNEL_MODES))],
  ['演出包中的保持音调参数无效', optional('preservePitch', isFlag)],
  [
    '演出包中的响度测量无效',
    all(
      ...['loudnessLufs', 'loudnessTruePeakDb', 'loudnessTargetLufs', 'loudnessMeasuredAt'].map((field) =>
        optional(field, isFiniteNumber),
      ),
    ),
  ],
  ['演出包中的响度素材引用无效', optional('loudnessMeasurementMediaId', isMediaId)],
  ['演出包中的响度状态无效', optional('loudnessAnalysisStatus', oneOf(['measured', 'silent', 'error']))],
  ['演出包中的响度错误信息无效', optional('loudnessAnalysisError', isText)],
  ['演出包中的原始素材索引无效', optional('originalMediaId', isMediaId)],
]

function require(condition: boolean, message: string): asserts condition {
  if (!condition) throw new Error(t(message))
}

function checkCards(tracks: readonly unknown[], around: Surroundings): void {
  for (const card of tracks) {
    require(isRecord(card), '演出包中的曲目设置无效')
    for (const rules of [EVERY_CARD, isTextCard(card) ? TEXT_CARD : MUSIC_CARD]) {
      for (const [message, accepts] of rules) require(accepts(card, around), message)
    }
  }
}

/** Throws the message of the first fault in the shows of a package. Fields that it doesn't name may hold anything. */
export function checkShows(
  shows: unknown,
  { needIds, limit }: { needIds: boolean; limit: number },
): asserts shows is readonly Project[] {
  require(Array.isArray(shows) && shows.length > 0 && shows.length <= limit, '演出包中的项目清单无效')
  const ids = new Set<unknown>()
  const cards = new Set<unknown>()
  for (const show of shows) {
    const isWhole =
      isRecord(show) && isText(show.name) && Array.isArray(show.tracks) && Array.isArray(show.categories)
    require(isWhole, '演出包中的项目设置不完整')
    require(fits(show.name), TOO_LONG)
    const hasId = isName(show.id)
    require(hasId || !needIds, '演出包中的项目标识无效')
    require(!hasId || claim(ids, show.id), '演出包包含重复的演出项目')
    const categories = new Set<unknown>()
    const rooms = new Set<unknown>()
    for (const category of show.categories as unknown[]) {
      const isSound = isRecord(category) && isName(category.id) && isText(category.name)
      require(isSound, '演出包中的分类设置无效')
      require(fits(category.name), TOO_LONG)
      require(claim(categories, category.id), '演出包包含重复的音乐分类')
      require(optional('isStandby', isFlag)(category), '演出包中的候场分类设置无效')
      if (category.isStandby) rooms.add(category.id)
    }
    const primary = show.sequentialCategoryId ?? null
    require(primary === null || categories.has(primary), '演出包中的顺序播放分类无效')
    checkCards(show.tracks as unknown[], { rooms, cards })
  }
}
