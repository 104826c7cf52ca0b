import { cutText } from '#shared/text/cut'
import type { DesktopHost } from '../host/host'

const MAX_COPY = 65_536
const MAX_CUE = 20_000

/** On Windows a text comes back with the system's own line ends. */
const withPlainLines = (text: string) => text.replace(/\r\n?/g, '\n')

export function clipboardOperations({ clipboard }: Pick<DesktopHost, 'clipboard'>) {
  return {
    async copyText(text: unknown): Promise<true> {
      if (typeof text !== 'string' || text.length > MAX_COPY) throw new Error('复制内容无效')
      await clipboard.writeText(text)
      if (withPlainLines(await clipboard.readText()) !== withPlainLines(text))
        throw new Error('复制失败，请重试')
      return true
    },
    /** Text for a cue card. */
    async readCue(): Promise<string> {
      return cutText(await clipboard.readText(), MAX_CUE)
    },
  }
}
