import { allowedAudio } from '#shared/media/formats'
import { UNCATEGORIZED } from '#shared/show/order/order'
import type { Category } from '#shared/show/records'
import { uniqueName } from '#shared/text/unique-name'

/** White space and the characters that only steer how text is laid out. */
const INVISIBLE = /[\s\u200b-\u200f\u202a-\u202e\u2060-\u206f\ufeff]/gu

function hasVisibleText(value: unknown): value is string {
  return typeof value === 'string' && value.replace(INVISIBLE, '') !== ''
}

/** A card's title, made from its file's name without the one audio extension at its end. */
export function importedTrackTitle(fileName: string, fallbackName = 'Audio'): string {
  const stem = allowedAudio(fileName) ? fileName.slice(0, fileName.lastIndexOf('.')) : fileName
  return [stem, fileName, fallbackName].find(hasVisibleText) ?? 'Audio'
}

/** A saved title is kept as it is; one without visible text is made again. */
export function restoredTrackTitle(title: unknown, fileName: string): string {
  return hasVisibleText(title) ? title : importedTrackTitle(fileName)
}

/** The name of a dropped folder, as the show's newest category bears it. */
export function uniqueImportedCategoryName(folder: string, categories: readonly Category[]): string {
  return uniqueName(
    folder.trim() || UNCATEGORIZED,
    categories.map(({ name }) => name),
  )
}
