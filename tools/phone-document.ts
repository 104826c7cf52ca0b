import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import * as product from '../src/shared/text/product'
import { root } from './places.mjs'

const NAMES: Readonly<Record<string, string>> = product

/** What pages for phones have in common stands in files of its own, named from the phones' folder. */
const withIncludes = (page: string): string =>
  page.replace(/<!--#include (\S+) -->/g, (_, path: string) =>
    readFileSync(join(root, 'src/phone', path), 'utf8'),
  )

/** A page for phones as it is served: with the names of the product, and the drawings of the icons that it shows. */
export function phoneDocument(path: string, sprites: readonly string[]): string {
  const drawings = sprites.map((sprite) => readFileSync(sprite, 'utf8')).join('')
  const page = withIncludes(readFileSync(path, 'utf8')).replace(/%([A-Z_]+)%/g, (_, name: string) => {
    const text = NAMES[name]
    if (text === undefined) throw new Error(`${path} names %${name}%, which is no name of the product`)
    return text
  })
  const shown = new Set(Array.from(page.matchAll(/"#(icon-[\w-]+)"/g), ([, id]) => id!))
  const symbols = Array.from(shown, (id) => {
    const symbol = new RegExp(`<symbol id="${id}"[\\s\\S]*?</symbol>`).exec(drawings)?.[0]
    if (!symbol) throw new Error(`${path} shows ${id}, which nobody has drawn`)
    return symbol
  })
  return page
    .replace(/(<body[^>]*>)/, `$1<svg class="icons" aria-hidden="true">${symbols.join('')}</svg>`)
    .replace(/<!--.*?-->|(?<=\n)\s+/g, '')
}
