import type { LookupAddress } from 'node:dns'
import { lookup } from 'node:dns/promises'
import { BlockList } from 'node:net'
import { AppError } from '@shared/errors'
import { INTO_LOCAL_NETWORK } from '@shared/failure-texts'

const PRIVATE_NETWORKS = {
  ipv4: {
    ...{ '0.0.0.0': 8, '10.0.0.0': 8, '100.64.0.0': 10, '127.0.0.0': 8 },
    ...{ '169.254.0.0': 16, '172.16.0.0': 12, '192.168.0.0': 16, '224.0.0.0': 3 },
  },
  ipv6: { '::': 127, 'fc00::': 7, 'fe80::': 10, 'ff00::': 8 },
}

export class PrivateAddressError extends AppError {
  override name = 'PrivateAddressError'

  constructor() {
    super('PRIVATE_ADDRESS', INTO_LOCAL_NETWORK)
  }
}

/** Whether a link names this computer or its local network. Where it redirects to, only `startPublicProxy` knows. */
export async function isPrivateAddress(url: string): Promise<boolean> {
  const host = new URL(url).hostname.replace(/^\[|\]$/g, '')
  return (await lookup(host, { all: true }).catch(() => [])).some(isInPrivateNetwork)
}

export function isInPrivateNetwork({ address, family }: LookupAddress): boolean {
  const networks = new BlockList()
  for (const type of ['ipv4', 'ipv6'] as const) {
    for (const [network, prefix] of Object.entries(PRIVATE_NETWORKS[type])) networks.addSubnet(network, prefix, type)
  }
  // In a network without IPv4, a site's IPv4 address comes inside one of these.
  for (const [network, prefix] of Object.entries(PRIVATE_NETWORKS.ipv4)) {
    networks.addSubnet(`64:ff9b::${network}`, 96 + prefix, 'ipv6')
  }
  return networks.check(address, family === 6 ? 'ipv6' : 'ipv4')
}
