import { type Running, start, until } from './processes'

export interface Screen {
  /** As the environment variable DISPLAY names it. */
  readonly display: string
  end(): Promise<void>
}

/** A screen of its own, without a window manager; it picks a free number itself. */
export async function openScreen(size = '1600x1000'): Promise<Screen> {
  const server: Running = start('Xvfb', [
    ...['-displayfd', '1', '-screen', '0', `${size}x24`, '-nolisten', 'tcp'],
    // Else it starts anew when its last program ends, and may never answer one that connects in that moment.
    '-noreset',
  ])
  // Among complaints about numbers that are taken.
  const number = () => /^\d+$/m.exec(server.output())?.[0]
  await until('a screen', number)
  return { display: `:${number()}`, end: () => server.stop() }
}
