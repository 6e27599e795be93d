import type { InterruptedRecordingInfo } from '@bridge/namespaces/recording'
import { combineStops } from '@main/lifecycle'
import type { Unsubscribe } from '@shared/events'
import type { ShellPage } from '@shell/api'

export type DocumentLoss = InterruptedRecordingInfo['reason']

/** Tells once when the page's present document is gone, and with it all that its scripts held. A change of route is no loss. */
export function watchDocument(page: ShellPage, onLoss: (reason: DocumentLoss) => void): Unsubscribe {
  const lose = (reason: DocumentLoss) => () => {
    stopWatching()
    onLoss(reason)
  }
  const stopWatching = combineStops(
    page.on('navigated', lose('renderer-navigated')),
    page.on('destroyed', lose('renderer-destroyed')),
    page.on('crashed', lose('renderer-process-gone')),
  )
  return stopWatching
}
