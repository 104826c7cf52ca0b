/** Left and right, as every meter names them: source texts. */
export const CHANNELS = [
  {
    letter: 'L',
    level: '左声道电平',
    output: '输出左声道',
    lamp: { over: '左声道超载灯：超载', normal: '左声道超载灯：正常' },
  },
  {
    letter: 'R',
    level: '右声道电平',
    output: '输出右声道',
    lamp: { over: '右声道超载灯：超载', normal: '右声道超载灯：正常' },
  },
] as const

export type Channel = (typeof CHANNELS)[number]

/** What an overload lamp says. */
export const lampText = ({ lamp }: Channel, over: boolean | undefined) => lamp[over ? 'over' : 'normal']
