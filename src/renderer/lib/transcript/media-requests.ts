import { fetchWithAuthRaw, readJson, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type { PrepareAudioRequest } from '@shared/cloud/prepared-audio'
import type { MediaStatus } from '@shared/cloud/sessions'
import type { ImproveAccuracyQuote } from '@shared/cloud/transcripts'

/** Renames the recording that the media belongs to. */
export async function renameMedia(id: string, name: string): Promise<{ name: string }> {
  return confirmed(await sendJson<{ name: string }>('PATCH', apiPath`/media/${id}`, { name }), { name })
}

export async function getTranscriptionStatus(
  mediaId: string,
): Promise<{ status: MediaStatus; transcriptId: string | null }> {
  return readJsonWithLimit(apiPath`/transcribe/${mediaId}/status`)
}

export async function requestRetranscribe(mediaId: string, { language }: { language: string }): Promise<unknown> {
  return sendJson('POST', apiPath`/media/${mediaId}/retranscribe`, { language })
}

/** The words stay. How it goes is told by `qualityCheck` of the recording's detail. */
export async function findSpeakers(mediaId: string): Promise<void> {
  confirmed(await sendJson('POST', apiPath`/media/${mediaId}/find-speakers`, {}), { success: true })
}

/** Rejects when the recording cannot be transcribed again, or not in this language. */
export function getImproveAccuracyQuote(mediaId: string, language?: string): Promise<ImproveAccuracyQuote> {
  return readJsonWithLimit(withQuery(apiPath`/media/${mediaId}/improve-accuracy`, { language }))
}

export async function improveAccuracy(mediaId: string): Promise<{ transcriptId?: string }> {
  const endpoint = apiPath`/media/${mediaId}/improve-accuracy`
  return confirmed(await sendJson<{ transcriptId?: string }>('POST', endpoint, {}), { success: true })
}

/** The body holds the outcome, whatever the status. */
export async function prepareTranscriptAudio(transcriptId: string, body: PrepareAudioRequest): Promise<unknown> {
  const endpoint = apiPath`/transcripts/${transcriptId}/prepare-audio`
  const reply = await fetchWithAuthRaw(endpoint, { method: 'POST', body: JSON.stringify(body) })
  return readJson(reply).catch(() => ({ status: 'failed', error: `http_${reply.status}` }))
}
