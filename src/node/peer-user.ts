import { readFileSync } from 'node:fs'
import type { Socket } from 'node:net'

const ROOT = 0
const ESTABLISHED = 1

/**
 * Returns whether the other end of a loopback connection belongs to another user of this computer, or is closed, so that
 * nobody can tell. Only Linux says so; elsewhere this returns false. Root does not count: it can read the store anyway,
 * and port relays run as root.
 */
export function isFromAnotherUser({ remotePort, localPort }: Socket): boolean {
  const findSocket = (port?: number, peerPort?: number) =>
    readSockets().find((socket) => socket.port === port && socket.peerPort === peerPort)
  const peer = findSocket(remotePort, localPort)
  // A socket that its program has closed counts as root's. So this end is read last: it shows whether that had happened.
  const isClosed = process.platform === 'linux' && findSocket(localPort, remotePort)?.state !== ESTABLISHED
  return isClosed || (peer !== undefined && peer.uid !== ROOT && peer.uid !== process.getuid?.())
}

function readSockets(): { port: number; peerPort: number; state: number; uid: number }[] {
  return ['/proc/net/tcp', '/proc/net/tcp6'].flatMap((tablePath) => {
    try {
      const [, ...lines] = readFileSync(tablePath, 'utf8').trim().split('\n')
      return lines.map((line) => {
        const [, local = '', remote = '', state = '', , , , uid] = line.trim().split(/\s+/)
        const portOf = (address: string) => Number.parseInt(address.slice(-4), 16)
        return { port: portOf(local), peerPort: portOf(remote), state: Number.parseInt(state, 16), uid: Number(uid) }
      })
    } catch {
      return []
    }
  })
}
