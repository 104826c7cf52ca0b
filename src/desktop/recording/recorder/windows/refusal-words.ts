const WORDS = new Map([
  [0x8889000a, '另一个程序正在独占所选输出。请关闭它的独占模式后重试。'],
  [0x88890004, '所选输出已断开或设置已更改，请重新选择'],
  [0x88890010, 'Windows 音频服务未运行，请重新启动该服务或电脑后重试'],
])

/** What the operator can do about one of Windows' failures. */
export const refusalWords = (code: number): string =>
  WORDS.get(code) ??
  `Windows 无法录制所选输出（${code.toString(16)}）。请选择其他输出，或更新声卡驱动后重试。`
