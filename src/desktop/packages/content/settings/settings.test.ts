/*
 * Follows the settings of a show package from one computer to another. buildShowExport chooses the
 * sections, encodeShowSettings splits them into a core and an extension, and decodeShowSettings
 * puts the two together again for given shows. validateShowSettings is the strict counterpart of
 * that lenient reading, and the selection functions describe the sections, take them out of shows
 * and point them at imported ones. The cases share the show `evening` and small builders whose
 * patch is laid over valid values, so a case spells out only what matters to it.
 */
import { expect, test } from 'vitest'
import { normalizeOutputFx } from '#shared/audio/output-fx'
import type { GeneralSettings, PortableShowSettings } from '#shared/packages/settings'
import type { ScheduleRule } from '#shared/schedule/records'
import type { AudioTrack, Project } from '#shared/show/records'
import { category, note, show, song } from '#shared/testing/cards'
import { buildShowExport, type ExportSources } from '../build'
import {
  describeSettings,
  importedShowSettings,
  showsWithSections,
  validateSectionSelection,
} from '../selection'
import { encodeShowSettings, SETTINGS_EXTENSION } from './core'
import { normalizeGeneral } from './general'
import { decodeShowSettings } from './read-supported'
import { validateShowSettings } from './validate'

/**
 * Card a stands in category one and card b in two; rules are valid or not by this placing.
 */
const evening = show([song('a', { categoryId: 'one' }), song('b', { categoryId: 'two' }), note('n')])
const rule = (id: string, patch: Partial<ScheduleRule> = {}): ScheduleRule => ({
  ...{ id, title: id, enabled: true, time: '19:30:00', repeat: 'daily', weekdays: [1], date: '' },
  ...{ projectId: 'show', trackId: 'a', mode: 'single', priority: 5, categoryId: 'one', conflict: 'skip' },
  ...patch,
})
const build = (sources: Partial<ExportSources> = {}) =>
  buildShowExport({ projects: [evening], outputFx: null, schedule: null, ...sources })
/**
 * A patch is completed by the normaliser, so a case may name a single preference and still hand
 * over whole general settings.
 */
const general = (patch: { [K in keyof GeneralSettings]?: Partial<GeneralSettings[K]> | number }) =>
  normalizeGeneral(patch)

/** What the settings of a manifest are on the other computer. */
const read = (core: unknown, extension?: unknown, projects: readonly Project[] = [evening]) =>
  decodeShowSettings(core, { [SETTINGS_EXTENSION]: extension }, projects)

test('an export carries what is in use, and all of it arrives', () => {
  const measured = show([song('a', { categoryId: 'one', loudnessGainDb: 2 })])
  const { settings } = build({
    projects: [measured],
    general: general({ uiPreferences: { theme: 'graphite' }, shortcuts: { play: '' }, columns: 5 }),
    outputFx: { enabled: true, tube: { mix: 36 }, eq: { bands: { low: { type: 'highpass' } } } },
    schedule: {
      enabled: true,
      rules: [
        rule('daily', { categoryId: '' }),
        rule('holiday', { repeat: 'holiday', validUntil: '2027-01-01' }),
        rule('foreign', { projectId: 'other' }),
        rule('moved', { categoryId: 'two' }),
        rule('nowhere', { mode: 'loop', trackId: '', categoryId: '' }),
      ],
    },
  })
  // The empty category of `daily` is filled in from its card a. The other three have no target:
  // `foreign` names another show, `moved` claims category two for a card that stands in one, and
  // `nowhere` loops without naming a category.
  expect(settings?.schedule?.rules.map(({ id, categoryId }) => [id, categoryId])).toEqual([
    ['daily', 'one'],
    ['holiday', 'one'],
  ])
  // The way through JSON drops undefined members, as writing to a file would, so the comparison is
  // with what can really arrive.
  const { settings: core, extension } = JSON.parse(JSON.stringify(encodeShowSettings(settings, [measured])))
  expect(read(core, extension, [measured])).toEqual(settings)

  // A release that reads the core alone must not run a rule without its limits, nor be without a key.
  expect(core.general).toMatchObject({ uiPreferences: { theme: 'dark' }, shortcuts: { play: 'Enter' } })
  expect(core.general.uiPreferences).not.toHaveProperty('loudnessEnabled')
  expect(core.outputFx).not.toHaveProperty('tube')
  // Two rules were exported; the one with validUntil would lose its end date in the core and
  // travels in the extension.
  expect(core.schedule.rules).toHaveLength(1)
})

