/** The data of a card drag, by which the sidebar knows it. */
export const TRACK_DRAG = 'application/x-ombrix-track'
/** `{ projectId, trackIds }` as JSON. */
export const TRACKS_DRAG = 'application/x-ombrix-tracks'
