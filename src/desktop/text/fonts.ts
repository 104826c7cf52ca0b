/** For pages that load no style sheet: the same fonts as in the window, as far as a system has them. */
export const FONTS =
  'Inter, "Noto Sans SC", "Noto Sans CJK SC", "PingFang SC", "Microsoft YaHei UI", system-ui, sans-serif'
