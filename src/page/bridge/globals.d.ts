import type { DesktopBridge } from '#shared/bridge/table'

declare global {
  /** Absent in an ordinary browser, which the page has to live with. */
  interface Window extends Partial<DesktopBridge> {}
}
