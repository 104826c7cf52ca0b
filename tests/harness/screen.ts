import { type Running, start, until } from './processes'

export interface Screen {
  /** As the environment variable DISPLAY names it. */
  readonly display: string
  end(): Promise<void>
}

/** A screen of its own, without a window manager; it picks a free number itself. */
export async function openScreen(size = '1600x1000'): Promise<Screen> {
  const server: Running = start('Xvfb', ['-displayfd', '1', '-screen', '0', `${size}x24`, '-nolisten', 'tcp'])
  // Among complaints about numbers that are taken.
  const number = () => /^\d+$/m.exec(server.output())?.[0]
  await until('a screen', number)
  return { display: `:${number()}`, end: () => server.stop() }
}
