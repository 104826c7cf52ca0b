// @vitest-environment jsdom
import { act } from 'react'
import { beforeAll, expect, test } from 'vitest'
import type { SyncStatus } from '#shared/sync/records'
import { digestAtOnce } from '../../../tests/harness/digest'
import { createPage } from '../testing/draw'
import { testShow } from '../testing/player'
import { ProSyncFollowBanner } from './follow-banner'
import { FOLLOWING, goAsFollower, LOST, withoutMusic } from './testing'

beforeAll(digestAtOnce)

const suspended = { ...FOLLOWING.projectBinding!, state: 'suspended' as const }

test.each<[string, Partial<SyncStatus>]>([
  ['多机跟随中', {}],
  ['主机无响应', { hostSilent: true }],
  ['主机新音乐未收齐', withoutMusic('receiving', true)],
  ['跟随已暂停', { connected: false, projectBinding: suspended }],
  // Until the operator has agreed, nobody leads this computer.
  ['接收主机演出', withoutMusic('offered')],
  ['正在准备跟随', withoutMusic('receiving')],
  ['接收未完成', withoutMusic('failed')],
  ['未连接主机', LOST],
  ['主机已结束同步', { ...LOST, hostEnded: true }],
])('the banner says "%s", and only its button leaves', async (title, patch) => {
  const show = testShow([{ name: 'a', mediaId: 'a'.repeat(64) }])
  const first = patch.content && !patch.hostSilent ? { ...FOLLOWING, ...patch } : FOLLOWING
  const { player, desktop } = await goAsFollower(show, show, first)
  const page = createPage(player)
  await page.draw(<ProSyncFollowBanner />)
  await act(async () => desktop.emit('ombrixProSync.onStatus', { ...FOLLOWING, ...patch }))
  const banner = document.querySelector<HTMLElement>('.follow-banner')!
  expect(banner.querySelector('strong')!.textContent).toBe(title)
  const role = () => player.sync.state.get().status.role
  await act(async () => banner.querySelector<HTMLElement>('.cut')!.click())
  expect(role()).toBe('follower')
  await act(async () => banner.querySelector('button')!.click())
  expect(role()).toBe('off')
  await page.end()
})
