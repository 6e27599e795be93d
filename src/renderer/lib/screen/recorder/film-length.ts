import { type Steps, WebmWalk } from '@shared/audio/webm-walk'
import type { Milliseconds } from '@shared/time/durations'

/**
 * How far a film reaches that a page's recorder writes. Its sound waits there for the pictures of the same moment, so this
 * also tells how far they are encoded.
 */
export class FilmLength extends WebmWalk {
  encodedMs: Milliseconds = 0
  #clusterMs: Milliseconds = 0

  add(bytes: Uint8Array<ArrayBuffer>): void {
    this.take(bytes)
  }

  protected override *onClusterTime(size: number): Steps<void> {
    this.#clusterMs = yield* this.readInteger(size)
  }

  protected override *onBlock(): Steps<number> {
    this.encodedMs = this.#clusterMs + (yield* this.readInteger(2))
    return 2
  }
}
