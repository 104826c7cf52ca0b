import './lyrics-view.css'

export { merge } from './merge'
export { bindTrim, type LyricTrim } from './trim'
export { create, type LyricsFrame, type LyricsView } from './view'
