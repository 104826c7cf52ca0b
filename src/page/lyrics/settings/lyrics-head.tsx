/*
 * Draws the top of the lyrics page: totals over all shows, the switch for lyrics, and the messages
 * below. The switch state comes from a hook that both components read, everything else from the
 * page or the caller.
 */
import { SwitchRow } from '../../controls/switch'
import { t } from '../../text/i18n'
import { useLyricsSwitch } from '../use-lyrics'
import type { LyricsPage } from './use-lyrics-page'

/** What lyrics are for, their switch, and how far the operator has come. */
export function LyricsHead({ page, linked }: { page: LyricsPage; linked: number }) {
  const { enabled, following } = useLyricsSwitch()
  const { catalog, songs, busy, setEnabled } = page
  // The open songs are a difference: 10 songs with 4 linked leave 6. `linked` must therefore count
  // within `songs`, or the last figure is wrong.
  const totals = [
    [catalog.entries.length, '份歌词'],
    [linked, '首已关联'],
    [songs.length - linked, '首待关联'],
  ] as const
  return (
    <>
      <header>
        <div>
          <p className="eyebrow">LYRICS</p>
          <h2>{t('歌词管理')}</h2>
        </div>
        {/* biome-ignore lint/a11y/useSemanticElements: figures, not a form */}
        <div role="group" aria-label={t('全部演出的歌词关联统计')} className="lyrics-totals">
          <span className="soft">{t('全部演出')}</span>
          {totals.map(([count, unit]) => (
            <span key={unit}>
              <strong className="figure">{count}</strong> {t(unit)}
            </span>
          ))}
        </div>
      </header>
      <div title={following ? t('由同步主机控制') : undefined}>
        <SwitchRow
          title={t('开启歌词')}
          hint={t('让歌手专注每一句。导入 LRC 歌词，在监控屏幕和手机上同步显示。')}
          on={enabled}
          disabled={busy || following}
          onChange={setEnabled}
        />
      </div>
    </>
  )
}

/** Why nothing can be written, what was done, and what went wrong. */
export function Messages({ page: { locked, notice, problem } }: { page: LyricsPage }) {
  // The messages don't exclude each other, so a lock, a switched-off display and a problem can
  // show together. A notice is a status, while a problem is an alert that screen readers announce
  // at once.
  const { enabled } = useLyricsSwitch()
  return (
    <>
      {locked && <p className="warning">{t('请先解除演出锁或退出跟随，再修改歌词关联。')}</p>}
      {!enabled && <p className="note">{t('歌词显示已关闭，导入的歌词和曲目关联会保留。')}</p>}
      {notice && <p role="status">{notice}</p>}
      {problem && (
        <p className="failure" role="alert">
          {problem}
        </p>
      )}
    </>
  )
}
