import { Button } from '../controls/button'
import { usePlayer } from '../player/use-player'
import { t } from '../text/i18n'
import { useObservable } from '../use-observable'
import { isPutAway } from './state'

/** Brings back a dialog or progress that was put away. */
export function ResumeButton() {
  const { packages } = usePlayer()
  const state = useObservable(packages.state)
  const { work, mode } = state
  if (!isPutAway(state)) return null
  const kind =
    work === 'import' || mode === 'import' ? '演出导入' : work === 'folder' ? '音乐文件夹导出' : '演出导出'
  return (
    <Button className="resume-transfer" busy={work !== null} onClick={() => packages.setHidden(false)}>
      {t(kind)}
      {t(work ? '进行中' : '已准备好')} <small>{t('查看进度')}</small>
    </Button>
  )
}
