import { lookup } from 'node:dns/promises'
import { BlockList } from 'node:net'

const PRIVATE_NETWORKS = {
  ipv4: { '0.0.0.0': 8, '10.0.0.0': 8, '127.0.0.0': 8, '169.254.0.0': 16, '172.16.0.0': 12, '192.168.0.0': 16 },
  ipv6: { '::': 127, 'fc00::': 7, 'fe80::': 10 },
}

/** Whether a link names this computer or its local network. Where the link redirects to is not known here. */
export async function isPrivateAddress(url: string): Promise<boolean> {
  const networks = new BlockList()
  for (const type of ['ipv4', 'ipv6'] as const) {
    for (const [network, prefix] of Object.entries(PRIVATE_NETWORKS[type])) networks.addSubnet(network, prefix, type)
  }
  const host = new URL(url).hostname.replace(/^\[|\]$/g, '')
  const addresses = await lookup(host, { all: true }).catch(() => [])
  return addresses.some(({ address, family }) => networks.check(address, family === 6 ? 'ipv6' : 'ipv4'))
}
