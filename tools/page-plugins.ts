import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename, dirname, join } from 'node:path'
import type { Plugin } from 'vite'
import { PRODUCT_DESCRIPTION, WINDOW_TITLE } from '../src/shared/text/product'

const require = createRequire(import.meta.url)
const packageFolder = (name: string) => dirname(require.resolve(`${name}/package.json`))

/** Title and description of the document, from the one module that spells the product's name. */
export function documentNames(): Plugin {
  return {
    name: 'document-names',
    transformIndexHtml: () => [
      { tag: 'title', children: WINDOW_TITLE, injectTo: 'head' },
      { tag: 'meta', attrs: { name: 'description', content: PRODUCT_DESCRIPTION }, injectTo: 'head' },
    ],
  }
}

interface Face {
  family: string
  file: string
  /** The package's file. */
  source: string
  range?: string
}

/** The slice that holds the commonest characters of the interface; it carries the address that is loaded early. */
const COMMON_SLICE = 'noto-sans-sc-118-wght-normal.woff2'

function chineseFaces(): Face[] {
  const folder = packageFolder('@fontsource-variable/noto-sans-sc')
  const rules = readFileSync(join(folder, 'index.css'), 'utf8').matchAll(
    /url\((\.\/files\/[^)]+\.woff2)\)[^}]*unicode-range:\s*([^;]+);/g,
  )
  return Array.from(rules, ([, path, range]) => {
    const file = basename(path!)
    return {
      family: 'Noto Sans SC',
      file: file === COMMON_SLICE ? 'NotoSansSC-Variable.woff2' : file,
      source: join(folder, path!),
      range,
    }
  })
}

function faces(): Face[] {
  return [
    {
      family: 'Inter',
      file: 'Inter-Variable.woff2',
      source: join(packageFolder('inter-ui'), 'variable/InterVariable.woff2'),
      range: 'U+0-2E7F',
    },
    {
      family: 'Geist Mono',
      file: 'GeistMono-Variable.woff2',
      source: join(
        packageFolder('@fontsource-variable/geist-mono'),
        'files/geist-mono-latin-wght-normal.woff2',
      ),
    },
    ...chineseFaces(),
  ]
}

/** A name in another typeface would change its width before one's eyes; it comes a moment later instead. */
const display = (family: string) => (family === 'Inter' ? 'block' : 'swap')

/**
 * Ships the typefaces under "/fonts/" with a style sheet "/fonts/fonts.css" that names them. The Chinese one
 * comes in slices, of which the browser fetches only those whose characters a page shows.
 */
export function fonts(): Plugin {
  return {
    name: 'fonts',
    transformIndexHtml: () => [
      { tag: 'link', attrs: { rel: 'stylesheet', href: '/fonts/fonts.css' }, injectTo: 'head' },
    ],
    generateBundle() {
      const all = faces()
      const rules = all.map(
        ({ family, file, range }) =>
          `@font-face{font-family:"${family}";src:url(${file}) format("woff2");font-weight:100 900;font-display:${display(family)}${range ? `;unicode-range:${range}` : ''}}`,
      )
      this.emitFile({ type: 'asset', fileName: 'fonts/fonts.css', source: rules.join('\n') })
      for (const { file, source } of all) {
        this.emitFile({ type: 'asset', fileName: `fonts/${file}`, source: readFileSync(source) })
      }
    },
  }
}
