/*
 * Decides whether settings may stand in a package, by comparison instead of separate rules:
 * general settings, effects and schedule are normalised and must come out deeply equal, so a value
 * that would be corrected or dropped is a fault. Schedule and loudness are also held against the
 * shows that go with them.
 */
import { isDeepStrictEqual } from 'node:util'
import { type PortableShowSettings, SECTIONS } from '#shared/packages/settings'
import { normalizeSchedule } from '#shared/schedule/document'
import type { Project } from '#shared/show/records'
import { isRecord } from '#shared/values'
import { t } from '../../../text/localization'
import { portableFx } from './effects'
import { normalizeGeneral } from './general'
import { countLoudness } from './loudness'
import { filterSchedule } from './schedule'

export const MAX_SETTINGS_BYTES = 128 * 1024

/**
 * Counts UTF-8 bytes, not characters: most Chinese characters take three.
 */
export const jsonBytes = (value: unknown): number => Buffer.byteLength(JSON.stringify(value))

function require(condition: boolean, message: string, label = ''): asserts condition {
  if (!condition) throw new Error(t(message, [t(label)]))
}

const SHAPE = '演出包中的{0}格式或数值无效'

/** Throws the first fault of settings that go with these shows. Every value must be as its normaliser leaves it. */
export function validateShowSettings(
  settings: unknown,
  projects: readonly Project[],
): asserts settings is PortableShowSettings | undefined {
  if (settings === undefined) return
  const known: readonly string[] = ['version', ...SECTIONS]
  const isPlain = isRecord(settings) && Object.keys(settings).every((name) => known.includes(name))
  require(isPlain, '演出包中的{0}包含无效字段', '便携设置')
  const { version, general, outputFx, schedule, loudness } = settings
  require(version === 1 && jsonBytes(settings) <= MAX_SETTINGS_BYTES, '演出包中的便携设置版本或大小无效')
  if (general !== undefined) {
    require(isDeepStrictEqual(general, normalizeGeneral(general)), SHAPE, '通用设置')
  }
  if (outputFx !== undefined) {
    // The tube may be missing, as in older settings, and is then left out of the comparison; one
    // that is given must be canonical.
    const { tube, ...rest } = portableFx(outputFx)
    const whole = isRecord(outputFx) && 'tube' in outputFx ? { ...rest, tube } : rest
    require(isDeepStrictEqual(outputFx, whole), SHAPE, '输出效果器设置')
  }
  if (schedule !== undefined) {
    const whole = normalizeSchedule(schedule)
    require(isDeepStrictEqual(schedule, whole), SHAPE, '定时计划')
    // filterSchedule also fills in the category, so a rule with an empty categoryId fails here
    // even if its card exists.
    require(isDeepStrictEqual(schedule, filterSchedule(whole, projects)), SHAPE, '定时计划目标')
    require(whole.rules.length > 0, '演出包中的定时计划为空')
  }
  if (loudness !== undefined) {
    // The section is a mere marker; the measured values are on the cards.
    require(isDeepStrictEqual(loudness, { version: 1 }), SHAPE, '统一响度设置')
    require(projects.some(countLoudness), '演出包中的统一响度缺少曲目设置')
  }
}