test('what is off or untouched stays at home', () => {
  // General settings are exported even if the sources name none, but effects that nobody enabled
  // are not, whatever their tube says.
  expect(Object.keys(build({ outputFx: { tube: { mix: 36 } } }).settings!)).toEqual(['version', 'general'])
  expect(build({ outputFx: { enabled: true } }).settings?.outputFx).not.toHaveProperty('tube')
  // With loudness switched off, the measured values leave the card too: card a must equal one that
  // was never measured.
  const { projects, settings } = build({
    projects: [show([song('a', { loudnessGainDb: 2, loudnessLufs: -20 })])],
    general: general({ uiPreferences: { loudnessEnabled: false } }),
  })
  expect(projects[0]!.tracks).toEqual([song('a')])
  expect(settings).not.toHaveProperty('loudness')
})

test('a section of which an older release could use nothing is in the extension alone', () => {
  const { settings } = build({ schedule: { enabled: true, rules: [rule('a', { repeat: 'workday' })] } })
  const { settings: core, extension } = encodeShowSettings(settings, [evening])
  // The only rule can't stand in the core, and validateShowSettings refuses a schedule without
  // rules, so the section is missing as a whole instead of being empty.
  expect(core).not.toHaveProperty('schedule')
  expect(read(core, extension)?.schedule?.rules).toHaveLength(1)
})

/**
 * Complete settings as the normalisers leave them. Expectations spread these, so they name only
 * the values that differ.
 */
const usual = normalizeGeneral({})
const fx = normalizeOutputFx({ enabled: true })
/**
 * These readers wrap one section in a core of version 1 without an extension; undefined means that
 * the section was dropped.
 */
const readGeneral = (section: object) => read({ version: 1, general: section })?.general
const readFx = (section: object) => read({ version: 1, outputFx: section })?.outputFx
const readRules = (...rules: unknown[]) =>
  read({ version: 1, schedule: { enabled: true, rules } })?.schedule?.rules.map(({ id }) => id)

test('of the settings of a later release only what is unknown gets lost', () => {
  const preferences = { theme: 'rock', duckingPercent: 150, future: 1, footerShortcuts: { midi: true, x: 1 } }
  const { uiPreferences } = usual
  // Values fall back one by one: duckingPercent 150, uiScale 105 and the shortcut '+' end as in
  // `usual`, while columns 4 and the midi flag survive. An unknown theme becomes graphite, and the
  // unknown members vanish.
  expect(
    readGeneral({ uiPreferences: preferences, uiScale: 105, columns: 4, shortcuts: { play: '+' } }),
  ).toEqual({
    ...usual,
    columns: 4,
    uiPreferences: {
      ...uiPreferences,
      theme: 'graphite',
      footerShortcuts: { ...uiPreferences.footerShortcuts, midi: true },
    },
  })
  // A section is dropped as a whole if it has a later version of its own or holds nothing known;
  // it doesn't turn into defaults.
  expect(readGeneral({ version: 2, columns: 4 })).toBeUndefined()
  expect(readGeneral({ future: 1 })).toBeUndefined()

  const { tube: _, ...old } = fx
  // An effect is taken or left as a unit: the frequency of 30000 leaves all of eq as in `fx`, its
  // `low: 3` included, while the compressor keeps ratio 4. A tube of version 2 is left out, not
  // replaced by a default one.
  expect(
    readFx({
      ...{ enabled: true, compressor: { ratio: 4 }, tube: { version: 2, mix: 50 }, delay: {} },
      eq: { low: 3, bands: { low: { frequency: 30_000 } } },
    }),
  ).toEqual({ ...old, compressor: { ...fx.compressor, ratio: 4 } })
  expect(readFx({ tube: { mix: 50 } })?.tube).toEqual({ ...fx.tube, mix: 50 })

  const later = { ...rule('later'), version: 2 }
  const known = { ...rule('known'), future: 1 }
  const gone = rule('gone', { trackId: 'gone' })
  // An unknown member costs a rule only that member, but a later version, a missing card, a value
  // that is no record or a priority of 11 costs the rule. Of two rules with one identifier neither
  // is kept.
  expect(
    readRules(known, later, gone, rule('twice'), rule('twice'), 7, rule('odd', { priority: 11 })),
  ).toEqual(['known'])
  // Too many rules cost the whole section, not just the surplus.
  expect(readRules(...Array.from({ length: 129 }, (_, at) => rule(`${at}`)))).toBeUndefined()
  // No card of `evening` is measured, so the loudness section has nothing to refer to.
  expect(read({ version: 1, loudness: { version: 1 } })).toBeUndefined()
  expect(read({ version: 2, general: { columns: 4 } })).toBeUndefined()
})

