import { APIError, fetchWithAuth, readJson, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { TranscriptTrim } from '@shared/cloud/transcripts'
import type { CloudTrimOptions, TrimmedTranscript, UntrimmedTranscript } from '@shared/cloud/trims'
import { isRecord } from '@shared/json'

export async function getCloudTrimOptions(transcriptId: string): Promise<CloudTrimOptions> {
  const reply = await readJsonWithLimit<Partial<CloudTrimOptions>>(apiPath`/transcripts/${transcriptId}/trim`)
  const { durationSec = null, lastSpeechSec = null, trim = null, blocked = null } = reply
  return { durationSec, lastSpeechSec, trim, blocked }
}

export async function trimCloudRecording(
  transcriptId: string,
  { startSec, endSec }: Pick<TranscriptTrim, 'startSec' | 'endSec'>,
): Promise<TranscriptTrim> {
  const endpoint = apiPath`/transcripts/${transcriptId}/trim`
  const reply = await sendJson<Partial<TrimmedTranscript>>('POST', endpoint, { startSec, endSec })
  if (reply.success !== true || !reply.transcriptId || !isRecord(reply.trim)) {
    throw new APIError('TRIM_NOT_CONFIRMED', 500, 'TRIM_FAILED')
  }
  return reply.trim
}

/** Returns whether the person's edits of the text are still there. */
export async function undoCloudTrim(transcriptId: string): Promise<{ editsKept: boolean }> {
  const endpoint = apiPath`/transcripts/${transcriptId}/trim`
  const reply = await readJson<Partial<UntrimmedTranscript>>(await fetchWithAuth(endpoint, { method: 'DELETE' }))
  if (reply.success !== true || !reply.transcriptId) {
    throw new APIError('TRIM_UNDO_NOT_CONFIRMED', 500, 'TRIM_FAILED')
  }
  return { editsKept: reply.editsKept !== false }
}
