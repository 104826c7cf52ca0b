/** What a learned control can do, in the order in which the settings show it. */
export const MIDI_ACTIONS = [
  { action: 'selectPrevious', label: '选中上一曲（←）', group: '播放' },
  { action: 'selectNext', label: '选中下一曲（→）', group: '播放' },
  { action: 'play', label: '播放所选音乐', group: '播放' },
  { action: 'toggle', label: '暂停 / 继续', group: '播放' },
  { action: 'stop', label: '全部停止', group: '播放' },
  { action: 'previous', label: '播放上一首', group: '播放' },
  { action: 'next', label: '播放下一首', group: '播放' },
  { action: 'toggleSequence', label: '切换顺序播放', group: '播放' },
  { action: 'clearPlayed', label: '清除已播放标记', group: '播放' },
  { action: 'duck', label: '闪避', group: '演出辅助' },
  { action: 'marker', label: '波形快速标记', group: '演出辅助' },
  { action: 'volume', label: '主音量 · 连续控制', group: '连续控制' },
  { action: 'scrollList', label: '滚动音乐列表', group: '连续控制' },
] as const

export type MidiAction = (typeof MIDI_ACTIONS)[number]['action']

/** Follows a fader or knob; every other action fires once for each press. */
export type ContinuousAction = Extract<MidiAction, 'volume' | 'scrollList'>

export const isMidiAction = (value: unknown): value is MidiAction =>
  MIDI_ACTIONS.some(({ action }) => action === value)

export const isContinuous = (action: MidiAction): action is ContinuousAction =>
  action === 'volume' || action === 'scrollList'
