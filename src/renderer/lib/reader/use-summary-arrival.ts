import { useEffect, useState } from 'react'
import type { ReaderTab } from './page'

/** True from the moment a summary arrives after the page was opened until the person has looked at it. */
export function useSummaryArrival(hasSummary: boolean, tab: ReaderTab): boolean {
  const [hadSummary] = useState(hasSummary)
  const [isSeen, setSeen] = useState(hadSummary)
  const isShown = hasSummary && tab === 'summary'
  useEffect(() => {
    if (isShown) setSeen(true)
  }, [isShown])
  return hasSummary && !isSeen && !isShown
}
