import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { english } from './dictionary'

const placeholders = (text: string) => (text.match(/\{\d+\}/g) ?? []).sort()

test('each English text has the placeholders of its source', () => {
  const wrong = [...english].filter(([key, value]) => `${placeholders(key)}` !== `${placeholders(value)}`)
  expect(wrong).toEqual([])
})

test('no source text stands in the file twice', () => {
  const keys = readFileSync(new URL('locale-en.json', import.meta.url), 'utf8').match(
    /^ {2}"(?:[^"\\]|\\.)*":/gm,
  )
  expect(keys?.filter((key, at) => keys.indexOf(key) !== at)).toEqual([])
})

/** The first argument of every call of `t` in a source file. */
function* translated(source: string): Generator<string> {
  for (const { index } of source.matchAll(/(?<![\w.$])t\(/g)) {
    const rest = source.slice(index + 2)
    let depth = 0
    for (const { 0: token, index: at } of rest.matchAll(/'(?:[^'\\]|\\.)*'|[()[\]{},]/g)) {
      if ('([{'.includes(token)) depth += 1
      else if (depth === 0 && /^[),]$/.test(token)) {
        yield rest.slice(0, at)
        break
      } else if (')]}'.includes(token)) depth -= 1
    }
  }
}

test('every literal text that is translated has its English', () => {
  const missing = new Set<string>()
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
  for (const file of files.filter((name) => /(?<!\.test)\.tsx?$/.test(name))) {
    for (const argument of translated(readFileSync(`src/${file}`, 'utf8'))) {
      for (const [, text] of argument.matchAll(/'((?:[^'\\]|\\.)*[\u3400-\u9fff](?:[^'\\]|\\.)*)'/g)) {
        const read = text!.replace(/\\n/g, '\n').replace(/\\(.)/g, '$1')
        if (!english.has(read)) missing.add(`${text} (${file})`)
      }
    }
  }
  expect([...missing]).toEqual([])
})
