// @vitest-environment jsdom
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FirewallState } from '#shared/lan/bridge'
import { lanEndpointIp } from './endpoint-ip'
import { LanFirewallAccess } from './firewall-access'
import { AddressChoice, CopyLink, useLinkChoice } from './link'

let root: Root
const draw = (view: ReactNode) => act(async () => root.render(view))
const press = (name: string) =>
  act(async () => {
    const buttons = [...document.querySelectorAll('button')]
    buttons.find((button) => [button.textContent, button.ariaLabel].includes(name))!.click()
  })

beforeEach(() => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  document.body.innerHTML = '<div></div>'
  root = createRoot(document.body.firstElementChild!)
})
afterEach(async () => {
  await act(async () => root.unmount())
  vi.unstubAllGlobals()
})

test.each([
  ['http://192.168.1.20:21000/#token=a', '192.168.1.20'],
  [' 10.0.0.1 ', '10.0.0.1'],
  ['10.0.0.1:80?a', '10.0.0.1'],
  ['10.0.0.01', undefined],
  ['10.0.0.256', undefined],
  ['10.0.0.1.de', undefined],
  ['stage.local', undefined],
  ['', undefined],
])('the address in %j is %j', (endpoint, address) => expect(lanEndpointIp(endpoint)).toBe(address))

test('an answer about the firewall is shown only for the address that was asked about', async () => {
  const answers: ((state: FirewallState) => void)[] = []
  const check = () => new Promise((resolve) => answers.push((state) => resolve({ state })))
  vi.stubGlobal('ombrixLanFirewall', { check, openSettings: async () => false })
  await draw(<LanFirewallAccess localAddress="10.0.0.1" />)
  await press('检查局域网连接')
  expect(document.body.textContent).toContain('正在检查…')
  await act(async () => answers[0]!('block-rule'))
  expect(document.body.textContent).toContain('阻止本软件')
  await press('打开防火墙设置')
  expect(document.querySelector('[role="alert"]')?.textContent).toContain('未能打开')

  await press('关闭')
  await press('检查局域网连接')
  await draw(<LanFirewallAccess localAddress="10.0.0.2" />)
  await act(async () => answers[1]!('allow-rule'))
  expect(document.querySelector('[role="dialog"]')).toBeNull()
})

function Shared({ links }: { links: string[] }) {
  const choice = useLinkChoice(links)
  return (
    <>
      <AddressChoice {...choice} />
      <CopyLink link={choice.link} copy="复制" copied="已复制" name="链接" />
    </>
  )
}

test('what is shown, copied and chosen follows the addresses of the computer', async () => {
  const copied: string[] = []
  const copyText = vi.fn(async (text: string) => copied.push(text) > 0)
  vi.stubGlobal('ombrixDesktop', { copyText })
  const links = ['http://10.0.0.1:2/#a', 'http://10.0.0.2:2/#a']
  const field = () => document.querySelector('input')?.value
  const choose = (host: string) =>
    act(async () => {
      const list = document.querySelector('select')!
      list.value = host
      list.dispatchEvent(new Event('change', { bubbles: true }))
    })

  await draw(<Shared links={links} />)
  await choose('10.0.0.2:2')
  await press('复制')
  expect(copied).toEqual([links[1]])
  expect(document.querySelector('button')?.textContent).toBe('已复制')

  // The chosen address is gone, and stays unchosen when it is back.
  await draw(<Shared links={links.slice(0, 1)} />)
  expect(document.querySelector('button')?.textContent).toBe('复制')
  await draw(<Shared links={links} />)
  copyText.mockRejectedValue(new Error('refused'))
  await press('复制')
  expect(field()).toBe(links[0])
})
