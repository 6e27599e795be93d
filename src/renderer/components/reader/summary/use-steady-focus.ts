import { type FocusEvent, type RefObject, useLayoutEffect, useRef } from 'react'

const BOXES = '[role=checkbox]'

/**
 * A tick takes an item out of its list, and the focus with it. It then goes to the item that has taken the place, so
 * that one can tick on by keyboard. Spread the handlers on the element around the lists.
 */
export function useSteadyFocus(container: RefObject<HTMLElement | null>) {
  const place = useRef(-1)
  const boxes = () => [...(container.current?.querySelectorAll<HTMLElement>(BOXES) ?? [])]
  useLayoutEffect(() => {
    if (place.current < 0 || document.activeElement !== document.body) return
    boxes()
      .at(Math.min(place.current, boxes().length - 1))
      ?.focus()
  })
  return {
    onFocus: ({ target }: FocusEvent<HTMLElement>) => {
      place.current = boxes().indexOf(target)
    },
    onBlur: () => {
      place.current = -1
    },
  }
}
