import { cutText } from '#shared/text/cut'
import type { DesktopHost } from '../host/host'

const MAX_COPY = 65_536
const MAX_CUE = 20_000

export function clipboardOperations({ clipboard }: Pick<DesktopHost, 'clipboard'>) {
  return {
    async copyText(text: unknown): Promise<true> {
      if (typeof text !== 'string' || text.length > MAX_COPY) throw new Error('复制内容无效')
      await clipboard.writeText(text)
      if ((await clipboard.readText()) !== text) throw new Error('复制失败，请重试')
      return true
    },
    /** Text for a cue card. */
    async readCue(): Promise<string> {
      return cutText(await clipboard.readText(), MAX_CUE)
    },
  }
}
