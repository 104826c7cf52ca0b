import { afterEach, expect, test } from 'vitest'
import { setLocale, t } from './localization'

afterEach(() => setLocale('zh'))

test('texts follow the language, and placeholders are filled in both', async () => {
  expect(t('{0} 首', [3])).toBe('3 首')
  await setLocale('en')
  expect(t('{0} 首', [3])).toBe('3 tracks')
  expect(t('没有译文 {0}{1}', ['a'])).toBe('没有译文 a')
  await setLocale('EN')
  expect(t('语言')).toBe('语言')
})
