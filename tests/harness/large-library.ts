import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { AudioTrack, PersistedStateDocument } from '../../src/shared/show/records'
import { prepareShow } from './library'
import { PlayerApp } from './player-app'

declare global {
  interface Window {
    reactCommits: number
    playedAt: number
    /** The decoder that was started last. */
    decoder: HTMLMediaElement
  }
}

/** A player whose one category has that many cards, all with the same music. */
export async function openLibrary(
  count: number,
  fields: Partial<AudioTrack> = {},
  environment: Record<string, string> = {},
): Promise<PlayerApp> {
  const app = await PlayerApp.prepare({ sound: true, environment })
  await prepareShow(app.folder, [{ name: 'card', hertz: 300, seconds: 60, ...fields }])
  const file = join(app.folder, 'state.json')
  const document: PersistedStateDocument = JSON.parse(await readFile(file, 'utf8'))
  const [project] = document.data.projects
  const tracks = Array.from({ length: count }, (_, slot) => ({
    ...project!.tracks[0]!,
    ...(slot > 0 && { id: `card-${slot}`, title: `card ${slot}` }),
    slot,
  }))
  const data = {
    ...document.data,
    projects: [{ ...project!, tracks }],
    activeCategoryId: project!.categories[0]!.id,
  }
  await writeFile(file, JSON.stringify({ ...document, data }))
  await app.open()
  // React reports to this hook whatever it draws; it has to stand there before React does.
  await app.page.addInitScript(() => {
    window.reactCommits = 0
    const onCommitFiberRoot = () => {
      window.reactCommits += 1
    }
    Object.assign(window, {
      __REACT_DEVTOOLS_GLOBAL_HOOK__: {
        supportsFiber: true,
        inject: () => 1,
        onCommitFiberRoot,
        onCommitFiberUnmount() {},
        onPostCommitFiberRoot() {},
      },
    })
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      window.playedAt = performance.now()
      window.decoder = this
      return play.call(this)
    }
  })
  await app.page.reload()
  await app.page.locator('[data-track-id=card]').click()
  await sleep(3000)
  return app
}
