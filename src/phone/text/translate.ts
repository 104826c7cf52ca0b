import { DEFAULT_NAMES } from '#shared/text/default-names'
import { fill, type TextValue } from '#shared/text/fill'

export type Language = 'zh' | 'en'

/** Gives a Chinese source text in the reader's language; one without an entry stands as it is. */
export type Translate = (text: string, ...values: TextValue[]) => string

export function translator(
  dictionary: Readonly<Record<string, string>>,
  language: () => Language,
): Translate {
  const english = new Map(Object.entries(dictionary))
  return (text, ...values) => fill((language() === 'en' && english.get(text)) || text, values)
}

/** The name of a show or category: the built-in ones are translated, all others stand as typed. */
export const defaultName = (name: string, t: Translate): string => (DEFAULT_NAMES.has(name) ? t(name) : name)

/**
 * Remembers the Chinese texts of a page's markup, and answers how to write them anew. "data-t" names what of an
 * element is translated: its "text", and attributes.
 */
export function markupTexts(root: ParentNode): (translate: Translate) => void {
  const places = Array.from(root.querySelectorAll<HTMLElement>('[data-t]')).flatMap((element) =>
    element.dataset.t!.split(' ').map((place) => {
      const write = (text: string) => {
        if (place === 'text') element.textContent = text
        else element.setAttribute(place, text)
      }
      return { source: (place === 'text' ? element.textContent : element.getAttribute(place)) ?? '', write }
    }),
  )
  return (translate) => {
    for (const { source, write } of places) write(translate(source))
  }
}
