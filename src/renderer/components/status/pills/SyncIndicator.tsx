/*
 * Sums up the upload queue in a single pill, by a fixed order: offline with something unsent, then
 * failures, then uploads under way, then the age of the latest one. An empty queue shows nothing.
 * The order of the checks is the rule, since the first that applies ends the choice.
 */
import { useActivityItems } from '@renderer/lib/activity/use-activity-items'
import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { getT, useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { getUploadAggregateLabel } from '@renderer/lib/upload/labels'
import { useUploadStore } from '@renderer/lib/upload/store'
import { useNow } from '@renderer/lib/use-now'
import { HOUR, MINUTE } from '@shared/time/durations'
import { SidebarPill } from '../SidebarPill'
import { statusWords } from '../words'

/** The status of the page's uploads, in one line. */
export function SyncIndicator() {
  const { t } = useT(statusWords)
  const { isOnline } = useNetworkState()
  const uploads = useUploadStore(({ queue }) => queue)
  // Failed uploads are unsent too: one failed and one pending make 2 in the offline text.
  const unsent = uploads.filter(({ status }) => status !== 'completed')
  const failed = unsent.filter(({ status }) => status === 'failed')

  // That the cloud is out of reach is for the title bar to say. The service on this computer needs no network.
  if (!isOnline && unsent.length > 0)
    return <SidebarPill tone="warn" text={t('syncIndicatorOffline', { count: unsent.length })} />
  // Failed may render nothing, and no other pill takes its place then.
  if (failed.length > 0) return <Failed count={failed.length} />
  if (unsent.length > 0) {
    return <SidebarPill tone="busy" text={t('syncIndicatorSyncing')} title={getUploadAggregateLabel(uploads)} />
  }
  // The check on the length also keeps Math.max from an empty list, for which it returns
  // -Infinity.
  return uploads.length > 0 && <Synced at={Math.max(...uploads.map(({ updatedAt }) => updatedAt))} />
}

/** Only while other work runs: otherwise the activity line below counts what needs attention. */
function Failed({ count }: { count: number }) {
  const { t } = useT(statusWords)
  const goTo = useGoTo()
  const isOtherWorkShown = useActivityItems().items.some(({ status }) => status === 'active')
  if (!isOtherWorkShown) return null
  const text = t('syncIndicatorFailed', { count })
  return <SidebarPill tone="bad" text={text} onClick={() => goTo(PLACES.upload.href)} />
}

function Synced({ at }: { at: number }) {
  const { t } = useT(statusWords)
  return <SidebarPill tone="ok" text={t('syncIndicatorSynced')} detail={formatTime(at, useNow(MINUTE))} />
}

/**
 * It uses getT and not the hook, so it can be called outside a component. Units are rounded down:
 * 59,999 ms is "just now" and 3,540,000 ms is 59 minutes. Hours are the largest unit, so a day
 * reads as 24h. A time in the future gives a negative age and also reads as "just now".
 */
export function formatTime(at: number, now = Date.now()): string {
  const { t } = getT(statusWords)
  const ageMs = now - at
  if (ageMs < MINUTE) return t('syncIndicatorJustNow')
  if (ageMs < HOUR) return t('syncIndicatorMinutesAgo', { minutes: Math.floor(ageMs / MINUTE) })
  return t('syncIndicatorHoursAgo', { hours: Math.floor(ageMs / HOUR) })
}
