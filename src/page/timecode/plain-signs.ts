/** A typed timecode: input methods for Chinese write wide colons, which look almost the same. */
export function withPlainSigns(text: string): string {
  return text.trim().replaceAll('：', ':').replaceAll('；', ';')
}
