import { expect, test } from 'vitest'
import { findConfiguredProxy, parseMacProxy, parseWindowsProxy } from './configured-proxy'

test.each([
  [{ https_proxy: 'http://proxy.example:3128', http_proxy: 'http://other.example' }, 'http://proxy.example:3128'],
  [{ HTTP_PROXY: 'proxy.example:3128' }, 'http://proxy.example:3128'],
  [{ all_proxy: 'socks5h://127.0.0.1:1080' }, 'socks5h://127.0.0.1:1080'],
  [{ all_proxy: 'ftp://proxy.example' }, null],
  [{}, null],
])('of %o the proxy is %s', async (environment, proxy) => {
  expect(await findConfiguredProxy('linux', environment)).toBe(proxy)
})

test.each([
  ['0x1', '127.0.0.1:7890', 'http://127.0.0.1:7890'],
  ['0x1', 'http=one.example:80;https=two.example:81', 'http://two.example:81'],
  ['0x1', 'socks=one.example:1080', 'socks4://one.example:1080'],
  ['0x1', 'ftp=one.example:21', null],
  ['0x0', '127.0.0.1:7890', null],
])('Windows with ProxyEnable %s and ProxyServer %s has %s', (isOn, servers, proxy) => {
  const settings = `    ProxyEnable    REG_DWORD    ${isOn}\r\n    ProxyServer    REG_SZ    ${servers}\r\n`
  expect(parseWindowsProxy(settings)).toBe(proxy)
})

test('macOS names the proxy of each protocol', () => {
  const web = '  HTTPEnable : 1\n  HTTPPort : 8080\n  HTTPProxy : one.example\n'
  expect(parseMacProxy(`<dictionary> {\n${web}  HTTPSEnable : 0\n}`)).toBe('http://one.example:8080')
  const socks = '  SOCKSEnable : 1\n  SOCKSPort : 1080\n  SOCKSProxy : two.example\n'
  expect(parseMacProxy(`<dictionary> {\n  HTTPEnable : 0\n${socks}}`)).toBe('socks5://two.example:1080')
  expect(parseMacProxy('<dictionary> {\n  HTTPSEnable : 0\n}')).toBe(null)
})
