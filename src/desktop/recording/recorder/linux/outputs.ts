import type { RecordingDevice } from '#shared/recording/records'
import type { Ask } from '../../../system/system-programs'

/** An output of the sound server, and the source that plays the same once more. */
export interface MonitoredOutput extends RecordingDevice {
  monitor: string
  channels: 1 | 2
}

/** As text: the server's JSON loses every name with Chinese letters. */
export async function listMonitors(ask: Ask): Promise<MonitoredOutput[]> {
  const options = { environment: { ...process.env, LC_ALL: 'C' }, limitMs: 4_000 }
  const [sinks, chosen] = await Promise.all([
    ask('pactl', ['list', 'sinks'], options),
    ask('pactl', ['get-default-sink'], options),
  ])
  return sinks.split(/^Sink #\d+$/m).flatMap((block) => {
    const field = (name: string) => block.match(new RegExp(`^\\t${name}: (.*)$`, 'm'))?.[1]?.trim()
    const [uid, monitor] = [field('Name'), field('Monitor Source')]
    if (!uid || !monitor || monitor === 'n/a') return []
    const mono = / 1ch /.test(field('Sample Specification') ?? '')
    const name = field('Description') || uid
    return [{ uid, name, isDefault: uid === chosen, monitor, channels: mono ? 1 : 2 }]
  })
}
