import type { Category, Project, SequentialScope, ShowView, Track } from './records'

export declare function makeCategory(name: string, index?: number): Category
export declare function makeInitialProject(): Project
export declare function normalizeSequentialScopes(
  scopes: unknown,
  categories: readonly Category[],
  tracks: readonly Track[],
  primary: ShowView,
): SequentialScope[]
export declare function normalizeProjectSequence(project: Project): Project
export declare function normalizeCueProject(project: Project): Project
