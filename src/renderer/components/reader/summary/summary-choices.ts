/** What the person can decide about the summary of a recording on this computer. */
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import { notify } from '@renderer/lib/notify'
import { useAfterStopStore } from '@renderer/meeting/after-stop/store'
import type { AfterStopReaderData } from '@renderer/meeting/after-stop/summary-state'
import type { StagingId } from '@shared/ids'
import { readerWords } from '../words'

export async function skipSummary(stagingId: StagingId, data: AfterStopReaderData): Promise<void> {
  const { transcriptId, engine, durationSec } = data
  const reply = await desktop.offline.hub.skipSummary(stagingId).catch(() => ({ ok: false }))
  if (reply.ok) useAfterStopStore.getState().track({ transcriptId, engine, durationSec, summary: 'skipped' })
  else notify('error', getT(readerWords).t('afterStopSkipFailed'))
}

/** The reply only says that the run began; a push tells how it ended. */
export async function writeSummary(stagingId: StagingId, { entry }: AfterStopReaderData): Promise<void> {
  const { markStart, markComplete } = useOfflineEnrichStore.getState()
  if (entry) useAfterStopStore.getState().update(entry.meetingSessionId, { summary: 'pending' })
  markStart(stagingId)
  const reply = await desktop.offline.hub.rerunAutoEnrich(stagingId).catch(() => ({ ok: false }))
  if (!reply.ok) markComplete(stagingId, reply)
}
