export type Unsubscribe = () => void

/** Event names with the arguments that their listeners get. */
type EventMap<Events> = { [Name in keyof Events]: unknown[] }

/** The listening side of an `Emitter`, for interfaces. */
export interface Listenable<Events extends EventMap<Events>> {
  on<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Unsubscribe
  once<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Unsubscribe
}

/** Typed events. A listener that throws is logged and does not keep the event from the others. */
export class Emitter<Events extends EventMap<Events>> implements Listenable<Events> {
  readonly #listeners: { [Name in keyof Events]?: Set<(...args: Events[Name]) => void> } = {}

  on<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Unsubscribe {
    const listeners = this.#listeners[name] ?? new Set<(...args: Events[Name]) => void>()
    this.#listeners[name] = listeners
    const entry = (...args: Events[Name]) => listener(...args)
    listeners.add(entry)
    return () => void listeners.delete(entry)
  }

  once<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): Unsubscribe {
    const unsubscribe = this.on(name, (...args) => {
      unsubscribe()
      listener(...args)
    })
    return unsubscribe
  }

  emit<Name extends keyof Events>(name: Name, ...args: Events[Name]): void {
    for (const listener of [...(this.#listeners[name] ?? [])]) {
      try {
        listener(...args)
      } catch (error) {
        console.error(`[Events] a listener of ${String(name)} failed:`, error)
      }
    }
  }
}
