import { CheckBox } from '../../controls/choice'
import type { Feature } from '../../features'
import { MARK, marked } from '../../marks'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'

/** Which features have a button in the footer. */
export function FooterEntries({ features }: { features: readonly Feature[] }) {
  const { footerShortcuts } = useUiPreferences()
  return (
    <section>
      <h2>{t('底栏快捷键')}</h2>
      <p className="note">{t('选择在底栏显示的专业功能入口。隐藏入口不会关闭功能，仍可从设置中打开。')}</p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid everywhere */}
      <div
        className="footer-entries"
        role="group"
        aria-label={t('底栏快捷键')}
        {...marked(MARK.footerShortcutControls, MARK.keyExempt)}
      >
        {features.map(({ id, label }) => (
          <CheckBox
            key={id}
            checked={footerShortcuts[id]}
            onChange={(shown) => setUiPreferences({ footerShortcuts: { ...footerShortcuts, [id]: shown } })}
          >
            {t(label)}
          </CheckBox>
        ))}
      </div>
    </section>
  )
}
