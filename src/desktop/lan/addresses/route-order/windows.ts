/*
 * Asks Windows through PowerShell for its interfaces, default routes and adapters as one JSON
 * text, and turns that into an adapter order. The parser first collects the virtual adapters and
 * the cheapest route of each interface index, then joins both to the connected interfaces and
 * sorts them. Fields are checked one by one, so a malformed row is skipped or counted as costly,
 * and only an unusable whole makes the parser throw.
 */
import { isRecord } from '#shared/values'
import { type Ask, runPowerShell } from '../../../system/system-programs'
import { powerShellPath } from '../../../system/windows-folder'
import { interfaceKind, VIRTUAL } from '../interface-kind'
import { naturally } from '../interfaces'
import { NO_ROUTE_ORDER, type RouteOrder } from '../rank-addresses'

/** Reads tables that the system holds; nothing of this computer enters the text. */
const WINDOWS_NETWORK_QUERY = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$store = @{ AddressFamily = 'IPv4'; PolicyStore = 'ActiveStore' }
$interfaces = @(Get-NetIPInterface @store | Select-Object InterfaceIndex, InterfaceAlias, InterfaceMetric,
  @{ Name = 'ConnectionState'; Expression = { [string]$_.ConnectionState } })
$routes = @(Get-NetRoute @store -DestinationPrefix '0.0.0.0/0' -ErrorAction SilentlyContinue |
  Select-Object InterfaceIndex, DestinationPrefix, RouteMetric)
$adapters = @()
try {
  $adapters = @(Get-NetAdapter -IncludeHidden | Select-Object Name, InterfaceIndex, HardwareInterface, Virtual)
} catch { }
[ordered]@{ interfaces = $interfaces; routes = $routes; adapters = $adapters } | ConvertTo-Json -Compress -Depth 4
`

/**
 * Stands in for a metric that is missing, negative or not a finite number, so that such a route
 * ranks behind those with ordinary metrics but still counts as a route.
 */
const UNKNOWN_METRIC = 1_000_000

const list = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])
const isName = (value: unknown): value is string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: a name has none of them
  typeof value === 'string' && /^[^\u0000-\u001f]{1,512}$/.test(value)
const isIndex = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0
const metricOf = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : UNKNOWN_METRIC
const soundsVirtual = (name: string) => interfaceKind(name, 'win32') === VIRTUAL

export function parseWindowsNetworkOrder(text: string): RouteOrder {
  // JSON.parse rejects a leading byte order mark, so it has to go first.
  const found: unknown = JSON.parse(text.replace(/^\ufeff/, '').trim())
  // Only the interfaces are indispensable. Routes or adapters that are no array are read as empty
  // lists.
  if (!isRecord(found) || !Array.isArray(found.interfaces)) {
    throw new Error('Windows network information unavailable')
  }
  const virtualInterfaces = list(found.adapters).flatMap(({ Name, Virtual, HardwareInterface }) =>
    isName(Name) && (Virtual === true || HardwareInterface === false || soundsVirtual(Name)) ? [Name] : [],
  )
  /** The cheapest way out that each adapter has. */
  const ways = new Map<number, number>()
  for (const { InterfaceIndex: at, DestinationPrefix, RouteMetric } of list(found.routes)) {
    if (!isIndex(at) || DestinationPrefix !== '0.0.0.0/0') continue
    // An adapter can have several default routes: metrics 20 and 5 leave 5 in the map.
    ways.set(at, Math.min(ways.get(at) ?? Number.POSITIVE_INFINITY, metricOf(RouteMetric)))
  }
  const candidates = list(found.interfaces).flatMap((entry) => {
    const { InterfaceAlias: name, InterfaceIndex: at, ConnectionState: state } = entry
    if (!isName(name) || !isIndex(at) || String(state).toLowerCase() !== 'connected') return []
    const metric = metricOf(entry.InterfaceMetric)
    const way = ways.get(at)
    // The adapter table can be empty, since the query goes on when that command fails; the name
    // alone then has to tell.
    const isVirtual = virtualInterfaces.includes(name) || soundsVirtual(name)
    // A missing route must stay apart from one with metric 0. Both add nothing to the cost, but
    // the sort puts the dead end behind every adapter of its group that has a route.
    return [{ name, metric, isVirtual, isDeadEnd: way === undefined, cost: (way ?? 0) + metric }]
  })
  candidates.sort(
    (one, other) =>
      Number(one.isVirtual) - Number(other.isVirtual) ||
      Number(one.isDeadEnd) - Number(other.isDeadEnd) ||
      one.cost - other.cost ||
      one.metric - other.metric ||
      naturally(one.name, other.name),
  )
  // The virtual names come from the adapter table alone, so an interface recognised by its name
  // can stand last in the order without being listed here.
  return { order: [...new Set(candidates.map(({ name }) => name))], virtualInterfaces }
}

export const probeWindowsNetworkOrder =
  (ask: Ask, release: string) =>
  async (signal: AbortSignal): Promise<RouteOrder> => {
    // Older releases lack these commands.
    if (Number.parseInt(release, 10) < 10) return NO_ROUTE_ORDER
    const limits = { limitMs: 5000, largestOutput: 262_144, signal }
    return parseWindowsNetworkOrder(await ask(powerShellPath(), runPowerShell(WINDOWS_NETWORK_QUERY), limits))
  }
