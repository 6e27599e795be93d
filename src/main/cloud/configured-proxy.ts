import { runProgram } from '@node/processes/run'
import { MINUTE, SECOND } from '@shared/time/durations'

const WINDOWS_SETTINGS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'
/** Each look runs a program. A laptop that comes home from the office has another proxy, or none. */
const KNOWN_FOR_MS = MINUTE

let known: { proxy: Promise<string | null>; at: number } | null = null

/**
 * The address of the HTTP or SOCKS proxy that is set on this computer: in the environment, as on Linux, or in the
 * settings of Windows or macOS. Never rejects.
 */
export async function findConfiguredProxy(platform: string, environment = process.env): Promise<string | null> {
  for (const name of ['https_proxy', 'http_proxy', 'all_proxy']) {
    const proxy = environment[name] || environment[name.toUpperCase()]
    if (proxy) return toProxyUrl(proxy)
  }
  if (platform === 'linux') return null
  if (!known || Math.abs(Date.now() - known.at) > KNOWN_FOR_MS) {
    known = { proxy: readSystemProxy(platform), at: Date.now() }
  }
  return known.proxy
}

async function readSystemProxy(platform: string): Promise<string | null> {
  if (platform === 'win32') return parseWindowsProxy(await read('reg', ['query', WINDOWS_SETTINGS]))
  return parseMacProxy(await read('scutil', ['--proxy']))
}

export function parseWindowsProxy(settings: string): string | null {
  const [, servers] = /ProxyServer\s+REG_SZ\s+(\S+)/.exec(settings) ?? []
  if (!servers || !/ProxyEnable\s+REG_DWORD\s+0x1\b/.test(settings)) return null
  if (!servers.includes('=')) return toProxyUrl(servers)
  // One for each protocol: "http=one:80;https=other:80;socks=third:1080".
  const serverFor = (protocol: string) => new RegExp(`(?:^|;)${protocol}=([^;]+)`).exec(servers)?.[1]
  const [server, socksServer] = [serverFor('https') ?? serverFor('http'), serverFor('socks')]
  if (server) return toProxyUrl(server)
  // Windows speaks the older version with it.
  return socksServer ? toProxyUrl(socksServer, 'socks4') : null
}

export function parseMacProxy(settings: string): string | null {
  const setting = (key: string) => new RegExp(`^\\s*${key} : (\\S+)`, 'm').exec(settings)?.[1]
  const kind = ['HTTPS', 'HTTP', 'SOCKS'].find((each) => setting(`${each}Enable`) === '1')
  const server = `${setting(`${kind}Proxy`)}:${setting(`${kind}Port`)}`
  return kind ? toProxyUrl(server, kind === 'SOCKS' ? 'socks5' : 'http') : null
}

/** Null for other kinds. */
function toProxyUrl(address: string, protocol = 'http'): string | null {
  const url = address.includes('://') ? address : `${protocol}://${address}`
  return /^(http|socks(4a?|5h?)?):/i.test(url) && URL.canParse(url) ? url : null
}

async function read(program: string, args: string[]): Promise<string> {
  const result = await runProgram(program, args, { timeoutMs: 5 * SECOND }).catch(() => null)
  return result?.stdout ?? ''
}
