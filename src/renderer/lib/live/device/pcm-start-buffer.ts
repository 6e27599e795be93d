type FrameSink = (frame: Int16Array) => void

/** Holds the frames that are captured while the engine starts, so that the first words are not lost. */
export class PcmStartBuffer {
  #held: Int16Array[] = []
  #sink: FrameSink | null = null

  get isOpen(): boolean {
    return this.#sink !== null
  }

  push(frame: Int16Array): void {
    if (this.#sink) this.#sink(frame)
    else this.#held.push(frame)
  }

  /** Delivers the held frames in order and returns their number. The first sink stays. */
  open(sink: FrameSink): number {
    if (this.isOpen) return 0
    this.#sink = sink
    const held = this.#held.splice(0)
    for (const frame of held) sink(frame)
    return held.length
  }

  /** Returns how many frames were dropped. */
  discard(): number {
    return this.#held.splice(0).length
  }
}
