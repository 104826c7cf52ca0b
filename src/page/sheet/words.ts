import { getUiPreferences } from '../preferences/store'

/** Texts of the sheet itself: it is never shipped, so they stay out of the dictionary. */
export const words = (chinese: string, english: string): string =>
  getUiPreferences().locale === 'en' ? english : chinese
