import type { Scene } from './scenes'

const studio: Scene['arrange'] = async (page) => {
  await page.click(
    '.workspace-footer button:has-text("录音卡"), .workspace-footer button:has-text("Recording card")',
  )
  const handle = page.locator('.trim-handle')
  await handle.first().press('Shift+ArrowRight')
  await handle.last().press('Shift+ArrowLeft')
  return () => page.locator('.recording-studio > header > button').last().click()
}

export const RECORDING_SCENES: readonly Scene[] = [
  { name: 'recording', arrange: studio },
  { name: 'recording-small-scale-200', width: 1040, height: 700, scale: 200, arrange: studio },
]
