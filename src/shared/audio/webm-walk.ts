const FILE_HEAD = 0x1a45dfa3
const SEGMENT = 0x18538067
const CLUSTER = 0x1f43b675
const CLUSTER_TIME = 0xe7
const BLOCK_GROUP = 0xa0
const BLOCKS = [0xa1, 0xa3]

export type Steps<Result> = Generator<undefined, Result, undefined>

/** Goes through a WebM while it grows, in pieces that are cut anywhere. What is no such file ends it. */
export abstract class WebmWalk {
  readonly #walk = this.#readElements()
  #bytes = new Uint8Array()
  #at = 0

  protected take(bytes: Uint8Array<ArrayBuffer>): void {
    this.#bytes = bytes
    this.#at = 0
    this.#walk.next()
  }

  /** The time of a cluster, an integer of `size` bytes, comes next. */
  protected abstract onClusterTime(size: number): Steps<void>

  /** The time of a block comes next, and counts from that of its cluster. Returns how many bytes it has read, or null to end. */
  protected abstract onBlock(): Steps<number | null>

  *#readElements(): Steps<void> {
    if ((yield* this.#readNumber(true)) !== FILE_HEAD) return
    yield* this.#skip(yield* this.#readNumber(false))
    while (true) {
      const id = yield* this.#readNumber(true)
      const size = yield* this.#readNumber(false)
      if (id === SEGMENT || id === CLUSTER || id === BLOCK_GROUP) continue
      if (id === CLUSTER_TIME) yield* this.onClusterTime(size)
      else if (BLOCKS.includes(id)) {
        // The number of its track.
        yield* this.#skip(1)
        const readBytes = yield* this.onBlock()
        if (readBytes === null) return
        yield* this.#skip(size - 1 - readBytes)
      } else yield* this.#skip(size)
    }
  }

  /** The number of leading zero bits tells how many bytes follow. An id keeps the bit after them. */
  *#readNumber(isId: boolean): Steps<number> {
    const first = yield* this.readByte()
    const more = Math.clz32(first) - 24
    return yield* this.readInteger(more, isId ? first : first & (0x7f >> more))
  }

  protected *readInteger(size: number, start = 0): Steps<number> {
    let value = start
    for (let left = size; left > 0; left--) value = value * 256 + (yield* this.readByte())
    return value
  }

  protected *writeInteger(value: number, size: number): Steps<void> {
    for (let left = size - 1; left >= 0; left--) {
      yield* this.#wait()
      this.#bytes[this.#at++] = Math.floor(value / 256 ** left)
    }
  }

  protected *readByte(): Steps<number> {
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
