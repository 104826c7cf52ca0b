/** Shows and categories that nobody has named yet have these names: they are translated, all others stand as typed. */
export const DEFAULT_NAMES: ReadonlySet<string> = new Set([
  '我的演出',
  '开场音乐',
  '演出伴奏',
  '主持音乐',
  '结束音乐',
  '未分类',
  '全部音乐',
])
