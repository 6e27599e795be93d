/** Recover and Discard of the banner and of the recover page. A recovery goes on when they are gone. */
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import { formatDate } from '@renderer/lib/dates'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { setBackupKeepAnyway } from '@renderer/lib/recovery/backups/changes'
import { renewRecoverableCount } from '@renderer/lib/recovery/count'
import { discardRecoverableSiblings } from '@renderer/lib/recovery/discard-siblings'
import { resolveLocalRecoverModels } from '@renderer/lib/recovery/orphans/models'
import {
  type FinishedRecovery,
  ORPHAN_NOT_RECOVERED,
  type OrphanRecovery,
  recoveredTitle,
  recoverOrphanOnDevice,
  resumeOrphanRecovery,
  savedJobForThisFile,
} from '@renderer/lib/recovery/orphans/on-device'
import { decideOrphanRoute, OrphanRecoverChoiceNeeded, type OrphanRoute } from '@renderer/lib/recovery/orphans/route'
import { isBusy, isDealtWith, type RowState, useRecoveryStates } from '@renderer/lib/recovery/row-states'
import { isInLibrary } from '@renderer/lib/recovery/scan'
import { recoveryBreadcrumb } from '@renderer/lib/reports/recording'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { saveEvents } from '@renderer/meeting/save/events'
import { meetingScreenWords } from '@renderer/meeting/screen/words'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import type { Recoverable } from './recoverables'
import { recoveryWords } from './words'

/**
 * Never rejects. A second call for the same row does nothing. `onQueued` is called as soon as a transcription on this
 * computer waits its turn, which it also does after a restart.
 */
export function recoverRow(row: Recoverable, chosen?: OrphanRoute, onQueued?: () => void): Promise<void> {
  return run(row, 'recovering', async () => {
    const title = recoveredTitle(row.title, fallbackTitleOf(row))
    const { retryFromMemory, retrySave, saveSoundToCloud } = await import('./recover-by-saving')
    const isSaved = await retryFromMemory(row.sessionId)
    if (isSaved !== null) return endOfSave(isSaved)
    if (row.kind === 'sqlite-queue') return endOfSave(await retrySave(row.save.id))
    if ('wav' in row) {
      // The cloud was told to drop a recording that the person began to discard.
      const route = row.wav.isDiscardPending ? 'local' : await decideOrphanRoute(row.sessionId, chosen)
      if (route === 'local') return recoverHere(row.wav, title, onQueued)
    }
    return endOfSave(await saveSoundToCloud(row, title))
  })
}

/** One after the other. A transcription on this computer counts as dealt with once it is queued. */
export async function recoverRows(rows: readonly Recoverable[]): Promise<void> {
  recoveryBreadcrumb('bulk recover start', { count: rows.length })
  const runs: Promise<void>[] = []
  for (const row of rows) {
    await new Promise<void>((resolve) => runs.push(recoverRow(row, undefined, resolve).then(resolve)))
  }
  await Promise.all(runs)
  recoveryBreadcrumb('bulk recover complete', { attempted: rows.length, succeeded: countGone(rows) })
}

export async function discardRows(rows: readonly Recoverable[]): Promise<void> {
  recoveryBreadcrumb('bulk discard start', { count: rows.length }, 'warning')
  for (const row of rows) await discardRow(row)
  recoveryBreadcrumb('bulk discard complete', { attempted: rows.length, succeeded: countGone(rows) }, 'warning')
}

const resuming = new Map<string, Promise<void>>()

/**
 * Follows a job that was queued before this page was loaded, so that its WAV is not offered as lost. Scans may overlap:
 * they wait for the same look, or the recording would be finished twice.
 */
export function resumeRow(row: Recoverable): Promise<void> {
  const underWay = resuming.get(row.rowKey)
  if (underWay) return underWay
  const resumed = followEarlierJob(row).finally(() => resuming.delete(row.rowKey))
  resuming.set(row.rowKey, resumed)
  return resumed
}

async function followEarlierJob(row: Recoverable): Promise<void> {
  const isOpen = !isDealtWith(useRecoveryStates.getState()[row.rowKey])
  const recovery = 'wav' in row && isOpen ? await resumeOrphanRecovery(row.wav.filePath) : null
  // One that still lacks its sound stays on offer.
  if (recovery?.status === 'ended' && (await recovery.ending).type === 'failed') return
  if (recovery) void run(row, 'recovering', () => endOf(recovery))
}

/** Of a recording that the library has, only the wait for its AI notes is given up. Never rejects. */
export function discardRow(row: Recoverable): Promise<void> {
  return run(row, 'discarding', async () => {
    if (row.kind === 'sqlite-queue') {
      const { discardSave, keepWithoutNotes } = await import('./recover-by-saving')
      await (isInLibrary(row) ? keepWithoutNotes(row.save) : discardSave(row.save))
    } else {
      const backupId = row.kind === 'indexeddb' ? row.rowKey : null
      await discardRecoverableSiblings({ sessionIds: [row.sessionId], backupId, currentUserId: getCurrentUserId() })
      const isLeft = (await desktop.audio.scanOrphans()).some(({ sessionId }) => sessionId === row.sessionId)
      if (isLeft) throw new Error('Its file could not be deleted')
    }
    await discardUnsavedMeeting(row).catch(logFailure('[Recovery] the meeting of a discarded recording stays:'))
    return { type: 'gone' }
  })
}

