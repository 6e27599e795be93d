import { localWorkEstimate } from '@renderer/components/status/local-mode/local-work-time'
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { type LocalRun, useLocalChaptersStore } from '@renderer/lib/local-mode/local-runs'
import { useLocalWork } from '@renderer/lib/local-mode/use-local-work'
import { notify } from '@renderer/lib/notify'
import { asStagingId, type StagingId } from '@shared/ids'
import { allIdsOf, copiesOf } from '@shared/recordings/copies'
import { SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { summaryWords } from './words'

/** Pushes tell of every change. This is for one that was missed, and for a model whose download ends meanwhile. */
const STATUS_POLL_MS = 5 * SECOND

const FINISHING_TASKS = ['check', 'speakers', 'summary', 'chapters']

export interface LocalChaptersView {
  /** The recording is still being finished: its chapters come by themselves. */
  finishing: boolean
  waitingForMeeting: boolean
  estimate: ReturnType<typeof localWorkEstimate>
  modelReady: boolean
  run: LocalRun | undefined
}

const statusQuery = (stagingId: StagingId | null) => ({
  queryKey: ['local-recording-status', stagingId],
  queryFn: () => desktop.offline.chapters.status(stagingId ?? asStagingId('')),
  staleTime: 0,
  retry: false,
})

export function useLocalRecordingStatus(stagingId: StagingId) {
  return useQuery({
    ...statusQuery(stagingId),
    refetchInterval: ({ state: { data } }) => (data?.finishing || data?.modelReady === false) && STATUS_POLL_MS,
  })
}

/**
 * The copy here of a recording whose summary and chapters a model on this computer writes: always while it is nowhere else.
 * Once its text is in the account, the account's ways are left for those who have no model, or prefer cloud AI.
 */
export function useWriterHere(detail: RecordingDetail): StagingId | null {
  const { here, onlyHere } = copiesOf(detail)
  // A trim in the account leaves the copy here whole.
  const mayWrite = here !== null && !onlyHere && detail.isOwner && !detail.trim
  const { data } = useQuery({ ...statusQuery(here), enabled: mayWrite })
  return onlyHere ?? (mayWrite && data?.writesSummary ? here : null)
}

/** Null until the main process has answered. */
export function useLocalChaptersView(detail: RecordingDetail, stagingId: StagingId): LocalChaptersView | null {
  const { data: status } = useLocalRecordingStatus(stagingId)
  const { jobs, waitingForMeeting } = useLocalWork().snapshot
  const run = useLocalChaptersStore(({ runs }) => runs[stagingId])
  if (!status) return null
  const ids = allIdsOf(detail)
  const own = jobs.filter(({ recordingId }) => ids.includes(recordingId ?? ''))
  const chaptersJob = own.find(({ task }) => task === 'chapters')
  return {
    finishing: status.finishing || own.some(({ task }) => FINISHING_TASKS.includes(task)),
    waitingForMeeting,
    estimate: chaptersJob ? localWorkEstimate(chaptersJob, Date.now()) : null,
    modelReady: status.modelReady,
    run,
  }
}

/** Also writes them anew. Never rejects. */
export async function writeChaptersHere(stagingId: StagingId): Promise<void> {
  const { markStart, markComplete } = useLocalChaptersStore.getState()
  markStart(stagingId)
  const outcome = await desktop.offline.chapters
    .generate(stagingId)
    .catch((error) => ({ ok: false as const, code: 'FAILED', error: String(error) }))
  markComplete(stagingId, outcome)
  if (outcome.ok || outcome.code === 'CANCELLED') return
  console.warn('[Reader] The chapters were not written:', outcome.code, outcome.error)
  const { t } = getT(summaryWords)
  notify('error', t(outcome.code === 'NO_MODEL' ? 'localTabInstallLlmFirst' : 'txChaptersLocalFailed'))
}
