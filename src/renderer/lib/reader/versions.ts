/** A recording that was transcribed again in the cloud has two transcripts, and shows one of them. */

import { sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import type { TranscriptVersion, TranscriptVersionReply } from '@shared/cloud/transcripts'
import { isRecord } from '@shared/json'

interface TranscriptVersions {
  showing: TranscriptVersion
  other: TranscriptVersion
}

/** Null for a recording with one transcript. */
export function readTranscriptVersions(field: unknown): TranscriptVersions | null {
  if (!isRecord(field)) return null
  const { showing, other } = field
  if (showing === 'latest' && other === 'original') return { showing, other }
  return showing === 'original' && other === 'latest' ? { showing, other } : null
}

/** Returns the transcript that is shown from now on. */
export async function switchTranscriptVersion(mediaId: string, to: TranscriptVersion): Promise<string> {
  const endpoint = apiPath`/media/${mediaId}/transcript-version`
  const reply = await sendJson<TranscriptVersionReply>('POST', endpoint, { to })
  return confirmed(reply, { success: true, showing: to, transcriptId: reply.transcriptId || '?' }).transcriptId
}
