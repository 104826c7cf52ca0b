/*
 * Lets the user bring cards without a level to a target that is already in use. The targets on
 * offer come from `tracks`, while the cards to be treated are counted in `scoped`. The button
 * passes the target and the ids to `applyAdditionalLoudness`, which measures what is missing
 * before it writes gains.
 */
import { useMemo, useState } from 'react'
import type { Track } from '#shared/show/records'
import { Button } from '../../controls/button'
import { ListChoice } from '../../controls/list-choice'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { oneDecimal } from './figures'
import { existingLoudnessTargets, unappliedLoudnessTracks } from './plan'
import type { ShowFeedback } from './use-feedback'

interface AdditionsSectionProps {
  tracks: readonly Track[]
  scoped: readonly Track[]
  ids: readonly string[]
  resting: boolean
  feedback: ShowFeedback
}

/** Brings what was added later to a loudness that others have. */
export function AdditionsSection({ tracks, scoped, ids, resting, feedback }: AdditionsSectionProps) {
  const { trackAudio } = usePlayer()
  // Null until the user picks a target. A pick may outlive its target, so it is looked up again at
  // each render.
  const [chosen, setChosen] = useState<number | null>(null)
  const additions = useMemo(() => unappliedLoudnessTracks(scoped).length, [scoped])
  const targets = useMemo(() => existingLoudnessTargets(tracks), [tracks])
  const nearest = useMemo(() => existingLoudnessTargets(scoped)[0], [scoped])
  // A pick counts only while it is still among the targets; after that comes the first target of
  // the scope, then the first of all. With -14 picked and its last card restored, the lookup finds
  // nothing and the choice falls back. Without targets the list and the button have nothing to
  // work with.
  const target = targets.find(({ targetLufs }) => targetLufs === chosen) ?? nearest ?? targets[0]
  return (
    <section>
      <h2 className="row">
        <span className="soft figure">02</span> {t('新加入的音乐，沿用已有响度')}
      </h2>
      <p className="note">
        {t(
          '只检测并处理当前范围内尚未统一的歌曲，已经统一的歌曲保持不变。峰值不足以达到目标时，采用安全增益，并在下表标明实际响度。',
        )}
      </p>
      {feedback('additional')}
      {target ? (
        <ListChoice
          title="沿用已有目标"
          name="新增曲目沿用目标"
          value={target.targetLufs}
          options={targets.map(({ targetLufs, count }) => ({
            value: targetLufs,
            label: `${oneDecimal(targetLufs)} LUFS · ${t('{0} 首已使用', [count])}`,
          }))}
          disabled={resting}
          onChoose={setChosen}
        />
      ) : (
        <p>{t('先完成一次响度统一，再加入新歌时即可沿用实际目标。')}</p>
      )}
      <div className="row">
        <Button
          disabled={resting || !target || additions === 0}
          onClick={() => target && trackAudio.applyAdditionalLoudness(target.targetLufs, ids)}
        >
          {t('检测并统一 {0} 首新增曲目', [additions])}
        </Button>
      </div>
    </section>
  )
}
