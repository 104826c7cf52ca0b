import { lazy } from 'react'
import type { Feature } from '../features'
import { usePhonesLetIn } from './use-remote'

export const remoteFeature: Feature = {
  id: 'remote',
  label: '扫码遥控',
  title: '远程控制',
  detail: '微信扫码 · 局域网 / 互联网',
  useOn: usePhonesLetIn,
  panel: lazy(async () => ({ default: (await import('./panel/remote-settings')).ProRemoteSettings })),
}
