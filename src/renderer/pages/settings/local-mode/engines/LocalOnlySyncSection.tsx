/*
 * Counts the recordings that exist only on this computer and uploads them together after a
 * confirmation. The list comes from a query that is read again whenever the desktop reports a
 * change in its recordings. The button only opens the dialog; confirming it starts the upload,
 * whose result is shown as a notification. Afterwards both this list and the transcripts are
 * invalidated, so that the counts follow.
 */
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useSubscription } from '@renderer/lib/use-subscription'
import { DEFAULT_SYNC_LEVEL, normalizeSyncLevel } from '@shared/recordings/levels'
import { useQuery } from '@tanstack/react-query'
import { CloudUpload } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { SettingsCard } from '../../SettingsCard'
import { engineWords } from './words'

const QUERY_KEY = ['local-only-recordings']

/** The recordings that are kept only here, and one button that sends them all. */
export function LocalOnlySyncSection() {
  const { t } = useT(engineWords)
  const rows = useLocalOnlyRows()
  const stored = normalizeSyncLevel(useDesktopSetting('offline_default_sync_level'))
  // Sending to the level 'local' would make no sense, so the dialog names the default level
  // instead. This value is only for the text: the upload call below takes no level.
  const level = stored === 'local' ? DEFAULT_SYNC_LEVEL : stored
  const [isAsking, setAsking] = useState(false)
  const [runBulkSync, isBusy] = useBusyAction(async () => {
    try {
      const reply = await desktop.offline.queue.syncAllLocal()
      // A refusal of the whole request; failures of single recordings come in the counts of a good
      // reply. Returning here still runs the finally block.
      if (!reply.ok) return notify('error', t('localTabBulkSyncFailed'), { body: explainError(reply.error) })
      const { attempted, succeeded, failed: count } = reply
      const body = count > 0 ? t('localTabSyncFailedCount', { count }) : t('localTabSyncedAll')
      // With 5 attempted, 3 succeeded and 2 failed this is a warning that gives all three numbers.
      // With none failed it is a success.
      notify(count > 0 ? 'warning' : 'success', t('localTabSyncedCount', { attempted, succeeded }), { body })
    } catch (error) {
      if (isUnserved(error)) notify('error', t('localTabSyncUnavailable'), { body: t('localTabBridgeMissing') })
      else notify('error', t('localTabBulkSyncFailed'), { body: explainError(error) })
    } finally {
      // Done after failures as well, since part of the recordings may have been sent before the
      // error.
      void queryClient.invalidateQueries({ queryKey: queryKeys.transcripts })
      void queryClient.invalidateQueries({ queryKey: QUERY_KEY })
    }
  })
  // Comes after the hooks, which have to run in the same order on every render. An empty list
  // passes, and the card then says that there is nothing to send and leaves out both buttons.
  if (!rows) return null

  const count = rows.length
  return (
    <SettingsCard
      title={t('localTabSyncTitle')}
      note={count > 0 ? t('localTabSyncNote', { count }) : t('localTabSyncNone')}
      control={
        count > 0 && (
          <div className="flex flex-wrap gap-2">
            <Button variant="ghost" asChild>
              <Link to={PLACES.local.href}>{t('localTabSyncShow')}</Link>
            </Button>
            <Button loading={isBusy} onClick={() => setAsking(true)}>
              <CloudUpload />
              {t('localTabSyncAll')}
            </Button>
          </div>
        )
      }
    >
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title={t('localTabSyncConfirmTitle', { count })}
        description={t('localTabSyncConfirmBody', { level })}
        confirmText={t('localTabSyncConfirm')}
        onConfirm={() => void runBulkSync()}
      />
    </SettingsCard>
  )
}

/** Undefined until they were read. Those in the Trash, and those that are still being worked on, are never sent. */
function useLocalOnlyRows() {
  const queryFn = () => desktop.offline.queue.listLocalOnly()
  const { data } = useQuery({ queryKey: QUERY_KEY, queryFn, retry: false })
  // Unlike a refetch, this reads again when the first read is still under way.
  const readAgain = () => void queryClient.invalidateQueries({ queryKey: QUERY_KEY })
  useSubscription(desktop.offline.queue.onRecordingsChanged, readAgain)
  // The cache keeps the full list, and the filter runs on each render. Both the note and the
  // dialog take their count from here, so it has to leave out the same recordings as the upload
  // does. Before the first answer the result stays undefined, which is not the same as an empty
  // list.
  return data?.filter(({ trashed_at, state }) => trashed_at === null && state !== 'enriching')
}
