import { type ByteRange, toUnsentRanges, type UnsentRangeMs } from '@renderer/lib/upload/unsent-ranges'
import { PCM_BYTES_PER_MS } from '@shared/cloud/relay'
import { MINUTE, type Milliseconds } from '@shared/time/durations'

/** At most this much is held, and as much of the sent sound is kept for a rejoin. */
const MAX_HELD_BYTES = MINUTE * PCM_BYTES_PER_MS

export type PcmChunk = ArrayBufferView<ArrayBuffer>

/** `start` and `end` count bytes from the first one of the recording. */
interface TimelineEntry extends ByteRange {
  chunk: PcmChunk
}

/** One per recording. Knows where each captured chunk lies, and whether it reached the relay. */
export class LivePcmTimeline {
  droppedBytes = 0
  #capturedBytes = 0
  #held: TimelineEntry[] = []
  #recentlySent: TimelineEntry[] = []
  /** What the current stream has carried. It has no gaps: the times of its words depend on that. */
  #stream: ByteRange = { start: 0, end: 0 }
  #unsent: ByteRange[] = []

  get heldCount(): number {
    return this.#held.length
  }

  get heldMs(): Milliseconds {
    return (this.#capturedBytes - this.#nextByte) / PCM_BYTES_PER_MS
  }

  get streamBytes(): number {
    return this.#stream.end - this.#stream.start
  }

  /** False when capturing this chunk would drop an older one. */
  hasRoomFor(chunk: PcmChunk): boolean {
    return this.#capturedBytes + chunk.byteLength - this.#nextByte <= MAX_HELD_BYTES
  }

  capture(chunk: PcmChunk): void {
    while (this.#held.length > 0 && !this.hasRoomFor(chunk)) this.#dropOldest()
    const start = this.#capturedBytes
    this.#capturedBytes += chunk.byteLength
    this.#held.push({ chunk, start, end: this.#capturedBytes })
  }

  peek(): TimelineEntry | undefined {
    return this.#held[0]
  }

  takeNext(): TimelineEntry | undefined {
    return this.#held.shift()
  }

  unshift(entry: TimelineEntry): void {
    this.#held.unshift(entry)
  }

  markSent(entry: TimelineEntry): void {
    this.#stream.end = entry.end
    this.#recentlySent.push(entry)
    while (entry.end - (this.#recentlySent[0]?.start ?? entry.end) > MAX_HELD_BYTES) this.#recentlySent.shift()
  }

  /** Returns the stretch that the new stream carries; its end moves as chunks are sent. */
  beginFreshStream(): Readonly<ByteRange> {
    this.#stream = { start: this.#nextByte, end: this.#nextByte }
    this.#recentlySent = []
    return this.#stream
  }

  /** Holds again what the stream carried after that many bytes. Returns null, or why the stream can't go on there. */
  rewindTo(forwardedBytes: number): string | null {
    const position = this.#stream.start + forwardedBytes
    if (!(forwardedBytes >= 0 && position <= this.#stream.end)) return 'byte_count'
    if (this.#nextByte !== this.#stream.end || this.#capturedBytes - position > MAX_HELD_BYTES) return 'audio_dropped'
    const again = this.#recentlySent.filter(({ start }) => start >= position)
    if ((again[0]?.start ?? this.#stream.end) !== position) return 'audio_not_kept'

    this.#recentlySent.length -= again.length
    this.#held.unshift(...again)
    this.#stream.end = position
    return null
  }

  /** The stream's sound after that many bytes was never transcribed. */
  noteUnforwarded(bytes: unknown, { start, end }: ByteRange = this.#stream): void {
    if (typeof bytes === 'number' && start + bytes < end) this.#unsent.push({ start: start + Math.max(0, bytes), end })
  }

  noteTailLost(bytes: number, stream: ByteRange = this.#stream): void {
    this.noteUnforwarded(stream.end - stream.start - bytes, stream)
  }

  /** Without what is still held. */
  unsentSoFar(): UnsentRangeMs[] {
    return toUnsentRanges(this.#unsent)
  }

  unsentAtStop(): UnsentRangeMs[] {
    return toUnsentRanges([...this.#unsent, { start: this.#nextByte, end: this.#capturedBytes }])
  }

  get #nextByte(): number {
    return this.#held[0]?.start ?? this.#capturedBytes
  }

  #dropOldest(): void {
    const entry = this.#held.shift()
    if (!entry) return
    this.droppedBytes += entry.chunk.byteLength
    const last = this.#unsent.at(-1)
    if (last?.end === entry.start) last.end = entry.end
    else this.#unsent.push({ start: entry.start, end: entry.end })
  }
}
