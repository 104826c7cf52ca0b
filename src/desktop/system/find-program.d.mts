export function findProgram(name: 'browser' | 'ffmpeg', platform?: NodeJS.Platform): string | null
export function findOnPath(names: readonly string[], platform?: NodeJS.Platform): string | null
