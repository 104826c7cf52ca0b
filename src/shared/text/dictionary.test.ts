/*
 * Holds the English dictionary against its own placeholders, against its JSON files as they are
 * written, and against the Chinese texts of the sources. For the last check a script is parsed and
 * its literals are collected, while an HTML page is split at its tags and quotes. Each text with a
 * Chinese character then needs a key or an entry in `EXCEPTIONS`. Keys and texts are compared
 * without the numbers of their placeholders. Paths begin with "src", so the tests have to run from
 * the folder that holds it.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { parseSync } from 'vite'
import { expect, test } from 'vitest'
import { english } from './dictionary'

/**
 * Sorted, because a translation may change the order: "{1} of {0}" and "{0}: {1}" both give {0},
 * {1}. Repeats stay, so a placeholder that stands twice in the source has to stand twice in the
 * English.
 */
const placeholders = (text: string) => (text.match(/\{\d+\}/g) ?? []).sort()

test('each English text has the placeholders of its source', () => {
  // Compared as joined strings, since two arrays are never equal by identity.
  const wrong = [...english].filter(([key, value]) => `${placeholders(key)}` !== `${placeholders(value)}`)
  expect(wrong).toEqual([])
})

test('every file of the dictionary is read, and no source text stands in them twice', () => {
  const folder = new URL('english/', import.meta.url)
  // The keys come from the raw text, because JSON.parse keeps only the last of two equal keys and
  // would hide the repeat. The pattern finds a key only at the start of a line behind exactly two
  // spaces. Parsing the key by itself resolves its escapes, so that it equals the key in the map.
  const keys = readdirSync(folder).flatMap((name) =>
    Array.from(
      readFileSync(new URL(name, folder), 'utf8').matchAll(/^ {2}("(?:[^"\\]|\\.)*"):/gm),
      ([, key]) => JSON.parse(key!),
    ),
  )
  expect(keys.filter((key, at) => keys.indexOf(key) !== at)).toEqual([])
  // The keys of a file that lies in the folder but is not joined into the map show up here.
  expect(keys.filter((key) => !english.has(key))).toEqual([])
})

