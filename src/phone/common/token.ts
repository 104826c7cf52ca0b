const isToken = (value: string | null): value is string => value !== null && /^[A-Za-z0-9_-]{43}$/.test(value)

/**
 * Takes the key out of the link that opened the page. It leaves the query, which servers write down, and stays in
 * the fragment, which no browser sends: so the page can be reloaded and its address shared. `kept` is the key of
 * an earlier visit, for a link that names none at all.
 */
export function takeToken(kept: () => string | null = () => null): string {
  const address = new URL(location.href)
  const fragment = new URLSearchParams(address.hash.slice(1))
  const named = [fragment.get('token'), address.searchParams.get('token')]
  const token =
    named.find(isToken) ?? (named.every((one) => one === null) ? [kept()].find(isToken) : undefined)
  if (token) fragment.set('token', token)
  else fragment.delete('token')
  address.searchParams.delete('token')
  address.hash = fragment.toString()
  if (address.href !== location.href) history.replaceState(history.state, '', address.href)
  return token ?? ''
}
