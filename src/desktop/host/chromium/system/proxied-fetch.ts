import { EnvHttpProxyAgent, fetch } from 'undici'

const { no_proxy, NO_PROXY } = process.env
/** No proxy reaches what runs on this computer. */
const direct = [no_proxy ?? NO_PROXY, 'localhost', '127.0.0.1', '::1']
const dispatcher = new EnvHttpProxyAgent({ noProxy: direct.filter(Boolean).join(',') })

/** Requests through the proxy that the environment names. It is built into a file of its own. */
export const proxiedFetch = ((input: string, init: object) =>
  fetch(input, { ...init, dispatcher })) as unknown as typeof globalThis.fetch
