/*
 * Tells how long deleted things are kept, and lists the backups that the person has chosen to keep
 * so that they can be released. The list is loaded from the pending uploads and narrowed to kept
 * entries of the signed-in account. Releasing one clears its keep mark, then its recovery state,
 * then renews the recoverable count, and at last the list is read again, which takes the row away.
 */
import { LOCAL_TRASH_RETENTION_DAYS } from '@bridge/namespaces/offline/queue'
import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { formatBytes } from '@renderer/lib/progress/sizes'
import { PENDING_DELETION_MAX_AGE_MS } from '@renderer/lib/recovery/backup-sweep'
import { loadPendingUploads, setBackupKeepAnyway } from '@renderer/lib/recovery/backups/changes'
import { isOwnBackup, type PendingUpload } from '@renderer/lib/recovery/backups/entry'
import { renewRecoverableCount } from '@renderer/lib/recovery/count'
import { useRecoveryStates } from '@renderer/lib/recovery/row-states'
import { DAY } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { SettingsRow, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { recordingSettingsWords } from './words'

/** Nothing can be set: it tells when what is deleted is gone. */
export function RetentionCard() {
  const { t } = useT(recordingSettingsWords)
  // The age limit of the copies is in milliseconds, so it is divided by the length of a day to
  // give the number in the text.
  return (
    <SettingsCard title={t('settingsRetention')}>
      <ul className="flex flex-col gap-2 text-pretty text-tx2">
        <li>{t('settingsRetentionTrash', { days: LOCAL_TRASH_RETENTION_DAYS })}</li>
        <li>{t('settingsRetentionCopies', { days: PENDING_DELETION_MAX_AGE_MS / DAY })}</li>
      </ul>
    </SettingsCard>
  )
}

/** The copies of recordings that the person has chosen to keep. Only here can they let them go again. */
export function KeptBackupsCard() {
  const { t } = useT(recordingSettingsWords)
  const userId = useAuthStore(({ user }) => user?.id)
  // The account id is part of the key, so that after a change of account the list of the earlier
  // one is not shown.
  const { data: kept = [], refetch } = useQuery({
    queryKey: ['kept-backups', userId],
    // The mark must be exactly true; entries on which it was never set are left out.
    queryFn: async () =>
      (await loadPendingUploads()).filter((entry) => entry.keepAnyway === true && isOwnBackup(entry, userId)),
    staleTime: 0,
    gcTime: 0,
  })
  // The empty default covers loading and a failed read as well, so the card stays away in those
  // cases too.
  if (kept.length === 0) return null
  return (
    <SettingsCard title={t('settingsKeptBackups')} note={t('settingsKeptBackupsNote')}>
      <SettingsRows>
        {kept.map((entry) => (
          <KeptBackup key={entry.id} entry={entry} onReleased={refetch} />
        ))}
      </SettingsRows>
    </SettingsCard>
  )
}

function KeptBackup({ entry, onReleased }: { entry: PendingUpload; onReleased(): Promise<unknown> }) {
  const { t, locale } = useT(recordingSettingsWords)
  const [release, isReleasing] = useBusyAction(async () => {
    try {
      // Must succeed before the steps below run. If it throws, the recovery state and the count
      // are left alone, since the backup is still kept.
      await setBackupKeepAnyway(entry.id, false)
      // It may have been put away since this window opened.
      useRecoveryStates.setState({ [entry.id]: undefined })
      // Not awaited: the success message does not wait for the new count.
      void renewRecoverableCount()
      notify('success', t('settingsKeptBackupReleased'))
    } catch (error) {
      console.warn('[Backup] not released:', entry.id, error)
      notify('error', t('settingsKeptBackupFailed'))
    }
    // Stands after the try so that the list is read again after a failure, too. Awaiting it keeps
    // the button busy until the list is fresh, so the row cannot be released twice in between.
    await onReleased()
  })
  return (
    <SettingsRow label={formatDate(entry.createdAt, 'full', locale)} description={formatBytes(entry.sizeBytes)}>
      <Button loading={isReleasing} onClick={() => release()}>
        {t('settingsKeptBackupRelease')}
      </Button>
    </SettingsRow>
  )
}
