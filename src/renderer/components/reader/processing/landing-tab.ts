/** Stop opens the page before there is a summary to land on. */
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import type { ReaderTab } from '@renderer/lib/reader/page'
import { afterStopSummaryState, showAfterStop } from '@renderer/meeting/after-stop/summary-state'
import { useState } from 'react'
import { useAfterStopData } from './use-after-stop'

/** A link to any other tab is followed. */
export function afterStopLandingTab(linked: ReaderTab, isSummaryPending: boolean): ReaderTab {
  return linked === 'summary' && isSummaryPending ? 'transcript' : linked
}

interface SummaryWait {
  waitingForSummary: boolean
  hasSummary: boolean
  /** Chose a tab, is listening, or has read on. */
  personPicked: boolean
  activeTab: ReaderTab
}

export function opensSummaryWhenReady({ waitingForSummary, hasSummary, personPicked, activeTab }: SummaryWait) {
  return waitingForSummary && hasSummary && !personPicked && activeTab === 'transcript'
}

/** Whether the summary was still to come when the page was opened. */
export function useWaitedForSummary(detail: RecordingDetail): boolean {
  const data = useAfterStopData(detail)
  const [hasWaited] = useState(
    () => showAfterStop(data) && ['waiting', 'writing'].includes(afterStopSummaryState(data, Date.now())),
  )
  return hasWaited
}
