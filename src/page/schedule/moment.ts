import { getUiPreferences } from '../preferences/store'

/** A date with its time, written as the language of the interface has it. */
export const momentText = (at: number) =>
  new Date(at).toLocaleString(getUiPreferences().locale === 'en' ? 'en-US' : 'zh-CN')
