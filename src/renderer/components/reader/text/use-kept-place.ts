import {
  findTextScroller,
  holdPlaceInText,
  type PlaceInText,
  readPlaceInText,
} from '@renderer/lib/reader/place-in-text'
import type { TranscriptLayout } from '@renderer/lib/reader/transcript-lines'
import { useEffect, useLayoutEffect, useRef } from 'react'

/** Corrected words and speakers arrive while somebody reads. Their line stays where it is. */
export function useKeptPlace(layout: TranscriptLayout): void {
  const place = useRef<PlaceInText>(null)
  const shown = useRef(layout)

  useEffect(() => {
    const scroller = findTextScroller()
    const remember = () => {
      place.current = readPlaceInText()
    }
    scroller?.addEventListener('scrollend', remember)
    return () => scroller?.removeEventListener('scrollend', remember)
  }, [])

  useLayoutEffect(() => {
    if (shown.current !== layout && place.current) holdPlaceInText(place.current)
    shown.current = layout
  }, [layout])
}
