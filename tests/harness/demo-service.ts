import { readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { OnlineLyricsRoutes } from './online-lyrics'
import { OnlineNewsRoutes, picturePath } from './online-news'
import { OnlineService } from './online-service'
import { RelayService } from './relay-service'

const SONGS = [
  { title: '晴天', artist: '霁川合唱团', duration: 240 },
  { title: '海边来信', artist: '霁川合唱团', duration: 205 },
  { title: 'The Last Row', artist: 'Clear River', duration: 188 },
]

const LINK = { label: '更多内容', url: 'https://www.w3.org/' }

async function demoNews(): Promise<OnlineNewsRoutes> {
  const picture = await readFile('docs/window.png')
  return new OnlineNewsRoutes({
    message: {
      id: '0b5e7a52-3b1c-4a52-9f55-1c3b5d8e7a10',
      title: '示例消息',
      mode: 'every_start',
      blocks: [
        { type: 'text', text: '这条消息来自开发用的小型服务。\n音乐一响，它就让开。' },
        { type: 'image', src: picturePath(picture), alt: '演出窗口' },
        { type: 'link', ...LINK },
      ],
    },
    help: {
      revision: 1,
      title: '示例帮助',
      entries: [
        {
          id: 'example',
          kind: 'update',
          title: '示例更新',
          body: '内容按发布的样子显示。',
          date: '2026-06-01',
        },
      ],
      versionLink: LINK,
    },
    developers: {
      revision: 1,
      title: '示例团队',
      body: '示例有限公司\n产品：甲\n开发：乙 / 丙',
      links: [LINK],
      contact: { title: '', body: '示例联系方式', qrs: [] },
    },
    pictures: [picture],
  })
}

/**
 * Starts the maker's service for a player under development, with something to find in each subject, and answers
 * the variables that lead the player to it.
 */
export async function openDemoService(): Promise<Record<string, string>> {
  const news = await demoNews()
  const service = await OnlineService.open(new OnlineLyricsRoutes(SONGS).routes, news.routes)
  const { address } = service.add(new RelayService())
  const keys = join(tmpdir(), `service-keys-${process.pid}.json`)
  await writeFile(keys, JSON.stringify(news.keys))
  return { OMBRIX_SERVICE: address, OMBRIX_SERVICE_KEYS: keys }
}
