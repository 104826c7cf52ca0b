import type { ScheduleConflict, ScheduleConflictPreview } from '#shared/schedule/conflicts'
import type { ScheduleRule } from '#shared/schedule/records'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { t } from '../../text/i18n'
import { momentText } from '../moment'

const SHOWN = 8

interface ConflictPreviewProps {
  preview: ScheduleConflictPreview
  rules: readonly ScheduleRule[]
  loaded: boolean
  /** The operator wants it from this moment on. */
  onCheck: () => void
}

/** Which plans would play at the same time. */
export function ConflictPreview({ preview, rules, loaded, onCheck }: ConflictPreviewProps) {
  const { conflicts, unavailableRuleIds, unscheduledRuleIds } = preview
  const unknown = unavailableRuleIds.length + unscheduledRuleIds.length
  const titles = new Map(rules.map(({ id, title }) => [id, title]))
  return (
    <section>
      <div className="row">
        <h2>{t('预计重叠检查')}</h2>
        <small className="note">{t('预览基准：{0}', [momentText(preview.from)])}</small>
        <Button dense className="schedule-check" disabled={!loaded} onClick={onCheck}>
          {t('重新检查')}
        </Button>
      </div>
      {unknown > 0 && (
        <p className="told error" role="status">
          {t('{0} 条计划的目标或执行时间无法估算，检查结果不完整。', [unknown])}
        </p>
      )}
      {conflicts.length > 0 ? (
        <div>
          <p>{t('发现 {0} 组预计重叠', [conflicts.length])}</p>
          <ul className="schedule-conflicts">
            {conflicts.slice(0, SHOWN).map((conflict) => (
              <li key={`${conflict.firstRuleId} ${conflict.secondRuleId}`}>
                <strong>
                  {titles.get(conflict.firstRuleId)}
                  {!isOwn(conflict) && ` / ${titles.get(conflict.secondRuleId)}`}
                </strong>
                <small className="note">
                  {momentText(conflict.at)} · {outcomeOf(conflict, titles)}
                </small>
              </li>
            ))}
          </ul>
          {conflicts.length > SHOWN && (
            <p className="note">{t('这里只显示前 {0} 组；每条计划下方显示相关重叠数量。', [SHOWN])}</p>
          )}
        </div>
      ) : (
        <p className="soft">
          {t(unknown > 0 ? '其余可估算计划在本次范围内未发现重叠' : '在本次预览范围内未发现重叠')}
        </p>
      )}
      <Explanation preview={preview} />
    </section>
  )
}

const isOwn = ({ firstRuleId, secondRuleId }: ScheduleConflict) => firstRuleId === secondRuleId

function outcomeOf(conflict: ScheduleConflict, titles: ReadonlyMap<string, string>): string {
  if (isOwn(conflict)) return t('同一计划上一轮可能仍在播放，本次不会重启')
  if (conflict.samePriority) return t('同级保留先开始的计划；同秒按固定计划顺序')
  return t('优先执行“{0}”，必要时替换低优先级计划', [titles.get(conflict.winnerRuleId) ?? ''])
}

function Explanation({ preview: { until, onceDates } }: { preview: ScheduleConflictPreview }) {
  return (
    <details className="note">
      <summary>
        {t('检查说明')}
        <Icon name="down" />
      </summary>
      <p>
        {t('范围：未来 7 个本地日（至 {0}），另含 {1} 个单次计划日期及跨越范围起点的计划。', [
          momentText(until),
          onceDates.length,
        ])}
      </p>
      <p>
        {t(
          '只检查已启用的计划，按已知素材和当前速度估算；总开关关闭时也可预览。假设先前计划已启动且未手动停止，手动操作、素材变化和播放失败会改变实际时长。',
        )}
      </p>
      <p>
        {t(
          '优先级 1–10，数值越大越先播放。同级保留先开始的计划；同秒按固定计划顺序。被打断的计划不会自动恢复。优先级在启动时固定，运行中修改只影响下次启动。',
        )}
      </p>
      <p>{t('夏令时跳过的本地时间不执行；重复小时只执行一次。')}</p>
    </details>
  )
}
