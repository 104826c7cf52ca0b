import type { Locale } from '#shared/preferences/ui-preferences'
import { DEFAULT_NAMES } from '#shared/text/default-names'
import { english } from '#shared/text/dictionary'
import { fill, type TextValue } from '#shared/text/fill'
import { refusalMessage } from '#shared/text/refusal-prefix'
import { getUiPreferences } from '../preferences/store'

/** Of two sources with the same English, the later one wins on the way back. */
const chinese: ReadonlyMap<string, string> = new Map([...english].map(([source, text]) => [text, source]))

interface Template {
  pattern: RegExp
  value: string
  /** The placeholders of the key, in the order in which they occur. */
  slots: { number: number; isName: boolean }[]
}

const PLACEHOLDER = /\{(\d+)\}/g
/** What stands between two of these was named by somebody, be it a word of the interface or not. */
const NAME_MARKS = ['""', '“”', '‘’', '「」', '『』', '《》', '（）']

const isBetweenMarks = (before: string, after: string) =>
  NAME_MARKS.some(([open, close]) => before.endsWith(open!) && after.startsWith(close!))

function templatesOf(pairs: ReadonlyMap<string, string>): Template[] {
  return [...pairs]
    .filter(([key]) => key.search(PLACEHOLDER) >= 0)
    .sort(([a], [b]) => b.length - a.length)
    .map(([key, value]) => {
      // Splitting by a pattern with a group puts the placeholder numbers at the odd places.
      const pieces = key.split(PLACEHOLDER)
      const literal = (piece: string) => piece.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
      return {
        pattern: new RegExp(
          `^${pieces.map((piece, at) => (at % 2 ? '([\\s\\S]*?)' : literal(piece))).join('')}$`,
        ),
        value,
        slots: pieces.flatMap((piece, at) =>
          at % 2 ? { number: Number(piece), isName: isBetweenMarks(pieces[at - 1]!, pieces[at + 1]!) } : [],
        ),
      }
    })
}

const tables = {
  en: { exact: english, templates: templatesOf(english) },
  zh: { exact: chinese, templates: templatesOf(chinese) },
}

const CHINESE_CHARACTER = /[\u3400-\u9fff]/
const CHORD_LABEL = /^((?:⌘|⌥|⇧|Ctrl \+ |Alt \+ |Shift \+ )+)(回车|空格|媒体上一首|媒体下一首)$/
const MAX_DEPTH = 3

/**
 * Translates a text into the given language. Without values the text may also be a message from the
 * desktop side: filled in already, in either language, or behind the prefix of a refused request.
 */
export function translate(text: string, locale: Locale, values?: readonly TextValue[], depth = 0): string {
  if (values) return fill((locale === 'en' && english.get(text)) || text, values)
  if (text === '' || depth > MAX_DEPTH) return text

  const refused = refusalMessage(text)
  if (refused !== null) return translate(refused, locale, undefined, depth + 1)

  const { exact, templates } = tables[locale]
  const entry = exact.get(text)
  if (entry !== undefined) return entry
  if (CHINESE_CHARACTER.test(text) === (locale === 'zh')) return text

  if (locale === 'en') {
    const chord = CHORD_LABEL.exec(text)
    if (chord) return chord[1]! + english.get(chord[2]!)
  }

  for (const { pattern, value, slots } of templates) {
    const match = pattern.exec(text)
    if (!match) continue
    const pieces: string[] = []
    slots.forEach(({ number, isName }, at) => {
      const piece = match[at + 1]!
      pieces[number] = isName ? piece : translate(piece, locale, undefined, depth + 1)
    })
    return fill(value, pieces)
  }
  return text
}

/** A text of the interface in the operator's language. Names that the operator typed never pass through here. */
export function t(text: string, values?: readonly TextValue[]): string {
  return translate(text, getUiPreferences().locale, values)
}

/** The name of a show or category: the built-in ones are translated for display, all others stand as typed. */
export function defaultName(name: string): string {
  return DEFAULT_NAMES.has(name) ? t(name) : name
}
