// @vitest-environment jsdom
import { act } from 'react'
import { expect, test } from 'vitest'
import { createPage } from '../testing/draw'
import { go } from '../testing/player'
import { StageCommands } from './stage-commands'

test('a double click on a command counts once', async () => {
  const player = await go({ cards: [{ name: 'a' }, { name: 'b' }, { name: 'c' }] })
  player.select('a')
  const page = createPage(player)
  await page.draw(<StageCommands platform="linux" />)
  const doubleClick = (title: string) =>
    act(async () => {
      const button = document.querySelector(`[title^="${title}"]`)!
      for (const detail of [1, 2]) button.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
      await player.advance(1)
    })
  await doubleClick('播放')
  expect(player.heard()).toEqual({ a: 1 })
  await doubleClick('下一首')
  expect(player.heard()).toEqual({ b: 1 })
  await page.end()
  player.scope.dispose()
})

test('while another computer leads, only the stop is left', async () => {
  const player = await go({ cards: [{ name: 'a' }, { name: 'b' }] })
  await player.open('a')
  player.following.become({ ...player.following.hand.get(), commands: 'refused' })
  const page = createPage(player)
  await page.draw(<StageCommands platform="linux" />)
  const usable = [...document.querySelectorAll('button')].filter(({ disabled }) => !disabled)
  expect(usable.map(({ title }) => title)).toEqual(['停止全部音乐'])
  await page.end()
  player.scope.dispose()
})
