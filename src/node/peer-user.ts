import { readFileSync } from 'node:fs'
import type { Socket } from 'node:net'

const ROOT = 0

/**
 * Returns whether the other end of a loopback connection belongs to another user of this computer. Only Linux says so;
 * elsewhere this returns false. Root does not count: it can read the store anyway, and port relays run as root.
 */
export function isFromAnotherUser({ remotePort, localPort }: Socket): boolean {
  return ['/proc/net/tcp', '/proc/net/tcp6']
    .flatMap(readSockets)
    .some(
      ({ port, peerPort, uid }) =>
        port === remotePort && peerPort === localPort && uid !== ROOT && uid !== process.getuid?.(),
    )
}

function readSockets(tablePath: string): { port: number; peerPort: number; uid: number }[] {
  const portOf = (address = '') => Number.parseInt(address.slice(-4), 16)
  try {
    const [, ...lines] = readFileSync(tablePath, 'utf8').trim().split('\n')
    return lines
      .map((line) => line.trim().split(/\s+/))
      .map((columns) => ({ port: portOf(columns[1]), peerPort: portOf(columns[2]), uid: Number(columns[7]) }))
  } catch {
    return []
  }
}
