/*
 * Binds one boolean preference to a switch row, reading and writing the shared store without local
 * state.
 */
import type { UiPreferences } from '#shared/preferences/ui-preferences'
import { SwitchRow } from '../controls/switch'
import { setUiPreferences, useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'

/**
 * Fields that aren't boolean map to never and drop out of the union, so naming a number of seconds
 * is a compile error.
 */
type FlagName = {
  [Name in keyof UiPreferences]: UiPreferences[Name] extends boolean ? Name : never
}[keyof UiPreferences]

interface PreferenceSwitchProps {
  field: FlagName
  /** Source texts. */
  title: string
  hint: string
}

/** A preference that is on or off, with what it does. */
export function PreferenceSwitch({ field, title, hint }: PreferenceSwitchProps) {
  const on = useUiPreferences()[field]
  return (
    <SwitchRow
      title={t(title)}
      hint={t(hint)}
      on={on}
      onChange={(next) => setUiPreferences({ [field]: next })}
    />
  )
}
