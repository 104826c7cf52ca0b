import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { LyricsImporter } from './import/importer'
import { lyricsArea } from './library-area'
import { onlineLyricsSubject } from './online/subject'

export function lyricsSubject(context: DesktopContext): Subject {
  const importer = new LyricsImporter(context)
  const online = onlineLyricsSubject(context)
  return {
    ...online,
    operations: {
      'ombrixLyricsImport.begin': (window) => importer.begin(window),
      'ombrixLyricsImport.list': ({ page }, token, folder) => importer.list(page, token, folder),
      'ombrixLyricsImport.read': ({ page }, token, paths) => importer.read(page, token, paths),
      'ombrixLyricsImport.cancel': ({ page }, token) => importer.cancel(page, token),
      ...online.operations,
    },
    settings: [lyricsArea(context)],
    pageEndings: [
      { on: ['closed', 'documentStart', 'pageGone'], run: (page) => importer.cancel(page) },
      ...online.pageEndings,
    ],
  }
}
