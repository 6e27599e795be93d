/*
 * Turns the contract into the object that a page uses, by walking its tree and replacing each
 * operation with a function or a local value. Calls go straight out through the transport, while
 * pushes come in through one receiver and are handed out by `PageListeners`, which the whole page
 * shares.
 */
import type { LaunchValues } from '@shared/launch-values'
import type { PageTransport } from '@shared/page-transport'
import { contract, type DesktopAPI } from './contract'
import { type Call, isOperation, type Namespace, type Operation, type PageContext, type Push } from './operations'
import { PageListeners } from './page-listeners'

/** Makes a page's side of the whole contract. */
export function createDesktopAPI(transport: PageTransport): DesktopAPI {
  const listeners = new PageListeners()
  transport.receive((channel, payload) => listeners.deliver(channel, payload))

  const page: PageContext = {
    launchValues: transport.launchValues as LaunchValues,
    request: (channel, ...args) => transport.request(channel, args),
    nameFile: (file) => transport.nameFile(file),
    takeFile: (name) => transport.takeFile(name),
    listen: (push, listener) => listeners.add(push, listener),
    unlisten: (push, listener) => listeners.remove(push, listener),
    unlistenAll: (push) => listeners.removeAll(push),
    keyed: new Map(),
  }

  function build(entry: Operation | Namespace): unknown {
    if (!isOperation(entry)) {
      // Each level is frozen as it is built, so page code can't swap an operation for another.
      return Object.freeze(Object.fromEntries(Object.entries(entry).map(([name, child]) => [name, build(child)])))
    }
    switch (entry.kind) {
      case 'request':
        return (...args: unknown[]) => transport.request(entry.channel, args)
      case 'one-way':
        return (...args: unknown[]) => transport.send(entry.channel, args)
      case 'push':
        return (listener: (...payload: unknown[]) => void) => subscribe(page, entry, listener)
      case 'local':
        // Runs once while the tree is built, so a plain value such as `platform` is fixed from
        // then on.
        return entry.create(page)
    }
  }

  return build(contract) as DesktopAPI
}

function subscribe(page: PageContext, push: Push, listener: (...payload: unknown[]) => void) {
  // Must come before `listen`, or the new listener would be removed with the old ones.
  if (push.style === 'replace') page.unlistenAll(push)
  // A registry knows a callback once, so that one `off…` always ends it.
  if (push.style === 'registry') page.unlisten(push, listener)
  const remove = page.listen(push, listener)
  if (push.registration) return registerWithMain(page, push.registration, remove)
  return push.style === 'disposer' ? remove : undefined
}

function registerWithMain(page: PageContext, registration: NonNullable<Push['registration']>, remove: () => void) {
  // The listener is already in place locally, so a refusal is dropped rather than left as an
  // unhandled rejection.
  const tell = ({ channel }: Call) => void page.request(channel).catch(() => {})
  let isRegistered = true
  tell(registration.subscribe)
  return () => {
    // The main process counts: a second call must not take away another listener's share.
    if (!isRegistered) return
    isRegistered = false
    remove()
    tell(registration.unsubscribe)
  }
}
