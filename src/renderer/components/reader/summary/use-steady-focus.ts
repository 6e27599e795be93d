import { isFocusLost } from '@renderer/components/ui/take-lost-focus'
import { type FocusEvent, type RefObject, useLayoutEffect, useRef } from 'react'

const CONTROLS = 'button, input'

/**
 * A change, such as a tick, takes a control out of its list, and the focus with it. It then goes to the item that has
 * taken the place, so that one can go on by keyboard. Spread the handlers on the element around the lists.
 */
export function useSteadyFocus(container: RefObject<HTMLElement | null>, items = '[role=checkbox]') {
  const place = useRef(-1)
  const findItems = () => [...(container.current?.querySelectorAll<HTMLElement>(items) ?? [])]
  useLayoutEffect(() => {
    // From a control that was busy the person may have gone elsewhere.
    if (!isFocusLost() && !container.current?.contains(document.activeElement)) place.current = -1
    if (place.current < 0 || !isFocusLost()) return
    const item = findItems().at(Math.min(place.current, findItems().length - 1))
    const control = item?.matches(CONTROLS) ? item : item?.querySelector<HTMLElement>(CONTROLS)
    control?.focus()
  })
  return {
    onFocus: ({ target }: FocusEvent<HTMLElement>) => {
      place.current = findItems().findIndex((item) => item.contains(target))
    },
    onBlur: ({ target }: FocusEvent<HTMLElement>) => {
      // What is busy with the change cannot hold the focus meanwhile.
      if (!target.matches(':disabled')) place.current = -1
    },
  }
}
