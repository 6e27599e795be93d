import type { ScopeFlip } from '@bridge/namespaces/sync-scope'
import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { Switch } from '@renderer/components/ui/Switch'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useHeldFocus } from '@renderer/components/ui/use-held-focus'
import { resetAIConsent, setAIConsent } from '@renderer/lib/consent'
import { useAIConsentStatus } from '@renderer/lib/consent/use-consent'
import { answerOf, desktop, isUnserved } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { noteCrashReportingChoice } from '@renderer/lib/errors/reporting'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import { useSubscription } from '@renderer/lib/use-subscription'
import type { AiConsentDecision } from '@shared/cloud/account'
import type { StagingId } from '@shared/ids'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { SettingsCard } from '../SettingsCard'
import { SettingsCards } from '../SettingsCards'
import { notifyNotSaved } from '../save-setting'
import { CloudModelRow } from './CloudModelRow'
import { privacyWords } from './words'

/** What may leave this computer. */
export function PrivacySection() {
  return (
    <SettingsCards
      cards={{
        aiDataSharing: <AiDataSharingSection />,
        localRecordings: <LocalRecordingsCard />,
        crashReports: <CrashReportsCard />,
      }}
    />
  )
}

const STATUS_BADGES = { granted: 'success', denied: 'destructive', unknown: 'secondary' } as const

function AiDataSharingSection() {
  const { t } = useT(privacyWords)
  const status = useAIConsentStatus()
  const heldFocus = useHeldFocus<HTMLDivElement>()
  const [decide, isSaving] = useBusyAction(async (decision: AiConsentDecision | null) => {
    try {
      await (decision ? setAIConsent(decision) : resetAIConsent())
    } catch {
      if (!decision) return notifyNotSaved()
      // A block holds for this run all the same.
      notify('error', t(decision === 'granted' ? 'aiConsentGrantNotSaved' : 'aiConsentBlockNotSaved'))
    }
  })

  return (
    <SettingsCard
      title={t('aiSharingTitle')}
      note={t('aiSharingNote')}
      control={
        <Badge role="status" data-ai-sharing={status} variant={STATUS_BADGES[status]}>
          {t('aiSharingStatus', { status })}
        </Badge>
      }
    >
      <div {...heldFocus} className="flex flex-wrap items-center gap-x-6 gap-y-3 outline-none">
        <p className="min-w-0 flex-1 basis-48 text-pretty">{t('aiSharingEffect', { status })}</p>
        <div className="flex flex-wrap gap-2">
          {status !== 'unknown' && (
            <Button variant="ghost" disabled={isSaving} onClick={() => decide(null)}>
              {t('aiSharingAskAgain')}
            </Button>
          )}
          {status !== 'denied' && (
            <Button disabled={isSaving} onClick={() => decide('denied')}>
              {t('aiSharingBlock')}
            </Button>
          )}
          {status !== 'granted' && (
            <Button disabled={isSaving} onClick={() => decide('granted')}>
              {t('aiSharingAllow')}
            </Button>
          )}
        </div>
      </div>
      {status !== 'denied' && <CloudModelRow />}
    </SettingsCard>
  )
}

const FLIPS_KEY = ['recordings-not-private']

/**
 * One for each recording here of which something could still reach the cloud. Without a copy there, its id here stands for
 * it.
 */
async function listFlipsToPrivate(): Promise<ScopeFlip[]> {
  const { listAllForUser, listArrived, listTrashedLocal } = desktop.offline.queue
  const [saved, arrived, trashed] = await Promise.all([
    answerOf(listAllForUser(), 'The recordings were not listed', { rows: [], online: false }),
    answerOf(listArrived(), 'The recordings in the account were not listed', { recordings: [] }),
    answerOf(listTrashedLocal(), 'The recordings in the Trash were not listed', { rows: [] }),
  ])
  const ids = new Map<StagingId, string>()
  for (const { clientStagingId, transcriptId, hasMoreToSend } of arrived.recordings) {
    if (hasMoreToSend) ids.set(clientStagingId, transcriptId)
  }
  for (const { client_staging_id: id, server_transcript_id, cloud_sync_opted_out } of saved.rows) {
    if (id && cloud_sync_opted_out !== 1) ids.set(id, server_transcript_id ?? id)
  }
  for (const { clientStagingId, isCloudBound } of trashed.rows) {
    if (isCloudBound) ids.set(clientStagingId, clientStagingId)
  }
  return Array.from(ids, ([localStagingId, resourceId]) => ({
    resourceType: 'transcript',
    resourceId,
    fromScope: 'synced',
    toScope: 'private',
    localStagingId,
  }))
}

