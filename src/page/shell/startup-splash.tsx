import { DISPLAY_VERSION, EDITION, HOUSE_NAME, PRODUCT_NAME, PROGRAM_NAME } from '#shared/text/product'
import './startup-splash.css'
import { Badge } from '../controls/badge'
import { Progress } from '../controls/progress'
import { ATTRIBUTE } from '../marks'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { useWindowVisible } from '../windows/window-visibility'
import { OriginalBrandMark } from './brand-mark'

/** Covers the window until the library is restored. */
export function StartupSplash() {
  useUiPreferences()
  const visible = useWindowVisible()
  const marks = { [ATTRIBUTE.startupSplash]: '', [ATTRIBUTE.windowVisible]: String(visible) }
  return (
    <div {...marks} className="splash" role="status" aria-label={t('正在打开 {0}', [PRODUCT_NAME])}>
      <div>
        <OriginalBrandMark />
        <p className="name">{HOUSE_NAME}</p>
        <h1>
          {PROGRAM_NAME} <Badge>{EDITION}</Badge>
        </h1>
        <p className="soft figure">
          {t('版本')}
          {DISPLAY_VERSION}
        </p>
        <p className="tagline">{t('随心掌控你的音乐现场！')}</p>
        <Progress />
      </div>
      <footer>{t('现场音乐 · 从容掌控')}</footer>
    </div>
  )
}
