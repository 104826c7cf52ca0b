import { cutText } from '../text/cut'
import { isRecord } from '../values'
import { DEFAULT_PHRASE_TEXTS } from './default-phrases'

export const PHRASE_KINDS = ['resource', 'action'] as const
/** People and equipment, or stage directions. */
export type PhraseKind = (typeof PHRASE_KINDS)[number]

export interface Phrase {
  readonly id: string
  readonly text: string
  readonly kind: PhraseKind
}

/** The operator's own words for notes: one library for each computer. */
export interface CueQuickPhrasesState {
  readonly phrases: readonly Phrase[]
  /** The panel shows no phrases. */
  readonly collapsed: boolean
}

/** A missing field stays as it is. */
export type CueQuickPhrasesPatch = Partial<CueQuickPhrasesState>

export type CueQuickPhrasesResult =
  { readonly ok: true; readonly state: CueQuickPhrasesState } | { readonly ok: false; readonly error: string }

/** As it is stored. */
export interface CueQuickPhrasesDocument extends CueQuickPhrasesState {
  readonly version: 1
}

export const MAX_PHRASES = 32
/** Of one phrase, in characters as a reader counts them. */
const MAX_TEXT_CHARACTERS = 20
export const MAX_STORAGE_BYTES = 16384
/** Of a phrase before it is cleaned, in UTF-16 units. */
const MAX_RAW_TEXT = 1024
/** Stored entries that are looked at. */
const MAX_ENTRIES = 256

export const DEFAULT_CUE_QUICK_PHRASES: readonly Phrase[] = PHRASE_KINDS.flatMap((kind) =>
  DEFAULT_PHRASE_TEXTS[kind].map((text, at) => ({ id: `${kind}-${at + 1}`, text, kind })),
)

/** A copy that nobody can change, with the fields of a library alone. */
function freezeState({ phrases, collapsed }: CueQuickPhrasesState): CueQuickPhrasesState {
  return Object.freeze({
    phrases: Object.freeze(phrases.map(({ id, text, kind }) => Object.freeze({ id, text, kind }))),
    collapsed,
  })
}

export const DEFAULT_STATE = freezeState({ phrases: DEFAULT_CUE_QUICK_PHRASES, collapsed: false })

const isKind = (value: unknown): value is PhraseKind => PHRASE_KINDS.some((kind) => kind === value)
const isId = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(value)

/** One line without blanks around it. */
const clean = (text: string): string =>
  text
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
    .replace(/[\u0000-\u001f\u007f\s]+/g, ' ')
    .trim()
    .normalize('NFC')

/** The first characters of a phrase, as many as it can have. */
export const cutPhrase = (text: string): string => Array.from(text).slice(0, MAX_TEXT_CHARACTERS).join('')

/** The library after a change, or why it can't be. */
export function validateCueQuickPhrasePatch(
  patch: unknown,
  current: CueQuickPhrasesState = DEFAULT_STATE,
): CueQuickPhrasesResult {
  const refuse = (error: string) => ({ ok: false, error }) as const
  const known = (field: string) => field === 'phrases' || field === 'collapsed'
  if (!isRecord(patch) || !Object.keys(patch).every(known)) return refuse('词库数据无效，请重新编辑。')
  const collapsed = 'collapsed' in patch ? patch.collapsed : current.collapsed
  if (typeof collapsed !== 'boolean') return refuse('折叠设置无效。')
  if (!('phrases' in patch)) return { ok: true, state: freezeState({ phrases: current.phrases, collapsed }) }

  const { phrases } = patch
  if (!Array.isArray(phrases)) return refuse('词条列表无效。')
  if (phrases.length > MAX_PHRASES) return refuse('最多保存 32 个快捷词条。')
  const ids = new Set<string>()
  const texts = new Set<string>()
  const accepted: Phrase[] = []
  for (const phrase of phrases as unknown[]) {
    if (!isRecord(phrase) || !isId(phrase.id) || ids.has(phrase.id)) {
      return refuse('词条标识无效或重复，请重新添加。')
    }
    if (!isKind(phrase.kind)) return refuse('词条分类无效。')
    if (typeof phrase.text !== 'string' || phrase.text.length > MAX_RAW_TEXT) {
      return refuse('每个快捷词条最多 20 个字符。')
    }
    const text = clean(phrase.text)
    if (text === '') return refuse('词条不能为空，请填写或删除空词条。')
    if (text !== cutPhrase(text)) return refuse('每个快捷词条最多 20 个字符。')
    if (texts.has(text.toLowerCase())) return refuse('词条重复，请修改或删除重复项。')
    ids.add(phrase.id)
    texts.add(text.toLowerCase())
    accepted.push({ id: phrase.id, text, kind: phrase.kind })
  }
  return { ok: true, state: freezeState({ phrases: accepted, collapsed }) }
}

export function isCueQuickPhraseDocument(
  value: unknown,
): value is Record<string, unknown> & { phrases: unknown[] } {
  return isRecord(value) && value.version === 1 && Array.isArray(value.phrases)
}

/** The library of any stored value: what is of no use in it is left out, and the rest repaired. */
export function normalizeCueQuickPhraseDocument(value: unknown): CueQuickPhrasesState {
  if (!isCueQuickPhraseDocument(value)) return DEFAULT_STATE
  const ids = new Set<string>()
  const texts = new Set<string>()
  const phrases: Phrase[] = []
  for (const [at, entry] of value.phrases.slice(0, MAX_ENTRIES).entries()) {
    if (phrases.length === MAX_PHRASES) break
    if (!isRecord(entry) || !isKind(entry.kind) || typeof entry.text !== 'string') continue
    // Cutting can leave a blank at the end, with which no later save would accept the phrase.
    const text = clean(cutPhrase(clean(cutText(entry.text, MAX_RAW_TEXT))))
    if (text === '' || texts.has(text.toLowerCase())) continue
    const id = isId(entry.id) && !ids.has(entry.id) ? entry.id : freeId(at, ids)
    ids.add(id)
    texts.add(text.toLowerCase())
    phrases.push({ id, text, kind: entry.kind })
  }
  const unusable = phrases.length === 0 && value.phrases.length > 0
  return freezeState({
    phrases: unusable ? DEFAULT_CUE_QUICK_PHRASES : phrases,
    collapsed: value.collapsed === true,
  })
}

function freeId(at: number, taken: ReadonlySet<string>): string {
  const id = `recovered-${at}`
  if (!taken.has(id)) return id
  let count = 1
  while (taken.has(`${id}-${count}`)) count += 1
  return `${id}-${count}`
}
