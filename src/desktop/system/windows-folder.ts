import { win32 } from 'node:path'

/** The system's own programs are called by their full path: a file of the same name elsewhere must never run. */
export const systemFolder = (environment: NodeJS.ProcessEnv = process.env): string =>
  win32.join(environment.SystemRoot ?? 'C:\\Windows', 'System32')

export const powerShellPath = (system = systemFolder()): string =>
  win32.join(system, 'WindowsPowerShell', 'v1.0', 'powershell.exe')
