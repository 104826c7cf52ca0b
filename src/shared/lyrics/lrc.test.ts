import { describe, expect, it } from 'vitest'
import { textHash } from './content-id'
import { parseLrc } from './lrc'

const linesOf = (...rows: string[]) =>
  parseLrc(rows.join('\r\n')).lines.map(({ time, text, words }) =>
    words ? [time, text, words.map((word) => `${word.time} ${word.text}`)] : [time, text],
  )

describe('the lines of an LRC file', () => {
  it.each<[string, string[], unknown[]]>([
    [
      'every form of a stamp',
      ['[00:12.5]a', '[00:13:50]b', '[00:14.05]c', '[0:05]d', '[1000:00.123]e'],
      [
        [5, 'd'],
        [12.5, 'a'],
        [13.5, 'b'],
        [14.05, 'c'],
        [60000.123, 'e'],
      ],
    ],
    ['what only looks like one', ['[00:5]a', '[00:60]b', '[al:Album]', 'text', '[00:01]c'], [[1, 'c']]],
    [
      'several stamps',
      ['[00:20] [00:10]Chorus'],
      [
        [10, 'Chorus'],
        [20, 'Chorus'],
      ],
    ],
    ['a stamp behind the text', ['[00:10]Hello [00:20]'], [[10, 'Hello [00:20]']]],
    [
      'pauses',
      ['[00:01]a', '[00:02]'],
      [
        [1, 'a'],
        [2, ''],
      ],
    ],
    [
      'the file’s own offset, wherever it stands',
      ['[00:10]a', '[Offset : +500]', '[offset:500ms]', '[offset:200000]'],
      [[9.5, 'a']],
    ],
    [
      'a verse and its translation',
      ['[00:01]晴天', '[00:01.000]Sunny', '[00:01]Sunny'],
      [[1, '晴天 · Sunny · Sunny']],
    ],
    [
      'timed words, at each of the line’s stamps',
      ['[00:01.00][00:11]<00:01.00>Hel<00:01.50>lo <00:02>you '],
      [
        [1, 'Hello you', ['1 Hel', '1.5 lo ', '2 you']],
        [11, 'Hello you', ['11 Hel', '11.5 lo ', '12 you']],
      ],
    ],
    ['words before the first word stamp', ['[00:01] A <00:02>B'], [[1, 'A B', ['1 A ', '2 B']]]],
    ['words that go back in time', ['[00:01]<00:02>Hel<00:01.5>lo'], [[1, 'Hello']]],
    ['a damaged word stamp', ['[00:01]<00:01>Hel<1:xx>lo'], [[1, 'Hello']]],
    ['the same words twice', ['[00:01]<00:01>A', '[00:01]<00:01>A'], [[1, 'A', ['1 A']]]],
    ['the same text with other words', ['[00:01]<00:01>A', '[00:01]A'], [[1, 'A']]],
  ])('%s', (_, rows, expected) => {
    expect(linesOf(...rows)).toEqual(expected)
  })

  it('are of any length that a show can use, and no longer', () => {
    const many = (count: number, text: string) =>
      Array.from({ length: count }, (_, at) => `[${at}:00]${text}`).join('\n')
    const stamps = '[00:01]'.repeat(1999)
    expect(parseLrc(many(1000, 'x'.repeat(65))).lines).toHaveLength(1000)
    for (const [text, message] of [
      [many(1000, 'x'.repeat(66)), '歌词内容过长，请精简后重试'],
      [`[00:01]${'x'.repeat(513)}`, '单句歌词过长，请将长段文字拆分为多句'],
      [`[00:01]${'x'.repeat(300)}\n[00:01]${'y'.repeat(300)}`, '同一时间的歌词文字过长'],
      [`[00:01]a\n${stamps}a\n[00:02]b`, '单份歌词最多支持 2000 句'],
      ['[1440:01]a', '歌词时间超过 24 小时'],
      ['[1440:00]a\n[offset:-1]', '歌词时间或内容无效，请检查 LRC 文件'],
      ['歌'.repeat(350000), '歌词文件超过 1 MB'],
      ['[ti:Song]\n[00:01]\n[00:02] ', '未找到带时间标记的歌词，请导入有效的 LRC 文件'],
    ] as const) {
      expect(() => parseLrc(text)).toThrow(message)
    }
  })

  it('are read in a moment, however the file was made', () => {
    const hostile = [
      `[00:01]${'<00:01> '.repeat(130000)}`,
      `[00:01]${'<1:'.repeat(340000)}`,
      `[ti:${'] '.repeat(500000)}x`,
      '[00:01] '.repeat(130000),
    ]
    const before = performance.now()
    for (const text of hostile) expect(() => parseLrc(text)).toThrow()
    expect(performance.now() - before).toBeLessThan(5000)
  })
})

describe('the identifier', () => {
  it('is the same on every computer', () => {
    expect(textHash('abc')).toBe('1a47e90b997b3013')
    expect(parseLrc('[ar:Artist]\n[ti:Song]\n[00:01.50]<00:01.50>Hel<00:02>lo', '/a/Song.lrc')).toEqual({
      version: 1,
      id: `lrc-${textHash(
        '{"fileName":"Song.lrc","artist":"Artist","title":"Song","lines":[{"time":1.5,"text":"Hello","words":[{"time":1.5,"text":"Hel"},{"time":2,"text":"lo"}]}]}',
      )}`,
      fileName: 'Song.lrc',
      artist: 'Artist',
      title: 'Song',
      lines: [
        {
          time: 1.5,
          text: 'Hello',
          words: [
            { time: 1.5, text: 'Hel' },
            { time: 2, text: 'lo' },
          ],
        },
      ],
      offsetMs: 0,
    })
  })

  it('also names what the last cleaning drops', () => {
    const { id, lines, title } = parseLrc('[ti:\u202a]\n[00:01]<00:01>Hel<00:03>lo\n[00:02]b', 'a.lrc')
    expect([title, lines]).toEqual([
      undefined,
      [
        { time: 1, text: 'Hello' },
        { time: 2, text: 'b' },
      ],
    ])
    expect(id).toBe(
      `lrc-${textHash('{"fileName":"a.lrc","title":"","lines":[{"time":1,"text":"Hello","words":[{"time":1,"text":"Hel"},{"time":3,"text":"lo"}]},{"time":2,"text":"b"}]}')}`,
    )
  })
})
