import type { Milliseconds } from '../time/durations'
import { type Steps, WebmWalk } from './webm-walk'

const LACING = 0b0110
/** A block says how much later than its cluster it is, as a signed number of 16 bits. */
const LATEST_IN_CLUSTER_MS: Milliseconds = 2 ** 15 - 1

/**
 * Gives each packet of a WebM with Opus the time at which it is heard: the length of all sound before it. A page's
 * recorder gets its sound in bursts and stamps the packets with the time at which they came, and time also goes on while
 * the computer sleeps. Works in place and keeps every length, so a file can go through while it grows.
 */
export class PacketTimes extends WebmWalk {
  #clusterMs: Milliseconds = 0
  #soundMs: Milliseconds = 0

  /** Takes the pieces of one file in turn, cut anywhere. What is no such file stays as it is. */
  correct(bytes: Uint8Array<ArrayBuffer>): void {
    this.take(bytes)
  }

  protected override *onClusterTime(size: number): Steps<void> {
    this.#clusterMs = Math.min(Math.round(this.#soundMs), 256 ** size - 1)
    yield* this.writeInteger(this.#clusterMs, size)
  }

  /** One with several packets ends it. */
  protected override *onBlock(): Steps<number | null> {
    yield* this.writeInteger(Math.min(Math.round(this.#soundMs) - this.#clusterMs, LATEST_IN_CLUSTER_MS), 2)
    const flags = yield* this.readByte()
    if (flags & LACING) return null
    const kind = yield* this.readByte()
    const frames = (kind & 3) === 3 ? (yield* this.readByte()) & 63 : Math.min((kind & 3) + 1, 2)
    this.#soundMs += frames * frameMs(kind >> 3)
    return (kind & 3) === 3 ? 5 : 4
  }
}

/** The length of an Opus frame, by the configuration that its packet names. */
function frameMs(configuration: number): Milliseconds {
  const lengths = configuration < 12 ? [10, 20, 40, 60] : configuration < 16 ? [10, 20] : [2.5, 5, 10, 20]
  return lengths[configuration % lengths.length] ?? 0
}
