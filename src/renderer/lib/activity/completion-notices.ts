/** The one toast for a finished local transcription, worded by what became of its cloud sync. */

import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { getT } from '@renderer/lib/i18n'
import { type NotifyOptions, notify } from '@renderer/lib/notify'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { type CloudSyncOutcome, explainSyncFailure, readCloudSyncOutcome } from '@renderer/lib/sync/outcome'
import { SECOND } from '@shared/time/durations'
import { activityWords } from './words'

const ANNOUNCED_JOB_IDS_CAP = 200
/**
 * Each wait starts when the look before it is done, so the looks come about 6, 21 and 51 seconds
 * after the first toast.
 */
const LATE_FAILURE_RECHECK_MS = [6 * SECOND, 15 * SECOND, 30 * SECOND]
const WARNING_DURATION_MS = 10 * SECOND

interface CompletionAnnouncement {
  jobId: string
  displayName: string | null
  cloudSyncOptedOut: boolean
  /** The caller's own toast, which the announcement replaces. */
  toastId?: NotifyOptions['id']
  action?: NotifyOptions['action']
}

interface CompletionToastCopy {
  level: 'success' | 'warning'
  title: string
  description: string
  /**
   * Set only for a warning. It goes to the console and the breadcrumb, not into the toast.
   */
  diagnosticCode?: string
}

type ShownOutcome = Exclude<CloudSyncOutcome, { kind: 'trashed' }>

const announcedJobIds = new Set<string>()

/** Everybody who sees the job end may call this. True for the one call that shows the toast. */
export function announceLocalTranscribeCompletion(announcement: CompletionAnnouncement): boolean {
  // The claim is made before anything is awaited, so two callers in quick succession cannot both
  // get through.
  if (!claimCompletionAnnouncement(announcement.jobId)) return false
  void announce(announcement)
  return true
}

/**
 * A job without an id cannot be told from another, so it is let through each time and never
 * stored.
 */
export function claimCompletionAnnouncement(jobId: string): boolean {
  if (!jobId) return true
  if (announcedJobIds.has(jobId)) return false
  // A Set is walked in the order of insertion, so the first entry is the oldest. At 200 entries it
  // leaves before the new id enters, and the size stays at 200. An id that has left can be claimed
  // again.
  const [oldest] = announcedJobIds
  if (oldest && announcedJobIds.size >= ANNOUNCED_JOB_IDS_CAP) announcedJobIds.delete(oldest)
  announcedJobIds.add(jobId)
  return true
}

/** The test buttons of the Local Mode settings save nothing, so there is nothing to announce. */
export function isLocalModeDiagnosticJob(sourcePanel: unknown): boolean {
  return (
    sourcePanel === 'offline-tab-test' || sourcePanel === 'offline-tab-file' || sourcePanel === 'offline-tab-record'
  )
}

function buildCompletionToastCopy(displayName: string | null, outcome: ShownOutcome): CompletionToastCopy {
  const { t } = getT(activityWords)
  // This needs || and not ??, because a name of spaces only is empty after the trim and must get
  // the default name too.
  const name = displayName?.trim() || t('localToastDefaultName')
  if (outcome.kind !== 'failed') {
    return { level: 'success', title: t('localToastTitle', { name }), description: t(SUCCESS_WORDS[outcome.kind]) }
  }
  const { plain, code, retriesAutomatically } = explainSyncFailure(outcome.errorText)
  return {
    level: 'warning',
    title: t('localToastTitleNotSynced', { name }),
    description: t(retriesAutomatically ? 'localToastFailedRetry' : 'localToastFailed', { reason: plain }),
    diagnosticCode: code,
  }
}

/**
 * Needs a key for each outcome except failed and trashed, since the kind is used as the index.
 * Unknown shares the words of pending.
 */
const SUCCESS_WORDS = {
  'local-only': 'localToastKeptLocal',
  synced: 'localToastSynced',
  pending: 'localToastPending',
  unknown: 'localToastPending',
} as const

async function announce(announcement: CompletionAnnouncement): Promise<void> {
  const outcome = await readCloudSyncOutcome(announcement.jobId, announcement.cloudSyncOptedOut)
  renderCompletionToast(announcement, outcome)
  if (outcome.kind === 'pending') await scheduleLateFailureRecheck(announcement)
}

/** A sync can fail seconds after the good news. */
async function scheduleLateFailureRecheck(announcement: CompletionAnnouncement): Promise<void> {
  // Remembered before the first wait: if somebody else or nobody is signed in when a wait ends,
  // the remaining looks are dropped.
  const userId = getCurrentUserId()
  for (const delay of LATE_FAILURE_RECHECK_MS) {
    await new Promise((resolve) => setTimeout(resolve, delay))
    if (getCurrentUserId() !== userId) return
    const outcome = await readCloudSyncOutcome(announcement.jobId, false)
    if (outcome.kind === 'failed') renderCompletionToast(announcement, outcome)
    // A late failure is shown, while a late success adds nothing. Unknown does not end the looks:
    // with pending, unknown, failed, the correction comes at about 21 seconds.
    if (outcome.kind !== 'pending' && outcome.kind !== 'unknown') return
  }
}

/**
 * The first toast and a late correction both pass through here with the same id and action.
 */
function renderCompletionToast(announcement: CompletionAnnouncement, outcome: CloudSyncOutcome): void {
  // Whoever deletes a recording while its summary is written has no use for the news.
  if (outcome.kind === 'trashed') return
  const { jobId, displayName, toastId: id, action } = announcement
  const { level, title, description, diagnosticCode } = buildCompletionToastCopy(displayName, outcome)
  notify(level, title, {
    id,
    action,
    body: description,
    duration: level === 'warning' ? WARNING_DURATION_MS : undefined,
  })
  if (outcome.kind !== 'failed') return

  const { errorText } = outcome
  console.warn(
    `[completion-toast] cloud sync failed for job ${jobId} [${diagnosticCode}]: ${errorText ?? 'no error text'}`,
  )
  addBreadcrumb({
    category: 'offline.sync',
    message: 'local_transcribe_completed_but_sync_failed',
    level: 'warning',
    data: { jobId, failureCode: diagnosticCode, ...(errorText && { rawErrorText: errorText }) },
  })
}