test('an extension in a later format leaves the core; one that is too large ends the reading', () => {
  const core = { version: 1, general: { columns: 4 } }
  // This is 129 KiB, 1024 bytes above MAX_SETTINGS_BYTES before any JSON is put around it.
  const long = 'x'.repeat(132_096)
  // The version decides before the size: the same long text is ignored in version 2 and throws in
  // version 1.
  expect(read(core, { version: 2, long })?.general?.columns).toBe(4)
  expect(() => read(core, { version: 1, long })).toThrow('扩展设置大小')
  expect(() => read({ ...core, long })).toThrow('便携设置大小')
})

// Here faults throw that reading would repair or skip. Each fragment spans a label and the words
// after it, which tells the checks apart: an extra member fails the comparison with the normaliser
// (定时计划格式), a missing card the later one with filterSchedule (定时计划目标).
test.each<[string, object]>([
  ['便携设置包含无效字段', { monitor: {} }],
  ['便携设置版本或大小无效', { version: 2 }],
  ['通用设置格式或数值无效', { general: { ...usual, columns: 9 } }],
  ['输出效果器设置', { outputFx: { ...fx, eq: { ...fx.eq, low: 13 } } }],
  ['定时计划格式', { schedule: { enabled: true, rules: [{ ...rule('a'), extra: 1 }] } }],
  ['定时计划目标', { schedule: { enabled: true, rules: [rule('a', { trackId: 'gone' })] } }],
  ['定时计划为空', { schedule: { enabled: true, rules: [] } }],
  ['统一响度缺少曲目设置', { loudness: { version: 1 } }],
])('settings are refused with %s', (message, patch) => {
  expect(() => validateShowSettings({ version: 1, ...patch }, [evening])).toThrow(message)
})

test('a cut filter keeps the q of earlier releases, within its limits', () => {
  const withQ = (q: number) => {
    const { low, ...bands } = fx.eq.bands
    const cut = { ...low, type: 'highpass', q }
    return { version: 1, outputFx: { ...fx, eq: { ...fx.eq, bands: { low: cut, ...bands } } } }
  }
  // No shows are needed, since effects are not held against any.
  expect(() => validateShowSettings(withQ(2), [])).not.toThrow()
  expect(() => validateShowSettings(withQ(20), [])).toThrow('输出效果器设置')
})

const measured = (id: string, patch: Partial<AudioTrack> = {}) => song(id, { loudnessGainDb: 1, ...patch })
/**
 * The card plays a rendered copy, and originalMediaId names the sound to go back to.
 */
const rendered = (id: string, patch: Partial<AudioTrack> = {}) =>
  song(id, { mediaId: 'copy', originalMediaId: 'source', loudnessTargetLufs: -16, waveform: [1], ...patch })

