import { readFileSync } from 'node:fs'
import { posix } from 'node:path'
import type { InlineConfig, Plugin } from 'vite'
import { phoneDocument } from './phone-document'

/**
 * One script that phones load, with a style sheet of the same name when it imports styles. Below "phone" in the
 * build, each file has the name of its address; "/" is "index.html".
 */
interface PhoneScript {
  name: string
  /** Below "phone", for a page with a server of its own. */
  folder?: string
  /** The oldest browsers that load it. */
  target?: string[]
  /** Below "src". */
  source: string
  /** What other scripts call it: they take its exports from there and don't bring them along. */
  global?: string
  /** Further files that come with it: their names, and their sources. */
  files?: Readonly<Record<string, string>>
}

/** Not "safari": that one is a computer's, and the styles lose what only iPhones understand. */
const USUAL = ['ios14', 'chrome80']

/** Of its own, since a bundler would write it for newer browsers. */
const TOO_OLD = { 'too-old.js': 'phone/common/too-old.js' }

const SCRIPTS: readonly PhoneScript[] = [
  { name: 'cue-text', source: 'phone/common/cue-text.ts', global: 'CueText' },
  { name: 'notice-composer', source: 'phone/common/notices/notices.ts', global: 'NoticeComposer' },
  { name: 'phone-monitor-math', source: 'phone/common/monitor-math.ts', global: 'PhoneMonitorMath' },
  { name: 'lyrics-core', source: 'shared/lyrics/core.ts', global: 'OmbrixLyricsCore' },
  { name: 'lyrics-motion', source: 'page/lyrics/line-motion.ts', global: 'OmbrixLyricMotion' },
  { name: 'lyrics-view', source: 'phone/common/lyrics/lyrics-view.ts', global: 'OmbrixLyricsView' },
  {
    name: 'remote',
    source: 'phone/remote/main.ts',
    files: {
      ...TOO_OLD,
      'index.html': 'phone/remote/remote.html',
      'share-cover-v7.png': 'phone/images/share-cover.png',
      'share-logo.png': 'phone/images/share-logo.png',
      'share-logo.svg': 'page/public/favicon.svg',
    },
  },
  {
    name: 'phone-monitor',
    source: 'phone/display/main.ts',
    files: { 'monitor.html': 'phone/display/display.html' },
  },
  {
    name: 'phone',
    folder: 'songs',
    source: 'phone/songs/main.ts',
    // Not the crew's phones but those of any guest.
    target: ['ios12', 'chrome64'],
    files: { ...TOO_OLD, 'index.html': 'phone/songs/songs.html' },
  },
]

const ICONS = ['page/controls/icons.svg', 'phone/images/icons.svg']

export interface Script {
  name: string
  entry: string
  output: string
  config: InlineConfig
}

/** The scripts of all phone pages, each of them a file of its own. */
export function phoneScripts(source: (path: string) => string): Script[] {
  const globals = new Map(SCRIPTS.map((script) => [source(script.source), script.global]))
  return SCRIPTS.map(({ name, folder = '', source: path, global, files = {}, target = USUAL }) => {
    const entry = source(path)
    const isElsewhere = (id: string) => id !== entry && globals.get(id) !== undefined
    return {
      name: `phone's ${folder || name}`,
      entry,
      output: posix.join('phone', folder, `${name}.js`),
      config: {
        plugins: [companions(files, source)],
        build: {
          // This changes the syntax only; missing functions come with `common/old-browsers.ts`.
          target,
          cssCodeSplit: false,
          rollupOptions: {
            input: entry,
            preserveEntrySignatures: 'strict',
            external: isElsewhere,
            output: {
              format: 'iife',
              name: global,
              globals: (id) => globals.get(id) ?? id,
              assetFileNames: (asset) => (asset.names[0] === 'style.css' ? `${name}.css` : '[name][extname]'),
            },
          },
        },
      },
    }
  })
}

/** Lays further files beside a script. */
function companions(files: Readonly<Record<string, string>>, source: (path: string) => string): Plugin {
  return {
    name: 'companions',
    generateBundle() {
      for (const [fileName, path] of Object.entries(files)) {
        const content = path.endsWith('.html')
          ? phoneDocument(source(path), ICONS.map(source))
          : readFileSync(source(path))
        this.emitFile({ type: 'asset', fileName, source: content })
      }
    },
  }
}
