// @vitest-environment jsdom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { SongTransferState } from '#shared/songs/records'
import { createTestDesktop } from '../../testing/desktop'
import { createPage } from '../../testing/draw'
import { go, testLibrary, testShow } from '../../testing/player'
import { SongTransferPanel } from './song-panel'

const inbox = (revision: number, ...ids: string[]): SongTransferState => ({
  revision,
  inbox: ids.map((id) => ({ id, name: `${id}.mp3`, size: 1, receivedAt: 0 })),
  extracting: 0,
  receive: null,
  share: null,
})

/** Nothing has a size here. */
class NoSizes {
  observe() {}
  disconnect() {}
}
test('the chosen show outlives an inbox that is empty for a moment', async () => {
  vi.stubGlobal('ResizeObserver', NoSizes)
  const shows = [testShow([]), testShow([], { id: 'matinee', name: 'Matinee' })]
  const desktop = createTestDesktop(testLibrary(shows), {
    'ombrixSongTransfer.status': () => inbox(1, 'first'),
  })
  const player = await go({ desktop: desktop.bridge })
  const page = createPage(player)
  await act(() => player.songs.openSongPanel('receive', { inboxOnly: true }))
  await page.draw(<SongTransferPanel />)
  const show = () => document.querySelector<HTMLSelectElement>('[aria-label=演出]')
  await act(async () => {
    show()!.selectedIndex = 1
    show()!.dispatchEvent(new Event('change', { bubbles: true }))
  })
  await act(async () => desktop.emit('ombrixSongTransfer.onChange', inbox(2)))
  expect(show()).toBeNull()
  await act(async () => desktop.emit('ombrixSongTransfer.onChange', inbox(3, 'second')))
  expect(show()!.value).toBe('matinee')
  await page.end()
})
