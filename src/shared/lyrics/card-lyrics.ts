import type { Project } from '../show/records'

export declare function normalizeProjectLyrics(project: Project): Project