/** Chinese that no English window shows, or that has its English elsewhere. */
const EXCEPTIONS: { files: RegExp; texts?: readonly string[]; reason: string }[] = [
  { files: /^page\/sheet\//, reason: 'The sheet of all controls is never shipped.' },
  { files: /\/testing\//, reason: 'Tools of tests are neither.' },
  { files: /^desktop\/windows\/exit-confirmation\.ts$/, reason: 'Both languages stand side by side.' },
  {
    files: /^page\/library\/cards\/card-state\.ts$/,
    texts: ['调', '启', '就'],
    reason: 'Their English stands beside them.',
  },
  { files: /^shared\/editing\/default-phrases\.ts$/, reason: 'Written into notes, whatever the language.' },
  { files: /^shared\/text\/product\.ts$/, reason: 'Names, and the description in the document’s head.' },
  {
    files: /^page\/settings\/appearance\//,
    texts: ['Language / 语言'],
    reason: 'Found by those who read only one.',
  },
  {
    files: /^shared\/show\/text-content\.ts$/,
    texts: ['新提示卡', '新节目单'],
    reason: 'Recognised, never shown.',
  },
  {
    files: /^shared\/lyrics\/lrc\.ts$/,
    texts: ['歌词.lrc'],
    reason: 'A file name that identifiers are made of.',
  },
  {
    files: /^desktop\/songs\/(phones\/|inbox\/(receive|room)|problem|transfer-pacer)/,
    reason: 'Only phones read it, and they read Chinese.',
  },
  { files: /^phone\/songs\//, reason: 'The page for songs speaks Chinese only.' },
  { files: /^phone\/.*\.html$/, texts: ['中文'], reason: 'Found by those who read only one.' },
  {
    files: /^(phone\/common\/notices\/composer|page\/remote\/actions)\.ts$/,
    texts: ['手机遥控'],
    reason: 'The name under which a notice is sent.',
  },
  { files: /^shared\/online\/developer-layout\.ts$/, reason: 'Words of published texts.' },
  {
    files: /^page\/(audio\/outputs\/devices|player\/starting\/start)\.ts$/,
    texts: ['（系统默认）', '播放失败：{}: {}', '"{}"需要再次点击才能播放（浏览器自动播放限制）'],
    reason: 'Translated piece by piece.',
  },
  {
    files: /^desktop\/media\/store\/left-overs\.ts$/,
    texts: ['-专业处理.wav'],
    reason: 'The end of a file name.',
  },
  {
    files: /^desktop\/project-storage\/records\.ts$/,
    texts: ['工程文件', '资料-', '.迁移中-'],
    reason: 'Names of folders, the same in every language.',
  },
]

/**
 * A template in the code knows no numbers: `${a}: ${b}` is collected as "{}: {}", and the key
 * "{0}: {1}" has to become the same to be found.
 */
const withEmptyPlaceholders = (text: string) => text.replace(/\{\d+\}/g, '{}')

/** Every literal text of a source file; "{}" stands for what a template puts in. */
function literalsOf(file: string): string[] {
  const texts: string[] = []
  const visit = (node: unknown) => {
    // The walk meets strings, numbers and null among the values of a node; arrays are objects too
    // and are walked by their entries.
    if (typeof node !== 'object' || node === null) return
    const { type, value, quasis } = node as { type?: string; value?: unknown; quasis?: Quasi[] }
    // Trimmed, as text between JSX tags brings its line breaks and indentation along. Chinese in
    // comments doesn't count, because only literals, JSX text and templates are collected.
    if ((type === 'Literal' || type === 'JSXText') && typeof value === 'string') texts.push(value.trim())
    if (type === 'TemplateLiteral') texts.push(quasis!.map((quasi) => quasi.value.cooked).join('{}'))
    else Object.values(node).forEach(visit)
  }
  visit(parseSync(file, readFileSync(`src/${file}`, 'utf8')).program)
  return texts
}
interface Quasi {
  value: { cooked: string }
}

/** Texts and attributes of a document. */
const markupTextsOf = (file: string) =>
  Array.from(readFileSync(`src/${file}`, 'utf8').matchAll(/[^<>"]+/g), ([text]) => text.trim())

/**
 * Separators become "/" first, since Windows gives backslashes and the patterns for files are
 * written with "/".
 */
const filesWithTexts = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .map((name) => name.replaceAll('\\', '/'))
  .filter((name) => /(?<!\.test)\.tsx?$|^phone\/.*\.html$/.test(name))
const isOfPhones = (file: string) => file.startsWith('phone/')
/** Whoever refuses a phone's command writes Chinese, which the phone itself translates. */
const canReachPhones = (file: string) =>
  (/^(shared|desktop|page)\/remote\/.*\.ts$/.test(file) && !STAYS_ON_COMPUTER.test(file)) ||
  [
    'page/player/order/navigation.ts',
    'page/editing/text/remote-text.ts',
    'page/effects/pitch/preparation.ts',
    'page/player/shows/data-move.ts',
    'page/media/card-checks.ts',
    'page/media/playable-audio.ts',
    'page/media/browser-probe.ts',
    'page/media/byte-stream.ts',
    'page/media/wav-waveform.ts',
    'page/player/shows/restored-checks.ts',
    'page/packages/packages.ts',
  ].includes(file) ||
  /^desktop\/media\/(checks|copies|flac)\//.test(file)
/** What is wrong with the service itself is told in its panel. */
const STAYS_ON_COMPUTER = /\/(relay\/.*|bridge|credentials|open-port|pages|remote|service)\.ts$/

/** Phones have English of their own, but for what only they hear. */
const phoneTexts = readdirSync('src/phone/text')
  .filter((name) => name.endsWith('.json'))
  .map((name) => `src/phone/text/${name}`)
  .concat('src/shared/text/english/phone.json', 'src/shared/text/english/checks.json')
  .flatMap((path) => Object.keys(JSON.parse(readFileSync(path, 'utf8'))))

// The groups overlap: a file that can reach phones is also one of the window's, so its texts need
// a key in both sets.
test.each([
  {
    readers: 'the window',
    keys: [...english.keys()],
    files: filesWithTexts.filter((file) => !isOfPhones(file)),
  },
  { readers: 'phones', keys: phoneTexts, files: filesWithTexts.filter(isOfPhones) },
  { readers: 'phones that are refused', keys: phoneTexts, files: filesWithTexts.filter(canReachPhones) },
])('every Chinese text of the sources has its English for $readers', ({ keys, files }) => {
  const known = new Set(keys.map(withEmptyPlaceholders))
  const isTranslated = (text: string) => known.has(withEmptyPlaceholders(text))
  const missing = files.flatMap((file) => {
    const excepted = EXCEPTIONS.filter(({ files }) => files.test(file))
    // An exception without `texts` excuses the whole file. One with `texts` excuses only exact
    // matches, written as they are collected, with "{}" for what a template puts in.
    const isExcepted = (text: string) => excepted.some(({ texts }) => texts?.includes(text) ?? true)
    return (file.endsWith('.html') ? markupTextsOf : literalsOf)(file)
      .filter((text) => /[\u3400-\u9fff]/.test(text) && !isTranslated(text) && !isExcepted(text))
      .map((text) => `${text} (${file})`)
  })
  // Compared with an empty list instead of counted, so that a failure names each text and its
  // file.
  expect(missing).toEqual([])
})
