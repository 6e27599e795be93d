/*
 * Connects the cloud's summaries with the summaries written here and with the page. Both ways in
 * share one AutoEnrichCloudFallback: the automatic one is handed to `summaries` as a function, and
 * the person's own request arrives over the bridge and goes through `writeNow`. The returned stop
 * takes the function away again and ends the serving.
 */
import { type CloudSummaryReply, hubCloudSummary } from '@bridge/namespaces/offline/hub'
import { stagingId } from '@bridge/schemas/common'
import { getDatabase } from '@main/database/connection'
import { combineStops, type Stop } from '@main/lifecycle'
import { type EnrichedRecording, recordingOfRow } from '@main/offline/enrich/recording'
import type { Enrichment } from '@main/offline/enrich/start'
import { forRecording } from '@main/offline/recordings/for-recording'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { refusal } from '@shared/results'
import { AutoEnrichCloudFallback, type CloudSummaryResult } from './cloud-summary'

interface Needs {
  enrichment: Pick<Enrichment, 'summaries'>
  backoffMs?: number[]
}

export function startCloudSummary({ enrichment: { summaries }, backoffMs }: Needs): Stop {
  const cloud = new AutoEnrichCloudFallback(getDatabase(), backoffMs)
  // Only the outcome is passed on; the service's message stays in the log.
  summaries.setAutoEnrichCloudFallback(async (request) => (await cloud.tryCloudFallback(request)).outcome)

  async function writeNow(recording: EnrichedRecording): Promise<CloudSummaryResult> {
    const write = (abortSignal: AbortSignal) => cloud.writeSummaryWithCloudNow({ ...recording, abortSignal })
    // A request that will be refused must not stop the summary that is being written here.
    if (cloud.findRefusal({ ...recording, explicitOptIn: true })) return write(new AbortController().signal)
    // `writeInstead` supplies the signal, so whoever stops this summary there also aborts the
    // cloud request.
    const result = await summaries.writeInstead(recording.clientStagingId, write)
    // Emitted only after a stored summary, so listeners never act on a refusal or failure.
    if (result.outcome === 'persisted') summaries.emit('stored', recording)
    return result
  }

  return combineStops(
    () => summaries.setAutoEnrichCloudFallback(null),
    serve(hubCloudSummary, {
      writeSummaryWithCloud: {
        args: [stagingId],
        run: okReply(forRecording(async (_db, row) => replyOf(await writeNow(recordingOfRow(row))))),
      },
    }),
  )
}

function replyOf(result: CloudSummaryResult): CloudSummaryReply {
  if (result.outcome === 'persisted') return { ok: true, outcome: 'persisted' }
  const { outcome, message } = result
  // 'skipped_private' gives NOT_ALLOWED, while 'skipped_rate_limited' gives FAILED. The outcome
  // itself goes along in both cases.
  const isRefused = outcome === 'skipped_private' || outcome === 'skipped_disabled'
  return { ...refusal(isRefused ? 'NOT_ALLOWED' : 'FAILED', outcome), message }
}
