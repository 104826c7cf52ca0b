/** The words that every library begins with. They are written into notes, so they stay as they are in every language. */
export const DEFAULT_PHRASE_TEXTS = {
  resource: ['主持人', '演员', '麦克风', '道具', '灯光', '音响', '视频'],
  action: ['准备', '上场', '撤场', '等待', '确认', '注意'],
} as const
