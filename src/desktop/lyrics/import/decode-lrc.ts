import { MAX_LRC_BYTES } from '#shared/lyrics/records'

function encodingsOf([first, second]: Uint8Array): string[] {
  if (first === 0xff && second === 0xfe) return ['utf-16le']
  if (first === 0xfe && second === 0xff) return ['utf-16be']
  return ['utf-8', 'gb18030']
}

/** The text of a lyrics file, in whatever encoding such files are found; rejects with words for the operator. */
export function decodeLrc(bytes: Uint8Array): string {
  if (bytes.length > MAX_LRC_BYTES) throw new Error('歌词文件超过 1 MB，请检查是否选择了正确的 LRC 文件')
  if (bytes.length === 0) throw new Error('歌词文件为空')
  let cause: unknown
  for (const encoding of encodingsOf(bytes)) {
    try {
      // As of a stream: half a character at the end, where the file broke off, is no reason for another encoding.
      return new TextDecoder(encoding, { fatal: true }).decode(bytes, { stream: true }).replace(/^\ufeff/, '')
    } catch (error) {
      cause = error
    }
  }
  throw new Error('歌词文件编码无法读取，请保存为 UTF-8 后重试', { cause })
}