function LocalRecordingsCard() {
  const { t } = useT(privacyWords)
  const [isAsking, setAsking] = useState(false)
  // Without an answer there is no number, and the action is offered all the same.
  const { data: flips, refetch } = useQuery({
    queryKey: FLIPS_KEY,
    queryFn: () =>
      listFlipsToPrivate().catch((error: unknown) => {
        console.warn('[PrivacySection] loadOfflineRows failed:', error)
        throw error
      }),
    gcTime: 0,
    retry: false,
  })
  useSubscription(desktop.offline.queue.onRecordingsChanged, () => void refetch())

  async function handleBulkMarkPrivate(): Promise<void> {
    try {
      // What was recorded since the page opened is meant, too.
      const current = await listFlipsToPrivate()
      if (current.length === 0) {
        notify('info', t('localPrivacyNone'))
        return
      }
      const reply = await desktop.syncScope.flipBulk({ flips: current })
      if (!reply.ok) {
        console.warn('[PrivacySection] bulk-mark-private refused:', reply)
        notify('error', t('localPrivacyFailed'), { body: explainError(reply.error) })
        return
      }
      const { localFlipped, enqueued } = reply
      notify('success', t('localPrivacyMarked', { count: localFlipped }), {
        body: enqueued > 0 ? t('localPrivacyQueued', { count: enqueued }) : undefined,
      })
    } catch (error) {
      console.warn('[PrivacySection] bulk-mark-private failed:', error)
      notify('error', t(isUnserved(error) ? 'localBridgeMissing' : 'localPrivacyFailed'))
    } finally {
      await refetch()
    }
  }

  return (
    <SettingsCard
      title={t('localPrivacyTitle')}
      note={t('localPrivacyNote')}
      control={
        <Button disabled={flips?.length === 0} onClick={() => setAsking(true)}>
          {t('localPrivacyButton')}
        </Button>
      }
    >
      {flips && (
        <p role="status" className="text-tx2">
          {t('localPrivacyCount', { count: flips.length })}
        </p>
      )}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title={t('localPrivacyConfirmTitle')}
        description={t('localPrivacyConfirmBody')}
        confirmText={t('localPrivacyButton')}
        onConfirm={handleBulkMarkPrivate}
      />
    </SettingsCard>
  )
}

const CRASH_REPORTS_KEY = ['crash-reports']

function CrashReportsCard() {
  const { t } = useT(privacyWords)
  const { data } = useQuery({
    queryKey: CRASH_REPORTS_KEY,
    queryFn: () => desktop.diagnostics.getCrashReports(),
    staleTime: 0,
    retry: false,
  })

  /** The choice is in force before it is written, so the switch keeps its place also when that fails. */
  async function handleToggleCrashReports(enabled: boolean): Promise<void> {
    queryClient.setQueryData(CRASH_REPORTS_KEY, { enabled })
    noteCrashReportingChoice(enabled)
    try {
      const reply = await desktop.diagnostics.setCrashReports(enabled)
      if (!reply.ok) throw new Error(reply.error)
    } catch (error) {
      console.warn('[PrivacySection] setCrashReports failed:', error)
      notify('error', t('privacyCrashReportsSaveFailed'))
    }
  }

  const title = t('privacyCrashReports')
  return (
    <SettingsCard
      title={title}
      note={t('privacyCrashReportsNote')}
      control={
        <Switch
          aria-label={title}
          disabled={!data}
          checked={data?.enabled ?? false}
          onCheckedChange={handleToggleCrashReports}
        />
      }
    />
  )
}
