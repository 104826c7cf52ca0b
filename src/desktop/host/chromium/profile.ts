import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const BLOCK = 2

/** What can be told to the browser only through its own settings. */
const SETTINGS = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  // Pages get no such device and are not asked to choose one.
  profile: {
    default_content_setting_values: {
      usb_guard: BLOCK,
      hid_guard: BLOCK,
      serial_guard: BLOCK,
      bluetooth_guard: BLOCK,
    },
  },
}

/** Gives a new profile its settings; the browser adds its own to them. */
export function prepareProfile(folder: string): void {
  const file = join(folder, 'Default', 'Preferences')
  if (existsSync(file)) return
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 })
  writeFileSync(file, JSON.stringify(SETTINGS))
}
