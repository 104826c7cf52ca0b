import { existsSync, readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import react from '@vitejs/plugin-react'
import type { InlineConfig, Plugin } from 'vite'
import { documentNames, drawnSplash, fonts, stylesInside } from './page-plugins'
import { phoneScripts } from './phone-scripts'

/** One run of the bundler: a folder of the build, and what goes into it. */
export interface Bundle {
  name: string
  config: InlineConfig
}

/** What the program consists of, below the build folder: "client" is served to the page, "phone" to phones, the rest to nobody. */
export function bundles(root: string): Bundle[] {
  const source = (path: string) => join(root, 'src', path)
  const worklets = readdirSync(source('worklets')).filter((name) => name.endsWith('-worklet.ts'))
  return [
    { name: 'page', config: page(source('page')) },
    ...nodeModule('server entry', source('page/server.ts'), 'server/index.js', {
      plugins: [drawnSplash(root)],
    }),
    ...nodeModule('desktop', source('desktop/main.ts'), 'desktop/main.js', { loadsLater: true }),
    ...nodeModule('export worker', source('desktop/packages/export/worker.ts'), 'desktop/export-worker.js'),
    ...nodeModule('pairing thread', source('desktop/sync/pairing/worker.ts'), 'desktop/pairing-worker.js'),
    ...nodeModule(
      'reader of foreign files',
      source('desktop/foreign/worker.ts'),
      'desktop/foreign-worker.js',
    ),
    ...nodeModule('FLAC worker', source('desktop/media/flac/worker.ts'), 'desktop/flac-worker.js'),
    // Each system has its own half, and that of Windows takes a package that may be missing elsewhere.
    ...nodeModule('recorder', source('desktop/recording/recorder/main.ts'), 'desktop/ombrix-record.js', {
      installed: ['koffi'],
      loadsLater: true,
    }),
    ...nodeModule(
      'requests through a proxy',
      source('desktop/host/chromium/system/proxied-fetch.ts'),
      'desktop/proxied-fetch.js',
    ),
    // The MIDI library finds its binaries beside itself.
    ...nodeModule('MIDI timecode', source('desktop/timecode/mtc/main.ts'), 'desktop/ombrix-mtc.js', {
      installed: ['@julusian/midi', 'koffi'],
    }),
    ...script('first frame', source('page/preferences/ui-start.ts'), 'client/ui-start.js'),
    ...script('bridge', source('page/bridge/main.ts'), 'bridge/bridge.js'),
    ...script('link of the window host', source('page/host/start-link.ts'), 'bridge/link.js'),
    ...script('watcher of the window host', source('page/host/start-watcher.ts'), 'bridge/watcher.js'),
    ...script('buttons of dialogs', source('page/host/dialog.ts'), 'bridge/dialog.js'),
    ...worklets.flatMap((name) =>
      script(name, source(`worklets/${name}`), `client/${workletAddress(name.replace(/\.ts$/, '.js'))}`),
    ),
    ...phoneScripts(source).flatMap(({ name, entry, output, config }) => single(name, entry, output, config)),
  ]
}

const workletAddress = (file: string) => (file.startsWith('ltc-') ? file : `audio/${file}`)

/** The document with its modules, styles, typefaces and the files of "public"; with OMBRIX_SHEET also the sheet of all controls. */
function page(root: string): InlineConfig {
  const documents = ['index.html', ...(process.env.OMBRIX_SHEET ? ['sheet.html'] : [])]
  return {
    root,
    plugins: [react(), documentNames(), fonts(), stylesInside()],
    build: {
      outDir: 'client',
      target: 'chrome120',
      modulePreload: { polyfill: false },
      assetsInlineLimit: 0,
      // It is read from this computer's own disk.
      chunkSizeWarningLimit: 5_000,
      rollupOptions: { input: documents.map((name) => join(root, name)) },
    },
  }
}

interface NodeModuleOptions {
  /** Packages that it finds where they are installed. */
  installed?: string[]
  plugins?: Plugin[]
  /** What it imports while it runs gets files of its own, beside it. */
  loadsLater?: boolean
}

/** A module for Node that holds everything else that it imports. */
function nodeModule(
  name: string,
  entry: string,
  output: string,
  { installed = [], plugins = [], loadsLater = false }: NodeModuleOptions = {},
): Bundle[] {
  return single(name, entry, output, {
    plugins,
    define: {
      // Else React brings its development half along.
      'process.env.NODE_ENV': '"production"',
      'process.env.OMBRIX_BUILT_SERVICE': JSON.stringify(process.env.OMBRIX_SERVICE ?? ''),
    },
    ssr: { noExternal: true, external: installed, target: 'node' },
    build: {
      ssr: entry,
      target: 'node20',
      rollupOptions: {
        output: { format: 'es', codeSplitting: loadsLater, chunkFileNames: '[name]-[hash].js' },
      },
    },
  })
}

/** A classic script, or an audio worklet, that holds everything it imports. */
function script(name: string, entry: string, output: string): Bundle[] {
  return single(name, entry, output, {
    build: { target: 'chrome120', rollupOptions: { input: entry, output: { format: 'iife' } } },
  })
}

/** One entry built into one file. A part of the program that does not exist has no bundle. */
function single(name: string, entry: string, output: string, config: InlineConfig): Bundle[] {
  if (!existsSync(entry)) return []
  const folder = output.slice(0, output.lastIndexOf('/'))
  const options = config.build?.rollupOptions
  const file = { entryFileNames: basename(output) }
  return [
    {
      name,
      config: {
        ...config,
        publicDir: false,
        build: {
          ...config.build,
          outDir: folder,
          rollupOptions: { ...options, output: { codeSplitting: false, ...options?.output, ...file } },
        },
      },
    },
  ]
}
