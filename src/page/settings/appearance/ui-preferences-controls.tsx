import { normalizeUiTheme, UI_THEMES } from '#shared/preferences/ui-theme'
import './ui-preferences-controls.css'
import { Select } from '../../controls/field'
import { MARK, marked } from '../../marks'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'

/** Language and theme. Whoever can't read the present language still finds the way to another. */
export function UiPreferencesControls() {
  const { locale } = useUiPreferences()
  return (
    <div className="ui-preferences" {...marked(MARK.keyExempt)}>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the Select */}
      <label>
        <span>{t('语言')}</span>
        <Select
          aria-label="Language / 语言"
          value={locale}
          onChange={(event) => setUiPreferences({ locale: event.target.value === 'en' ? 'en' : 'zh' })}
        >
          <option value="zh">简体中文</option>
          <option value="en">English</option>
        </Select>
      </label>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the ThemePicker */}
      <label>
        <span>{t('晨岚光序')}</span>
        <ThemePicker />
      </label>
    </div>
  )
}

function ThemePicker() {
  const { theme } = useUiPreferences()
  return (
    <Select
      aria-label={t('主题外观')}
      value={theme}
      onChange={(event) => setUiPreferences({ theme: normalizeUiTheme(event.target.value) })}
    >
      <optgroup label={t('晨岚光序')}>
        {UI_THEMES.map(({ id, label, description }) => (
          <option key={id} value={id}>
            {t(label)} · {t(description)}
          </option>
        ))}
      </optgroup>
    </Select>
  )
}
