/*
 * Lets the user pick a target, shows what the scoped cards can reach together, and applies or
 * removes that level. The plan is worked out while rendering; where none can be made it is null,
 * which disables the apply button and changes the panel's text. Applying passes on the picked
 * target rather than the plan's, since the operation plans again from the cards as they are then.
 */
import { useMemo, useState } from 'react'
import type { Track } from '#shared/show/records'
import { Button } from '../../controls/button'
import { ListChoice } from '../../controls/list-choice'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { oneDecimal } from './figures'
import { type LibraryLoudnessPlan, planLibraryLoudness } from './plan'
import type { ShowFeedback } from './use-feedback'

const DEFAULT_TARGET = -18
/**
 * The default has to be among these values, because the list starts with it selected.
 */
const TARGETS = [-30, -24, -23, -20, DEFAULT_TARGET, -16, -14, -12, -10]

interface LevelSectionProps {
  scoped: readonly Track[]
  ids: readonly string[]
  /** How many of the cards have a level. */
  applied: number
  resting: boolean
  feedback: ShowFeedback
}

/** Gives the measured cards one loudness, and takes it away again. */
export function LevelSection({ scoped, ids, applied, resting, feedback }: LevelSectionProps) {
  const { trackAudio } = usePlayer()
  const [target, setTarget] = useState(DEFAULT_TARGET)
  // Planned again only when the scope or the target changes, not when `resting` or the feedback
  // does.
  const plan = useMemo(() => planOrNone(scoped, target), [scoped, target])
  return (
    <section>
      <h2 className="row">
        <span className="soft figure">01</span> {t('选择统一后的响度')}
      </h2>
      <ListChoice
        title="希望达到的响度"
        name="期望响度"
        value={target}
        options={TARGETS.map((value) => ({
          value,
          label: `${value} LUFS${value === DEFAULT_TARGET ? ` · ${t('默认')}` : ''}`,
        }))}
        disabled={resting}
        onChoose={setTarget}
      />
      <p className="note">
        {t('不确定选哪个？可以保留 −18 LUFS，软件会根据所选歌曲的峰值自动计算可用的统一值。')}
      </p>
      <PlanPanel plan={plan} />
      {feedback('apply', 'restore')}
      <div className="row">
        <Button
          look={plan ? 'primary' : 'plain'}
          disabled={resting || !plan}
          onClick={() => trackAudio.applyLibraryLoudness(target, ids)}
        >
          {t('应用到 {0} 首', [plan?.included.length ?? 0])}
        </Button>
        <Button disabled={resting || applied === 0} onClick={() => trackAudio.clearLibraryLoudness(ids)}>
          {t('恢复所选范围原始增益')}
        </Button>
      </div>
    </section>
  )
}

/** Until everything is measured there is no plan; the panel asks for that. */
function planOrNone(...given: Parameters<typeof planLibraryLoudness>): LibraryLoudnessPlan | null {
  // The planner throws when it can't make a plan. Uncaught, that would break the rendering of the
  // page, so it becomes a value that the panel can explain.
  try {
    return planLibraryLoudness(...given)
  } catch {
    return null
  }
}

function PlanPanel({ plan }: { plan: LibraryLoudnessPlan | null }) {
  // This can lie below the picked target when the plan was lowered. It is a string, so a level of
  // "0.0" would still count as present below.
  const level = plan && oneDecimal(plan.targetLufs)
  const explanation = !plan
    ? '完成所选范围检测后，这里会显示根据峰值计算出的实际统一值。'
    : plan.lowered
      ? '有歌曲的瞬时峰值较高。为保留峰值余量，软件把所有参与歌曲的目标一起调低到 {0} LUFS，而不是压缩它们的轻重起伏。'
      : '当前歌曲可以使用这个统一值，并保留峰值余量。每首歌只做固定幅度的音量调整。'
  return (
    <div className="loudness-plan">
      <span className="note">{t('本次实际统一到')}</span>
      <strong className="figure">{level ? `${level} LUFS` : t('检测后自动计算')}</strong>
      <p>{t(explanation, [level])}</p>
    </div>
  )
}
