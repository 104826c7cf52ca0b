import { version } from '../../../package.json'

/** The names of the product. Texts that contain one take it as a value, so that they stand here only. */
export const HOUSE_NAME = '霁川乐屿'
export const PROGRAM_NAME = 'Ombrixlive'
export const EDITION = 'PRO'
export const PRODUCT_NAME = `${HOUSE_NAME} ${PROGRAM_NAME}`
export const WINDOW_TITLE = `${PRODUCT_NAME} ${EDITION}`
export const PRODUCT_DESCRIPTION = '为演出现场打造的快速、可靠、零误触专业音乐播放软件。'
/** The pages that phones load, and what a message with the remote's link says of it. */
export const REMOTE_TITLE = `${HOUSE_NAME} ${EDITION} 遥控台`
export const REMOTE_DESCRIPTION = '现场音乐远程控制'
export const DISPLAY_TITLE = `${PROGRAM_NAME} ${EDITION} · 多端看板`
export const VERSION: string = version
/** As people read it. */
export const DISPLAY_VERSION = `${version}${EDITION}`
/** What a folder of exported music is called, as a source text. */
export const MUSIC_FOLDER_NAME = `${HOUSE_NAME}音乐`
