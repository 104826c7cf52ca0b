import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

test('a dialog that opens makes no card of a large show work out its styles again', () => {
  const sheets = readdirSync('src/page', { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.css'),
  )
  // One rule for any element after any other makes the browser look at everything behind a new one.
  const costly = sheets.filter((name) => /\*\s*[+~]\s*\*/.test(readFileSync(`src/page/${name}`, 'utf8')))
  expect(costly).toEqual([])
})
