import type { Rectangle } from '@shared/geometry'
import type { X11Connection } from './connection'

/** In pixels. */
export interface Monitor extends Rectangle {
  /** The atom of its name, by which the browser knows it. */
  id: number
}

const GET_MONITORS = 42
const ONLY_ACTIVE = 1
const HEADER_BYTES = 24
const MONITOR_BYTES = 24

/** In the order in which the browser's picker shows them. */
export async function listMonitors(x11: X11Connection): Promise<Monitor[]> {
  const { majorOpcode } = await x11.extension<{ majorOpcode: number }>('randr')
  const reply = await x11.requestUnknown(majorOpcode, GET_MONITORS, [x11.root, ONLY_ACTIVE])
  const monitors: Monitor[] = []
  for (let at = HEADER_BYTES; monitors.length < reply.readUInt32LE(4); ) {
    const [x, y] = [reply.readInt16LE(at + 8), reply.readInt16LE(at + 10)]
    const [width, height] = [reply.readUInt16LE(at + 12), reply.readUInt16LE(at + 14)]
    monitors.push({ id: reply.readUInt32LE(at), x, y, width, height })
    at += MONITOR_BYTES + 4 * reply.readUInt16LE(at + 6)
  }
  return monitors
}
