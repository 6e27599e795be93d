/*
 * Keeps a page's callbacks in one set per channel. A push with `alsoOn` puts the same entry in two
 * sets, so a payload on either channel reaches the listener, and each way of removing it covers
 * both.
 */
import type { Unsubscribe } from '@shared/events'
import type { Push } from './operations'

type Listener = (...payload: never[]) => unknown

interface Entry {
  listener: Listener
}

/** The listeners of one page, by channel. A reload starts with none. */
export class PageListeners {
  readonly #byChannel = new Map<string, Set<Entry>>()

  add(push: Push, listener: Listener): Unsubscribe {
    // The wrapper gives each registration its own identity: a callback added twice runs twice, and
    // each disposer removes only its own entry, while `remove` drops both.
    const entry = { listener }
    const sets = this.#setsOf(push)
    for (const set of sets) set.add(entry)
    return () => {
      for (const set of sets) set.delete(entry)
    }
  }

  remove(push: Push, listener: Listener): void {
    for (const set of this.#setsOf(push)) {
      for (const entry of set) if (entry.listener === listener) set.delete(entry)
    }
  }

  removeAll(push: Push): void {
    for (const set of this.#setsOf(push)) set.clear()
  }

  deliver(channel: string, payload: unknown[]): void {
    // Iterates over a copy, so a listener that adds or removes others does not change who gets
    // this payload.
    for (const { listener } of [...(this.#byChannel.get(channel) ?? [])]) {
      try {
        listener(...(payload as never[]))
      } catch (error) {
        console.error(`[Bridge] a listener of ${channel} failed:`, error)
      }
    }
  }

  #setsOf({ channel, alsoOn }: Push): Set<Entry>[] {
    return (alsoOn ? [channel, alsoOn] : [channel]).map((name) => {
      const set = this.#byChannel.get(name) ?? new Set()
      // Stored even when new, since disposers hold on to this very set.
      this.#byChannel.set(name, set)
      return set
    })
  }
}