/** Stops offering a backup without deleting it. The settings list what is kept. Never rejects. */
export async function keepBackup({ rowKey }: Recoverable): Promise<void> {
  const { t } = getT(recoveryWords)
  try {
    await setBackupKeepAnyway(rowKey, true)
    useRecoveryStates.setState({ [rowKey]: { type: 'gone' } })
    notify('success', t('meetingRecoveryKept'), { body: t('meetingRecoveryKeptBody') })
  } catch (error) {
    console.error('[Recovery] a backup was not put away:', error)
    useRecoveryStates.setState({ [rowKey]: { type: 'failed', problem: t('meetingRecoveryKeepFailed') } })
  }
  await renewRecoverableCount()
}

async function run(row: Recoverable, type: 'recovering' | 'discarding', work: () => Promise<RowState | undefined>) {
  if (isBusy(useRecoveryStates.getState()[row.rowKey])) return
  useRecoveryStates.setState({ [row.rowKey]: { type } })
  void renewRecoverableCount()
  const { kind, sessionId, rowKey } = row
  const report = (message: string, level?: 'warning' | 'error', error?: unknown) =>
    recoveryBreadcrumb(message, { kind, sessionId, rowKey, ...(error !== undefined && { error }) }, level)
  if (type === 'recovering') report('start')
  else report('discard', 'warning')

  const state = await work().catch((error: unknown): RowState => {
    if (error instanceof OrphanRecoverChoiceNeeded) return { type: 'choosing' }
    console.error(`[Recovery] ${type === 'discarding' ? 'Discard' : 'Recover'} of a ${kind} failed:`, error)
    report(type === 'discarding' ? 'discard failed' : 'failed', 'error', errorMessage(error).slice(0, 200))
    const general = type === 'discarding' ? 'meetingRecoveryDiscardFailed' : 'meetingRecoveryFailed'
    const isExplained = errorCode(error) === ORPHAN_NOT_RECOVERED
    return { type: 'failed', problem: isExplained ? errorMessage(error) : getT(recoveryWords).t(general) }
  })
  if (state?.type === 'choosing') report('mode unknown, asking')
  if (state?.type === 'gone' && type === 'recovering') report('success')
  useRecoveryStates.setState({ [row.rowKey]: state })
  if (state?.type === 'gone') {
    closeFailedMeeting(row)
    saveEvents.emit('save-event', { type: 'recovery-complete', sessionId: row.meetingSessionId })
  }
  await renewRecoverableCount()
}

function countGone(rows: readonly Recoverable[]): number {
  const states = useRecoveryStates.getState()
  return rows.filter(({ rowKey }) => states[rowKey]?.type === 'gone').length
}

function endOfSave(isSaved: boolean): RowState {
  if (!isSaved) throw new AppError(ORPHAN_NOT_RECOVERED, getT(recoveryWords).t('meetingRecoveryFailed'))
  return { type: 'gone' }
}

async function recoverHere({ filePath, isDiscardPending }: OrphanWav, title: string, onQueued?: () => void) {
  const models = await resolveLocalRecoverModels()
  const recovery = await recoverOrphanOnDevice({ ...models, filePath, title, mustStayHere: isDiscardPending })
  onQueued?.()
  return endOf(recovery)
}

async function endOf(recovery: OrphanRecovery): Promise<RowState | undefined> {
  const ending = await recovery.ending
  if (ending.type === 'failed') return ending
  if (ending.type === 'cancelled') return undefined
  void joinScreenVideo(ending.finished)
  return { type: 'gone' }
}

/** Never rejects: the recording is back, with or without its picture. */
async function joinScreenVideo({ meetingSessionId, ...recording }: FinishedRecovery): Promise<void> {
  if (!meetingSessionId) return
  const { joinRecoveredMeetingVideo } = await import('@renderer/meeting/screen/attach')
  const outcome = await joinRecoveredMeetingVideo({ meetingSessionId, ...recording }).catch(
    logFailure('[Recovery] the screen video waits for the next start:'),
  )
  if (outcome !== 'skipped') return
  const { t } = getT(meetingScreenWords)
  const body = t('meetingScreenRecoverNotJoinedBody')
  notify('error', t('meetingScreenRecoverNotJoined'), { body, duration: 12 * SECOND })
}

/** The page of the meeting would go on saying that it is not saved. */
function closeFailedMeeting({ sessionId }: Recoverable): void {
  const { status, meetingSessionId, streamingSessionId, reset } = useMeetingStore.getState()
  if (status === 'error' && [meetingSessionId, streamingSessionId].includes(sessionId)) reset()
}

/** The meeting's words and notes go with its sound, unless they belong to a recording that the library has. */
async function discardUnsavedMeeting(row: Recoverable): Promise<void> {
  const meetingId = (await desktop.meeting.getRecoverContext(row.sessionId))?.meetingSessionId
  if (!meetingId) return
  const save = row.kind === 'sqlite-queue' ? row.save : await desktop.saveQueue.get(meetingId)
  if (save?.media_id) return
  await desktop.transcript.discardTurns(meetingId)
  // On a full disk, a recovery may have made a recording without its sound. The pictures in its notes are the meeting's.
  const job = 'wav' in row ? await savedJobForThisFile(row.wav.filePath) : null
  if (job?.status !== 'completed') await desktop.meeting.discard(meetingId)
}

function fallbackTitleOf({ createdAtMs }: Recoverable): string {
  const { t, locale } = getT(recoveryWords)
  return t('meetingRecoveryFallbackTitle', { date: formatDate(createdAtMs, 'full', locale) })
}
