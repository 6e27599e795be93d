import type { Milliseconds } from '../time/durations'

const FILE_HEAD = 0x1a45dfa3
const SEGMENT = 0x18538067
const CLUSTER = 0x1f43b675
const CLUSTER_TIME = 0xe7
const BLOCK_GROUP = 0xa0
const BLOCKS = [0xa1, 0xa3]
const LACING = 0b0110
/** A block says how much later than its cluster it is, as a signed number of 16 bits. */
const LATEST_IN_CLUSTER_MS: Milliseconds = 2 ** 15 - 1

type Steps<Result> = Generator<undefined, Result, undefined>

/**
 * Gives each packet of a WebM with Opus the time at which it is heard: the length of all sound before it. A page's
 * recorder gets its sound in bursts and stamps the packets with the time at which they came, and time also goes on while
 * the computer sleeps. Works in place and keeps every length, so a file can go through while it grows.
 */
export class PacketTimes {
  readonly #walk = this.#readElements()
  #bytes = new Uint8Array()
  #at = 0
  #clusterMs: Milliseconds = 0
  #soundMs: Milliseconds = 0

  /** Takes the pieces of one file in turn, cut anywhere. What is no such file stays as it is. */
  correct(bytes: Uint8Array<ArrayBuffer>): void {
    this.#bytes = bytes
    this.#at = 0
    this.#walk.next()
  }

  *#readElements(): Steps<void> {
    if ((yield* this.#readNumber(true)) !== FILE_HEAD) return
    yield* this.#skip(yield* this.#readNumber(false))
    while (true) {
      const id = yield* this.#readNumber(true)
      const size = yield* this.#readNumber(false)
      if (id === SEGMENT || id === CLUSTER || id === BLOCK_GROUP) continue
      if (id === CLUSTER_TIME) {
        this.#clusterMs = Math.min(Math.round(this.#soundMs), 256 ** size - 1)
        yield* this.#writeInteger(this.#clusterMs, size)
      } else if (BLOCKS.includes(id)) {
        const headBytes = yield* this.#setBlockTime()
        if (headBytes === null) return
        yield* this.#skip(size - headBytes)
      } else yield* this.#skip(size)
    }
  }

  /** Returns how much of the block it has read, or null for one with several packets. */
  *#setBlockTime(): Steps<number | null> {
    yield* this.#skip(1)
    yield* this.#writeInteger(Math.min(Math.round(this.#soundMs) - this.#clusterMs, LATEST_IN_CLUSTER_MS), 2)
    const flags = yield* this.#readByte()
    if (flags & LACING) return null
    const kind = yield* this.#readByte()
    const frames = (kind & 3) === 3 ? (yield* this.#readByte()) & 63 : Math.min((kind & 3) + 1, 2)
    this.#soundMs += frames * frameMs(kind >> 3)
    return (kind & 3) === 3 ? 6 : 5
  }

  /** The number of leading zero bits tells how many bytes follow. An id keeps the bit after them. */
  *#readNumber(isId: boolean): Steps<number> {
    const first = yield* this.#readByte()
    const more = Math.clz32(first) - 24
    let value = isId ? first : first & (0x7f >> more)
    for (let left = more; left > 0; left--) value = value * 256 + (yield* this.#readByte())
    return value
  }

  *#writeInteger(value: number, size: number): Steps<void> {
    for (let left = size - 1; left >= 0; left--) {
      yield* this.#wait()
      this.#bytes[this.#at++] = Math.floor(value / 256 ** left)
    }
  }

  *#readByte(): Steps<number> {
    yield* this.#wait()
    return this.#bytes[this.#at++] ?? 0
  }

  *#skip(count: number): Steps<void> {
    for (let left = count; left > 0; ) {
      yield* this.#wait()
      const here = Math.min(left, this.#bytes.length - this.#at)
      this.#at += here
      left -= here
    }
  }

  *#wait(): Steps<void> {
    while (this.#at >= this.#bytes.length) yield
  }
}

/** The length of an Opus frame, by the configuration that its packet names. */
function frameMs(configuration: number): Milliseconds {
  const lengths = configuration < 12 ? [10, 20, 40, 60] : configuration < 16 ? [10, 20] : [2.5, 5, 10, 20]
  return lengths[configuration % lengths.length] ?? 0
}
