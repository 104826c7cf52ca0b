/*
 * Declares two standby lookups over a project, either of which may answer null.
 */
import type { AudioTrack, Project, Track } from './records'

export declare function standbyCategoryFor(project: Project, track: Track): string | null
export declare function standbyAfter(project: Project, finished: Track, blocked?: boolean): AudioTrack | null
