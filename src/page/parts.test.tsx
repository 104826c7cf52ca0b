// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WindowParts } from './parts'
import { usePlayer } from './player/use-player'
import { createPage } from './testing/draw'
import { go, type TestPlayer } from './testing/player'
import { useObservable } from './use-observable'

let player: TestPlayer
let page: ReturnType<typeof createPage>
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  player = await go({ cards: [{ name: 'song' }] })
  page = createPage(player)
})
afterEach(async () => {
  await page.end()
  player.scope.dispose()
  vi.restoreAllMocks()
})

function Dialog() {
  const card = useObservable(usePlayer().editing.playKeyCard)
  if (card === 'broken') throw new TypeError('no such card')
  return card && <dialog open>{card}</dialog>
}

test('a dialog that fails leaves a card that can be closed, and the window goes on', async () => {
  const { playKeyCard } = player.editing
  const open = (card: string) => act(async () => playKeyCard.set(card))
  await page.draw(
    <>
      <WindowParts
        parts={[
          { name: '播放按键', part: Dialog, close: () => playKeyCard.set(null) },
          { name: '台助反馈', part: () => <p>rest</p> },
        ]}
      />
      <footer>the show</footer>
    </>,
  )
  await open('broken')
  const card = () => document.querySelector('.panel-failure.over-window')
  expect(card()!.textContent).toContain('播放按键暂时无法显示')
  expect(document.querySelector('p + footer')!.textContent).toBe('the show')

  await act(async () => card()!.querySelector('button')!.click())
  expect(card()).toBeNull()
  await open('song')
  expect(document.querySelector('dialog')!.textContent).toBe('song')
})
