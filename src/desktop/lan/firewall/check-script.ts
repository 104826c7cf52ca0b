/**
 * Asks Windows whether connections may come in to a program, in one word. It only reads, and what varies comes
 * through the environment, never as part of this text.
 */
export const CHECK_SCRIPT = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
$env:PSModulePath = Join-Path $PSHOME 'Modules'
function Tell($word) { [Console]::Out.Write($word); exit 0 }
try {
  $program = $env:OMBRIX_LAN_PROGRAM
  $local = $env:OMBRIX_LAN_LOCAL
  $peer = $env:OMBRIX_LAN_PEER

  if ($peer) {
    $sources = @(Find-NetRoute -RemoteIPAddress $peer | ForEach-Object { [string]$_.IPAddress } |
      Where-Object { $_ } | Select-Object -Unique)
    if ($sources.Count -ne 1) { Tell 'unknown' }
    if ($local -and $sources[0] -ne $local) { Tell 'unknown' }
    $local = $sources[0]
  }

  if ($local) {
    $addresses = @(Get-NetIPAddress -AddressFamily IPv4 -IPAddress $local -PolicyStore ActiveStore |
      Where-Object { 'Preferred', 'Deprecated' -contains [string]$_.AddressState })
    if ($addresses.Count -ne 1) { Tell 'unknown' }
    $networks = @(Get-NetConnectionProfile -InterfaceIndex $addresses[0].InterfaceIndex)
  } else {
    $networks = @(Get-NetConnectionProfile)
    if ($networks.Count -gt 1) {
      $physical = @(Get-NetAdapter -Physical | Where-Object { [string]$_.Status -eq 'Up' } |
        ForEach-Object { $_.InterfaceIndex })
      $networks = @($networks | Where-Object { $physical -contains $_.InterfaceIndex })
    }
  }

  $categories = @($networks | ForEach-Object { [string]$_.NetworkCategory } | Select-Object -Unique)
  if ($categories.Count -ne 1) { Tell 'unknown' }
  $name = $categories[0]
  if ($name -eq 'DomainAuthenticated') { $name = 'Domain' }
  $bit = @{ Domain = 1; Private = 2; Public = 4 }[$name]
  if (-not $bit) { Tell 'unknown' }

  $firewall = Get-NetFirewallProfile -Name $name -PolicyStore ActiveStore
  if ([string]$firewall.Enabled -eq 'False') { Tell 'firewall-off' }
  if ([string]$firewall.Enabled -ne 'True') { Tell 'unknown' }
  if ([string]$firewall.AllowInboundRules -eq 'False') { Tell 'unknown' }

  $filters = @(Get-NetFirewallApplicationFilter -PolicyStore ActiveStore | Where-Object {
    (-not $_.Package -or $_.Package -eq 'Any') -and
      [Environment]::ExpandEnvironmentVariables([string]$_.Program) -eq $program
  })
  $allowed = $false
  foreach ($filter in $filters) {
    $rules = @(Get-NetFirewallRule -AssociatedNetFirewallApplicationFilter $filter -PolicyStore ActiveStore -TracePolicyStore)
    foreach ($rule in $rules) {
      if ([string]$rule.Enabled -ne 'True' -or [string]$rule.Direction -ne 'Inbound') { continue }
      $applies = $false
      foreach ($value in ([string]$rule.Profile -split ',')) {
        $value = $value.Trim()
        if ($value -eq $name -or $value -eq 'Any' -or $value -eq '0') { $applies = $true }
        if ($value -match '^[1-7]$' -and ([int]$value -band $bit)) { $applies = $true }
      }
      if (-not $applies) { continue }
      $isLocal = [string]$rule.PolicyStoreSourceType -eq 'Local'
      if ($isLocal -and [string]$firewall.AllowLocalFirewallRules -eq 'False') { continue }
      if ([string]$rule.Action -eq 'Block') { Tell 'block-rule' }
      if ([string]$rule.Action -eq 'Allow') { $allowed = $true }
    }
  }
  if ($allowed) { Tell 'allow-rule' }
  Tell 'no-rule'
} catch {
  Tell 'unknown'
}
`
