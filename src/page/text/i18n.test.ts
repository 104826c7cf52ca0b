import { afterEach, describe, expect, test } from 'vitest'
import { setUiPreferences } from '../preferences/store'
import { defaultName, t, translate } from './i18n'

afterEach(() => setUiPreferences({ locale: 'zh' }))

const refused = (message: string) => `Error invoking remote method 'state:save': Error: ${message}`

test.each([
  ['语言', 'Language'],
  ['歌词服务限流，30 秒后继续', 'The lyrics service is busy. Resuming in 30 seconds.'],
  ['歌词服务限流，1 秒后继续', 'The lyrics service is busy. Resuming in 1 second.'],
  ['已删除 1 项异常素材', 'Deleted 1 invalid media item'],
  ['1 份歌词未导入：a', '1 lyric file was not imported: a'],
  [
    '确认删除演出“晚会”中的 2 项异常素材吗？此操作不可撤销。',
    'Delete 2 invalid media items from show “晚会”? This cannot be undone.',
  ],
  // A name may be a word of the interface.
  ['已删除“暂停”', 'Deleted “暂停”.'],
  [
    '"暂停"播放失败：素材 8 秒内没有响应',
    '“暂停”: Playback failed: the file did not respond within 8 seconds',
  ],
  [
    '2 首音乐未能开始播放（暂停、语言）。请检查音频输出和素材状态后重试。',
    '2 tracks could not start (暂停、语言). Check the audio output and media, then try again.',
  ],
  // The longer template wins, although its last placeholder holds nothing.
  [
    '已将 12 首的素材响度统一到 -14 LUFS；排除 0 首。',
    'Media loudness of 12 tracks leveled to -14 LUFS; 0 excluded. ',
  ],
  [refused('语言'), 'Language'],
  [refused('歌词服务限流，30 秒后继续'), 'The lyrics service is busy. Resuming in 30 seconds.'],
  ['⌘⇧回车', '⌘⇧Enter'],
  ['Ctrl + 空格', 'Ctrl + Space'],
  ['READY 2', 'READY 2'],
  ['没有条目的文字', '没有条目的文字'],
])('in English %j reads %j', (text, expected) => {
  expect(translate(text, 'en')).toBe(expected)
})

test.each([
  ['Language', '语言'],
  [refused('Language'), '语言'],
  ['3 selected', '已选 3 项'],
  ['Deleted “Pause”.', '已删除“Pause”'],
  ['No entry for this', 'No entry for this'],
])('in Chinese %j reads %j', (text, expected) => {
  expect(translate(text, 'zh')).toBe(expected)
})

describe('with values', () => {
  test('a missing value is empty, and names are never read as placeholders or patterns', () => {
    expect(translate('{0} 首', 'zh', [])).toBe(' 首')
    expect(translate('{0} 首', 'en', [])).toBe(' tracks')
    const names = ['{1}', '$&']
    expect(translate('确认删除演出“{0}”中的 {1} 项异常素材吗？此操作不可撤销。', 'en', names)).toBe(
      'Delete $& invalid media items from show “{1}”? This cannot be undone.',
    )
  })
})

test('the language is read at each call; only built-in names are translated', () => {
  expect(t('语言')).toBe('语言')
  setUiPreferences({ locale: 'en' })
  expect(t('语言')).toBe('Language')
  expect(defaultName('开场音乐')).toBe('Opening')
  expect(defaultName('语言')).toBe('语言')
})
