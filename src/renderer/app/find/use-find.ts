import { desktop, logFailure } from '@renderer/lib/desktop'
import { useSubscription } from '@renderer/lib/use-subscription'
import type { FindResult } from '@shared/find-result'
import type { Rectangle } from '@shared/geometry'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { type FindCount, findCountFor } from './find-count'

interface FindState {
  text: string
  forward: boolean
  /** The place of the bar's own field among the matches, once a search has come by it. */
  boxOrdinal: number | null
  /** The newest request that the main process has replied to; results of older ones are late. */
  requestId: number
}

/** Searches the page while the component is mounted. `box` is the field that holds the text. */
export function useFind(box: RefObject<HTMLInputElement | null>) {
  const state = useRef<FindState>({ text: '', forward: true, boxOrdinal: null, requestId: 0 }).current
  const [count, setCount] = useState<FindCount | null>(null)

  async function search(text: string, { forward = true, findNext = false } = {}) {
    Object.assign(state, { text, forward, boxOrdinal: findNext ? state.boxOrdinal : null })
    if (!text) {
      setCount(null)
      return stopFinding()
    }
    const requestId = await desktop.find
      .start({ text, forward, findNext })
      .catch(logFailure('[FindInPage] the search failed:'))
    if (requestId === null) setCount(null)
    else state.requestId = Math.max(state.requestId, requestId)
  }

  function onResult(result: FindResult) {
    if (!state.text || result.requestId < state.requestId) return
    const isOnBox = box.current !== null && isAreaOf(box.current, result.selectionArea)
    if (isOnBox) state.boxOrdinal = result.activeMatchOrdinal
    if (isOnBox && result.matches > 1) void search(state.text, { forward: state.forward, findNext: true })
    else setCount(findCountFor(result, state.boxOrdinal))
  }

  useSubscription(desktop.find.onResult, onResult)
  useEffect(() => stopFinding, [])

  return { count, search, step: (forward: boolean) => search(state.text, { forward, findNext: true }) }
}

function stopFinding(): void {
  desktop.find.stop().catch(logFailure('[FindInPage] the search did not stop:'))
}

/** A match in a field is reported as the whole field. The page's zoom scales one of the two, so only shapes are compared. */
function isAreaOf(field: HTMLElement, area: Rectangle | null): boolean {
  if (!area?.width) return false
  const bounds = field.getBoundingClientRect()
  const scale = bounds.width / area.width
  return (['x', 'y', 'height'] as const).every((measure) => Math.abs(area[measure] * scale - bounds[measure]) < 1)
}
