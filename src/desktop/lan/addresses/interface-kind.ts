/** Physical adapters first, virtual ones last. */
export const PHYSICAL = 0
export const OTHER = 1
export const VIRTUAL = 2
export type InterfaceKind = typeof PHYSICAL | typeof OTHER | typeof VIRTUAL

const VIRTUAL_NAME =
  /^(?:(?:lo|utun|tun|tap|bridge|awdl|llw|gif|stf|vboxnet|vmnet|vnic|docker|tailscale|wg)\d*|zt[a-z0-9]*|br[-\d])$|virtual|vpn|bridge|vmware/i
const VIRTUAL_ON_WINDOWS = /hyper-v|vethernet|virtualbox|wsl|wireguard|tailscale|zerotier|虚拟|网桥|橋接/i
const PHYSICAL_ON_WINDOWS = /^(?:wlan|以太网|乙太網|无线网络连接|無線網路連線|本地连接)/i
const PHYSICAL_NAME = /^(?:en\d+|eth\d+|wlan\d+|wl[px]\w+|en[opsx]\w+|wi-?fi.*|ethernet.*|usb.*)$/i

/** What an adapter is, by the names that systems and their drivers give. */
export function interfaceKind(name: string, platform?: NodeJS.Platform): InterfaceKind {
  const onWindows = platform === 'win32'
  if (VIRTUAL_NAME.test(name) || (onWindows && VIRTUAL_ON_WINDOWS.test(name))) return VIRTUAL
  if (PHYSICAL_NAME.test(name) || (onWindows && PHYSICAL_ON_WINDOWS.test(name))) return PHYSICAL
  return OTHER
}
