import { local, request } from '#shared/bridge/kinds'

export interface FirewallQuestion {
  source?: 'sync'
  localAddress?: string
  peerAddress?: string
}

export const lanBridge = {
  ombrixLanFirewall: {
    check: request<(question?: FirewallQuestion) => unknown>('lan-firewall:check', {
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
