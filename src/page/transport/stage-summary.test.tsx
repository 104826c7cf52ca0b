// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { createPage } from '../testing/draw'
import { go } from '../testing/player'
import { StageSummary } from './stage-summary'

// Takes the opened card out of the store directly, with no selection left to start from.
test('what comes next asks for a new starting point when its place is gone, and waits for nothing', async () => {
  const player = await go({ cards: [{ name: 'played' }, { name: 'other' }] })
  await player.open('played')
  await player.press('Escape')
  const { store } = player
  // Drops the first card, so the list still holds the other one and is not simply empty.
  const projects = store.get().projects.map((show) => ({ ...show, tracks: show.tracks.slice(1) }))
  player.ops.letCardsGo(['played'])
  store.set({ projects, selection: { ids: [], primaryId: null } })
  const page = createPage(player)
  await page.draw(<StageSummary />)
  // Compares the whole text, so a waiting note after it would fail too.
  expect(document.querySelector('.next-up strong')!.textContent).toBe('请重新设定播放起点')
  await page.end()
  player.scope.dispose()
})
