/**
 * Handles an event after the page's own listeners, also when one of them stops it. Cancelling it any earlier would
 * make editors and menus, which look at `defaultPrevented`, ignore it.
 */
export function afterThePage<Name extends keyof WindowEventMap>(
  name: Name,
  concerns: (event: WindowEventMap[Name]) => boolean,
  act: (event: WindowEventMap[Name]) => void,
): void {
  const follow = (event: WindowEventMap[Name]) => {
    if (!concerns(event)) return
    const done = new AbortController()
    const actIfLast = (heard: Event) => {
      const isLast =
        event.cancelBubble || (event.currentTarget === window && event.eventPhase !== Event.CAPTURING_PHASE)
      if (heard === event && isLast && !event.defaultPrevented) act(event)
    }
    for (const target of event.composedPath()) {
      for (const capture of [true, false]) target.addEventListener(name, actIfLast, { capture, signal: done.signal })
    }
    setTimeout(() => done.abort())
  }
  addEventListener(name, follow, { capture: true })
}

export function cancel(event: Event): void {
  event.preventDefault()
}