test('the sections say what they have for which show, and only those can be chosen', () => {
  const projects = [show([measured('a'), measured('b')], { id: 'x' }), evening]
  const settings: PortableShowSettings = {
    version: 1,
    outputFx: fx,
    schedule: { enabled: true, rules: [rule('a'), rule('b')] },
  }
  // Loudness is no member of these settings: it is found from the two measured cards of the first
  // show. The rules count for the second show, which they point at.
  const { sections, availableSections } = describeSettings({ projects, settings })
  expect(availableSections).toEqual(['outputFx', 'loudness', 'schedule'])
  expect(sections[0]!.summary).toContain('电子管')
  expect(sections[1]).toMatchObject({ projectIndices: [0], projectCounts: [{ index: 0, count: 2 }] })
  expect(sections[1]!.summary).toBe('2 首曲目的响度测量与统一设置')
  expect(sections[2]).toMatchObject({ projectIndices: [1], projectCounts: [{ index: 1, count: 2 }] })
  expect(validateSectionSelection(['schedule'], { projects, settings })).toEqual(new Set(['schedule']))
  // Refused are a section that isn't available, a repeated one, and anything that is no list.
  for (const chosen of [['general'], ['outputFx', 'outputFx'], 'outputFx', null]) {
    expect(() => validateSectionSelection(chosen, { projects, settings })).toThrow('请选择此版本支持')
  }
})

test('without its loudness a card plays what it played before', () => {
  // The empty set chooses no section, so loudness has to be taken out of the card.
  const without = (card: AudioTrack) => showsWithSections([show([card])], new Set())[0]!.tracks[0]
  expect(without(measured('a'))).toEqual(song('a'))
  // An undefined src overrides any that `song` gives, and toEqual treats it as missing: the
  // address of the copy must not outlive the copy.
  expect(without(rendered('a'))).toEqual({ ...song('a', { mediaId: 'source' }), src: undefined })
  expect(() => without(rendered('a', { originalMediaId: undefined }))).toThrow('缺少还原响度')
  expect(() => without(rendered('a', { pitchSemitones: 3 }))).toThrow('变调音频')
  // The card for which removal throws is announced beforehand by a warning on its section.
  const [section] = describeSettings({ projects: [show([rendered('a', { pitchSemitones: 3 })])] }).sections
  expect(section!.warning).toContain('无法单独还原')
})

test('an imported schedule starts the imported cards, under identifiers of its own', () => {
  // Cards and categories stand in the order of `evening`, because remapSchedule finds counterparts
  // by position: a at 0 becomes A, category two at 1 becomes Two.
  const imported = show([song('A', { categoryId: 'One' }), song('B', { categoryId: 'Two' }), note('N')], {
    id: 'new',
    categories: [category('One'), category('Two')],
  })
  const rules = [
    rule('a'),
    rule('b', { mode: 'loop', trackId: '', categoryId: 'two' }),
    rule('c', { projectId: 'x' }),
  ]
  const apply = (sections: ('schedule' | 'general')[], schedule = { enabled: true, rules }) =>
    importedShowSettings({ version: 1, general: usual, schedule }, new Set(sections), {
      source: [evening],
      imported: [imported],
    })
  const { schedule, ...others } = apply(['schedule'])
  expect(others).toEqual({})
  expect(schedule?.rules).toMatchObject([
    { projectId: 'new', categoryId: 'One', trackId: 'A' },
    { projectId: 'new', categoryId: 'Two', trackId: '' },
  ])
  // Two imports of two rules give four identifiers, so importing a package again doesn't clash
  // with the first time.
  expect(new Set([...schedule!.rules, ...apply(['schedule']).schedule!.rules].map(({ id }) => id)).size).toBe(
    4,
  )
  // Only rule c is left, which points at no source show; the section then goes missing instead of
  // arriving without rules.
  expect(apply(['schedule'], { enabled: true, rules: rules.slice(2) })).toEqual({})
  expect(apply(['general'])).toEqual({ general: usual })
})
