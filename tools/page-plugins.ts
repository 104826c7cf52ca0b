import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename, dirname, join } from 'node:path'
import { type Plugin, runnerImport } from 'vite'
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

/** The document brings its styles along, so that its first frame waits for no file. */
export function stylesInside(): Plugin {
  return {
    name: 'styles-inside',
    transformIndexHtml: {
      order: 'post',
      handler: (html, { bundle }) =>
        html.replace(/<link rel="stylesheet"[^>]* href="\/(assets\/[^"]+)">/g, (link, name) => {
          const sheet = bundle?.[name]
          return sheet?.type === 'asset' ? `<style>${sheet.source}</style>` : link
        }),
    },
  }
}

const withoutStyles: Plugin = {
  name: 'without-styles',
  enforce: 'pre',
  resolveId: (id) => (id.endsWith('.css') ? '\0no-style' : null),
  load: (id) => (id === '\0no-style' ? '' : null),
}

/** Draws the splash in each language while the program is built: its start need not load what draws it. */
export function drawnSplash(root: string): Plugin {
  return {
    name: 'drawn-splash',
    async config() {
      const { module } = await runnerImport<typeof import('../src/page/shell/drawn-splash')>(
        join(root, 'src/page/shell/drawn-splash.tsx'),
        { root, logLevel: 'error', plugins: [withoutStyles] },
      )
      const splash = { zh: module.drawnSplash('zh'), en: module.drawnSplash('en') }
      return { define: { SPLASH: JSON.stringify(splash) } }
    },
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

function faces(): [inter: Face, ...others: Face[]] {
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

const rule = ({ family, file, range }: Face, display: 'block' | 'swap') =>
  `@font-face{font-family:"${family}";src:url(/fonts/${file}) format("woff2");font-weight:100 900;font-display:${display}${range ? `;unicode-range:${range}` : ''}}`

/**
 * Ships the typefaces under "/fonts/" with a style sheet "/fonts/fonts.css" that names them. The Chinese one
 * comes in slices, of which the browser fetches only those whose characters a page shows. The document itself names
 * only Inter: a name in another typeface would change its width before one's eyes; it comes a moment later instead.
 */
export function fonts(): Plugin {
  const [inter, ...others] = faces()
  return {
    name: 'fonts',
    transformIndexHtml: () => [{ tag: 'style', children: rule(inter, 'block'), injectTo: 'head' }],
    generateBundle() {
      const rules = others.map((face) => rule(face, 'swap'))
      this.emitFile({ type: 'asset', fileName: 'fonts/fonts.css', source: rules.join('\n') })
      for (const { file, source } of [inter, ...others]) {
        this.emitFile({ type: 'asset', fileName: `fonts/${file}`, source: readFileSync(source) })
      }
    },
  }
}
