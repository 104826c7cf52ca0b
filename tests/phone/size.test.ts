import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { buildFolder } from '../../tools/places.mjs'

const read = (name: string) => readFileSync(join(buildFolder, 'phone', name))

// Nothing is kept or packed on the way, and thirty phones may load a page in the same minute.
test.each(['index.html', 'monitor.html'])(
  '%s has less than 200 KB, with everything that it loads',
  (page) => {
    const html = read(page).toString()
    const loaded = new Set(
      Array.from(html.matchAll(/(?:src|href)="(?:\.\/)?([\w-]+\.\w+)"/g), ([, name]) => name!),
    )
    expect(loaded.size).toBeGreaterThan(8)
    const bytes = [...loaded].reduce((sum, name) => sum + read(name).length, html.length)
    expect(bytes).toBeLessThan(200_000)
  },
)

test.each(['remote.css', 'phone-monitor.css', 'songs/phone.css'])(
  '%s keeps iPhones that are turned on their side from enlarging its small letters',
  (styles) => expect(read(styles).toString()).toContain('-webkit-text-size-adjust'),
)
