import type { SystemVolume } from '#shared/system/bridge'
import type { PageEnv } from '../../env'
import { createLatestValueWriter, type LatestValueWriter } from '../../latest-value-writer'

export const NO_SYSTEM_VOLUME: SystemVolume = { supported: false, volume: null }

/** What tells whether two outputs are one device. */
export type OutputIdentity = Readonly<Record<'kind' | 'deviceId' | 'groupId', string>>

/** Whether the computer's volume is the volume of this device. Names play no part in it. */
export function isSystemDefaultOutput(deviceId: string, outputs: readonly OutputIdentity[]): boolean {
  if (deviceId === '' || deviceId === 'default') return true
  const groupOf = (id: string) =>
    outputs.find((output) => output.kind === 'audiooutput' && output.deviceId === id)?.groupId
  const group = groupOf(deviceId)
  return !!group && group === groupOf('default')
}

export interface RoutedSystemVolumeWriter extends LatestValueWriter<number> {
  /** Completes when the write already issued has ended, one way or the other. */
  settle(): Promise<void>
}

/** Writes the system's volume for as long as the route that it was made for is the current one. */
export function createRoutedSystemVolumeWriter(options: {
  write(value: number): Promise<SystemVolume>
  allowed(): boolean
  onResult(result: SystemVolume): void
  onError(error: unknown): void
  now: PageEnv['now']
  timer: PageEnv['timer']
}): RoutedSystemVolumeWriter {
  const { allowed } = options
  let issued: Promise<unknown> | null = null
  const writer = createLatestValueWriter<number, SystemVolume>({
    now: options.now,
    timer: options.timer,
    async write(value) {
      if (!allowed()) return NO_SYSTEM_VOLUME
      const call = options.write(value)
      issued = call
      try {
        return await call
      } finally {
        if (issued === call) issued = null
      }
    },
    onResult(result) {
      if (allowed()) options.onResult(result)
    },
    onError(error) {
      if (allowed()) options.onError(error)
    },
  })
  return {
    ...writer,
    async settle() {
      await issued?.catch(() => {})
    },
  }
}
