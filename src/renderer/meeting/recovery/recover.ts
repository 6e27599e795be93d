/** Recover and Discard of the banner's rows. A recovery goes on when the banner is gone. */
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import { formatDate } from '@renderer/lib/dates'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { emitRecoverableCount } from '@renderer/lib/recovery/count'
import { discardRecoverableSiblings } from '@renderer/lib/recovery/discard-siblings'
import { resolveLocalRecoverModels } from '@renderer/lib/recovery/orphans/models'
import {
  type FinishedRecovery,
  ORPHAN_NOT_RECOVERED,
  type OrphanRecovery,
  recoveredTitle,
  recoverOrphanOnDevice,
  resumeOrphanRecovery,
} from '@renderer/lib/recovery/orphans/on-device'
import { decideOrphanRoute, OrphanRecoverChoiceNeeded, type OrphanRoute } from '@renderer/lib/recovery/orphans/route'
import { scanRecoverableCount } from '@renderer/lib/recovery/scan'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { meetingScreenWords } from '@renderer/meeting/screen/words'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import { create } from 'zustand'
import type { Recoverable } from './recoverables'
import { recoveryWords } from './words'

/** `gone`: it was recovered or discarded. */
export type RowState = { type: 'recovering' | 'discarding' | 'choosing' | 'gone' } | { type: 'failed'; problem: string }

/** By the row's id. A row that only waits has no state. */
export const useRecoveryStates = create<Record<string, RowState | undefined>>(() => ({}))

onSignOutCleanup(() => useRecoveryStates.setState({}, true))

export function isBusy(state: RowState | undefined): boolean {
  return state?.type === 'recovering' || state?.type === 'discarding'
}

/** Only its AI notes are missing. */
export function isInLibrary(row: Recoverable): boolean {
  return row.kind === 'save' && Boolean(row.save.media_id)
}

/** Never rejects. A second call for the same row does nothing. */
export function recoverRow(row: Recoverable, chosen?: OrphanRoute): Promise<void> {
  return run(row, 'recovering', async () => {
    const title = recoveredTitle(row.title, fallbackTitleOf(row))
    const { retryFromMemory, retrySave, saveSoundToCloud } = await import('./recover-by-saving')
    const isSaved = await retryFromMemory(row.id)
    if (isSaved !== null) return endOfSave(isSaved)
    if (row.kind === 'wav') {
      // The cloud was told to drop a recording that the person began to discard.
      const route = row.wav.isDiscardPending ? 'local' : await decideOrphanRoute(row.id, chosen)
      if (route === 'local') return recoverHere(row.wav, title)
    }
    return endOfSave(await (row.kind === 'save' ? retrySave(row.id) : saveSoundToCloud(row, title)))
  })
}

/** Follows a job that was queued before this page was loaded, so that its WAV is not offered as lost. */
export async function resumeRow(row: Recoverable): Promise<void> {
  const isBusyNow = () => isBusy(useRecoveryStates.getState()[row.id])
  const recovery = row.kind === 'wav' && !isBusyNow() && (await resumeOrphanRecovery(row.wav.filePath))
  if (recovery) void run(row, 'recovering', () => endOf(recovery))
}

/** Of a recording that the library has, only the wait for its AI notes is given up. Never rejects. */
export function discardRow(row: Recoverable): Promise<void> {
  return run(row, 'discarding', async () => {
    if (row.kind === 'save') {
      const { discardSave, keepWithoutNotes } = await import('./recover-by-saving')
      await (isInLibrary(row) ? keepWithoutNotes(row.save) : discardSave(row.save))
    } else await discardRecoverableSiblings({ sessionIds: [row.id], currentUserId: getCurrentUserId() })
    await discardUnsavedMeeting(row).catch(logFailure('[RecoveryBanner] the meeting of a discarded recording stays:'))
    return { type: 'gone' }
  })
}

async function run(row: Recoverable, type: 'recovering' | 'discarding', work: () => Promise<RowState | undefined>) {
  if (isBusy(useRecoveryStates.getState()[row.id])) return
  useRecoveryStates.setState({ [row.id]: { type } })
  const state = await work().catch((error: unknown): RowState => {
    if (error instanceof OrphanRecoverChoiceNeeded) return { type: 'choosing' }
    console.error(`[RecoveryBanner] ${type === 'discarding' ? 'Discard' : 'Recover'} of a ${row.kind} failed:`, error)
    const general = type === 'discarding' ? 'meetingRecoveryDiscardFailed' : 'meetingRecoveryFailed'
    const isExplained = errorCode(error) === ORPHAN_NOT_RECOVERED
    return { type: 'failed', problem: isExplained ? errorMessage(error) : getT(recoveryWords).t(general) }
  })
  useRecoveryStates.setState({ [row.id]: state })
  if (state?.type === 'gone') closeFailedMeeting(row)
  await scanRecoverableCount().then(emitRecoverableCount, logFailure('[RecoveryBanner] the count was not renewed:'))
}

function endOfSave(isSaved: boolean): RowState {
  if (!isSaved) throw new AppError(ORPHAN_NOT_RECOVERED, getT(recoveryWords).t('meetingRecoveryFailed'))
  return { type: 'gone' }
}

async function recoverHere({ filePath, isDiscardPending }: OrphanWav, title: string) {
  const models = await resolveLocalRecoverModels()
  return endOf(await recoverOrphanOnDevice({ ...models, filePath, title, mustStayHere: isDiscardPending }))
}

async function endOf(recovery: OrphanRecovery): Promise<RowState | undefined> {
  const ending = recovery.status === 'already-saved' ? null : await recovery.ending
  if (ending?.type === 'failed') return ending
  if (ending?.type === 'cancelled') return undefined
  const { finished } = ending ?? (recovery as Extract<OrphanRecovery, { status: 'already-saved' }>)
  if (finished) void joinScreenVideo(finished)
  return { type: 'gone' }
}

/** Never rejects: the recording is back, with or without its picture. */
async function joinScreenVideo({ meetingSessionId, ...recording }: FinishedRecovery): Promise<void> {
  if (!meetingSessionId) return
  const { joinRecoveredMeetingVideo } = await import('@renderer/meeting/screen/attach')
  const outcome = await joinRecoveredMeetingVideo({ meetingSessionId, ...recording }).catch(
    logFailure('[RecoveryBanner] the screen video waits for the next start:'),
  )
  if (outcome !== 'skipped') return
  const { t } = getT(meetingScreenWords)
  const body = t('meetingScreenRecoverNotJoinedBody')
  notify('error', t('meetingScreenRecoverNotJoined'), { body, duration: 12 * SECOND })
}

/** Its page would go on saying that it is not saved. */
function closeFailedMeeting({ id }: Recoverable): void {
  const { status, meetingSessionId, streamingSessionId, reset } = useMeetingStore.getState()
  if (status === 'error' && [meetingSessionId, streamingSessionId].includes(id)) reset()
}

/** Its words and notes go with its sound, unless they belong to a recording that the library has. */
async function discardUnsavedMeeting(row: Recoverable): Promise<void> {
  const meetingId = (await desktop.meeting.getRecoverContext(row.id))?.meetingSessionId
  if (!meetingId) return
  const save = row.kind === 'save' ? row.save : await desktop.saveQueue.get(meetingId)
  if (save?.media_id) return
  await desktop.transcript.discardTurns(meetingId)
  await desktop.meeting.discard(meetingId)
}

function fallbackTitleOf({ createdAt }: Recoverable): string {
  const { t, locale } = getT(recoveryWords)
  return t('meetingRecoveryFallbackTitle', { date: formatDate(createdAt, 'full', locale) })
}
