import './notices.css'

export { monitorNoticeText as displayText } from '#shared/stage/notice'
export * from './composer'
export * from './dialogs'
export * from './local-display'
