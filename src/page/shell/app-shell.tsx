import { type ComponentProps, useLayoutEffect } from 'react'
import './app-shell.css'
import { ATTRIBUTE, CLASS } from '../marks'
import { useWindowVisible } from '../windows/window-visibility'

interface AppShellProps extends ComponentProps<'main'> {
  platform: string
  /** The interface scale in percent. */
  scale?: number
  showLocked?: boolean
  /** Splash or announcement lie over the window: nothing below them takes input or is read out. */
  covered?: boolean
}

/**
 * The window's body. It lays out the header, the transport, the workspace with its panels and the footer;
 * each is its direct child, and so is every dialog.
 */
export function AppShell({
  platform,
  scale = 100,
  showLocked = false,
  covered = false,
  className,
  ...rest
}: AppShellProps) {
  const visible = useWindowVisible()

  // On the root, so that what is drawn beside the shell grows with it.
  useLayoutEffect(() => {
    document.documentElement.style.setProperty('--scale', String(scale / 100))
  }, [scale])

  const classes = [
    CLASS.shell,
    `platform-${platform}`,
    `ui-scale-${scale}`,
    showLocked && 'show-locked',
    className,
  ]
  return (
    <main
      {...rest}
      {...(visible ? {} : { [ATTRIBUTE.windowVisible]: 'false' })}
      className={classes.filter(Boolean).join(' ')}
      inert={covered}
      aria-hidden={covered || undefined}
    />
  )
}
