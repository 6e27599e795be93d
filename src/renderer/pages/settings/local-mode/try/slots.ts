/** The test runs of Local Mode. They outlast their card, so that a result is still there when the person comes back. */
import type { EnqueueReply, OfflineQueueSourcePanel, QueueJobUpdateEvent } from '@bridge/namespaces/offline/hub'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { describeJobFailure } from '@renderer/lib/local-mode/job-failure'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { errorMessage } from '@shared/errors'
import { create } from 'zustand'
import { tryWords } from './words'

/** The sample, a picked file, a recording. */
type TestSlot = 'test' | 'pickFile' | 'record'

/**
 * A run without a `jobId` has been sent but has no reply yet. `queued` always has a position above
 * 0.
 */
export type TestStatus =
  | { kind: 'idle' }
  /** The file picker is open. */
  | { kind: 'picking' }
  | { kind: 'queued'; jobId: string; position: number }
  | { kind: 'running'; jobId?: string; percent?: number }
  | { kind: 'cancelling'; jobId: string }
  | { kind: 'ok'; text: string; elapsedMs: number; truncatedAtSeconds?: number }
  | { kind: 'err'; error: string }

interface TestRuns extends Record<TestSlot, TestStatus> {
  /** The slot that was started last. */
  shown: TestSlot
  /**
   * Whole seconds of the last recording, at least 1; null until there is one.
   */
  recordedSeconds: number | null
}

const IDLE = { kind: 'idle' } as const

/**
 * Jobs from other panels have no entry here, and their updates are passed over.
 */
const SLOT_OF_PANEL: Partial<Record<OfflineQueueSourcePanel, TestSlot>> = {
  'offline-tab-test': 'test',
  'offline-tab-file': 'pickFile',
  'offline-tab-record': 'record',
}

export const useOfflineTranscribeStore = create<TestRuns>(() => ({
  test: IDLE,
  pickFile: IDLE,
  record: IDLE,
  shown: 'test',
  recordedSeconds: null,
}))

// The store lives as long as the module, so without this the next person to sign in would find the
// last one's texts.
onSignOutCleanup(() => useOfflineTranscribeStore.setState(useOfflineTranscribeStore.getInitialState()))

// Listens from the moment the module loads, so a test moves on while no card is on the page.
desktop.offline.hub.onJobUpdate((event) => {
  const slot = SLOT_OF_PANEL[event.sourcePanel]
  if (!slot || event.userId !== getCurrentUserId()) return
  setStatus(slot, advance(useOfflineTranscribeStore.getState()[slot], event))
})

export function showTest(slot: TestSlot, status: TestStatus): void {
  useOfflineTranscribeStore.setState({ shown: slot, [slot]: status })
}

/** Never rejects: a failure becomes the slot's status. */
export async function startTest(slot: TestSlot, enqueue: () => Promise<EnqueueReply>): Promise<void> {
  const { t } = getT(tryWords)
  // A new object for each start, used as a mark: if the slot still holds this very object when the
  // reply comes, no event or later start has replaced it. A job that completed before its reply
  // keeps its result.
  const started: TestStatus = { kind: slot === 'pickFile' ? 'picking' : 'running' }
  showTest(slot, started)
  const status = await enqueue().then(
    statusOfReply,
    (error): TestStatus => ({ kind: 'err', error: isUnserved(error) ? t('localBridgeMissing') : errorMessage(error) }),
  )
  // The job's own events may have come before the reply.
  if (useOfflineTranscribeStore.getState()[slot] === started) setStatus(slot, status)
}

export async function cancelTest(slot: TestSlot): Promise<void> {
  const before = useOfflineTranscribeStore.getState()[slot]
  // Nothing can be cancelled while the file picker is open or before the reply has brought an id.
  if (!('jobId' in before) || !before.jobId) return
  const cancelling: TestStatus = { kind: 'cancelling', jobId: before.jobId }
  setStatus(slot, cancelling)
  const reply = await desktop.offline.hub.cancelQueuedJob(before.jobId).catch(() => null)
  // A refused or failed cancel puts the old status back, but only if no final event has come in
  // the meantime.
  if (!reply?.ok && useOfflineTranscribeStore.getState()[slot] === cancelling) setStatus(slot, before)
}

function statusOfReply(reply: EnqueueReply): TestStatus {
  if (reply.ok) return waitingOrRunning(reply)
  if (reply.code === 'CANCELLED') return IDLE
  return { kind: 'err', error: reply.error || getT(tryWords).t('localTabEnqueueFailed', { code: reply.code }) }
}

/**
 * The three final events come first and so win over a cancel that is under way: a job that
 * completes while it is being cancelled still shows its text.
 */
function advance(status: TestStatus, event: QueueJobUpdateEvent): TestStatus {
  const { jobId } = event
  if (event.type === 'cancelled') return IDLE
  if (event.type === 'failed') return { kind: 'err', error: describeJobFailure(event.errorMessage) }
  if (event.type === 'completed') {
    const { resultText: text = '', elapsedMs = 0, truncatedAtSeconds } = event
    return { kind: 'ok', text, elapsedMs, truncatedAtSeconds }
  }
  // The same object goes back, because `cancelTest` compares by identity.
  if (status.kind === 'cancelling') return status
  if ('position' in event) return waitingOrRunning(event)
  return { kind: 'running', jobId, percent: event.type === 'progress' ? event.percent : undefined }
}

/**
 * Position 2 is queued behind two jobs; position 0 is already running.
 */
function waitingOrRunning({ jobId, position }: { jobId: string; position: number }): TestStatus {
  return position > 0 ? { kind: 'queued', jobId, position } : { kind: 'running', jobId }
}

/**
 * Unlike `showTest`, leaves `shown` alone, so an update in one slot does not take the view from
 * another.
 */
function setStatus(slot: TestSlot, status: TestStatus): void {
  useOfflineTranscribeStore.setState({ [slot]: status })
}
