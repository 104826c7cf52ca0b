import { prepareFirstFrame } from './first-frame'

prepareFirstFrame({
  document,
  navigator,
  storage: () => localStorage,
  desktop: window.ombrixDesktop,
})
