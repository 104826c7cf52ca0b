import { local, request } from '#shared/bridge/kinds'

/** Whose connections are asked about: those of computer sync, or those that come in at an address of this computer. */
export interface FirewallQuestion {
  source?: 'sync' | undefined
  localAddress?: string | undefined
  peerAddress?: string | undefined
}

/** What the firewall's rules say of connections that come in to the player. */
export type FirewallState = 'allow-rule' | 'block-rule' | 'no-rule' | 'firewall-off' | 'unknown'

export interface FirewallAnswer {
  state: FirewallState
  /** The name under which Windows lists the player, where that is another one. */
  listedAs?: string
}

export const lanBridge = {
  ombrixLanFirewall: {
    check: request<(question?: FirewallQuestion) => FirewallAnswer>('lan-firewall:check', {
      send: (question) => [
        {
          ...(question?.source === 'sync' && { source: 'sync' }),
          localAddress: question?.localAddress,
          peerAddress: question?.peerAddress,
        },
      ],
    }),
    /** Asks only inside a user gesture, and only when called without arguments. */
    openSettings: local<() => Promise<boolean>>(),
  },
  relays: {
    openFirewallSettings: request<() => boolean>('lan-firewall:open-settings'),
  },
}
