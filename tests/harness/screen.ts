import { type Running, start, until } from './processes'

export interface Screen {
  /** As the environment variable DISPLAY names it. */
  readonly display: string
  end(): Promise<void>
}

/** A screen of its own, without a window manager; it picks a free number itself. */
export async function openScreen(): Promise<Screen> {
  const server: Running = start('Xvfb', [
    '-displayfd',
    '1',
    '-screen',
    '0',
    '1600x1000x24',
    '-nolisten',
    'tcp',
  ])
  await until('a screen', () => /^\d+\n/.test(server.output()))
  return { display: `:${Number.parseInt(server.output(), 10)}`, end: () => server.stop() }
}
