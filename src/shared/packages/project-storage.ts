/** Where the project lies, and what the operator can change about it. */
export interface ProjectStorageStatus {
  /** Can be changed here at all. */
  readonly supported: boolean
  /** It lies beside the installed program. */
  readonly enabled: boolean
  readonly directory: string
  /** Where a change would put it. */
  readonly targetDirectory: string
  /** A change waits for the restart. */
  readonly pending: boolean
  readonly sameVolume: boolean
  /** What kept the last change from being carried out. */
  readonly lastError: string | null
}

export interface StorageRestartFailure {
  stage: 'save' | 'prepare' | 'restart'
  message: string
  detail?: string
}
