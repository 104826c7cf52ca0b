const ENDPOINT = /^(?:https?:\/\/)?(\d{1,3}(?:\.\d{1,3}){3})(?::\d{1,5})?(?:[/?#]|$)/i

/** The IPv4 address of a link, or of an address with its port; nothing for a name. */
export function lanEndpointIp(endpoint: string | undefined): string | undefined {
  const address = endpoint?.trim().match(ENDPOINT)?.[1]
  // With a leading zero it would be octal for some, and decimal for others.
  const isExact = address?.split('.').every((group) => Number(group) <= 255 && `${Number(group)}` === group)
  return isExact ? address : undefined
}
