/** What the person can decide about the summary of a recording on this computer. */
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import { notify } from '@renderer/lib/notify'
import { useAfterStopStore } from '@renderer/meeting/after-stop/store'
import type { AfterStopReaderData } from '@renderer/meeting/after-stop/summary-state'
import { afterStopWords } from '@renderer/meeting/after-stop/words'
import { errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { refusal } from '@shared/results'
import { summaryWords } from './words'

export async function skipSummary(stagingId: StagingId, data: AfterStopReaderData): Promise<void> {
  const { transcriptId, engine, durationSec } = data
  const reply = await desktop.offline.hub.skipSummary(stagingId).catch(() => ({ ok: false }))
  if (reply.ok) useAfterStopStore.getState().track({ transcriptId, engine, durationSec, summary: 'skipped' })
  else notify('error', getT(afterStopWords).t('afterStopSkipFailed'))
}

/** The reply only says that the run began; a push tells how it ended. Says so when it did not begin. Never rejects. */
export async function writeSummary(
  stagingId: StagingId,
  { entry, hasSummary }: Pick<AfterStopReaderData, 'entry' | 'hasSummary'>,
  options: { templateId?: string | null } = {},
): Promise<void> {
  const { runs, markStart, markComplete } = useOfflineEnrichStore.getState()
  const { update } = useAfterStopStore.getState()
  const lastRun = runs[stagingId]
  if (entry) update(entry.meetingSessionId, { summary: 'pending' })
  markStart(stagingId)
  const reply = await start(stagingId, hasSummary, options).catch(asRefusal)
  if (reply.ok) return
  // Nothing was tried, so what is known of the last run still holds.
  if (entry) update(entry.meetingSessionId, { summary: entry.summary })
  markComplete(stagingId, lastRun?.state === 'failed' ? { ...lastRun, ok: false } : { ok: true })
  notify('error', getT(summaryWords).t(reply.code === 'BUSY' ? 'readerSummaryBusy' : 'readerSummaryFailed'))
}

function asRefusal(error: unknown) {
  console.warn('[Reader] The summary could not be asked for:', error)
  return refusal('FAILED', errorMessage(error))
}

async function start(stagingId: StagingId, hasSummary: boolean, options: { templateId?: string | null }) {
  const kept = hasSummary ? await desktop.offline.redo.prepareSummary(stagingId) : ({ ok: true } as const)
  return kept.ok ? desktop.offline.hub.rerunAutoEnrich(stagingId, options) : kept
}
