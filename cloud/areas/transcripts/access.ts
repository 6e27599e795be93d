import type { UserEnv } from '@cloud/areas/account/user-router'
import { notFound } from '@cloud/http/refusal'
import type { TranscriptDetail, TranscriptListItem } from '@shared/cloud/transcripts'
import type { Context } from 'hono'
import { getOwnTranscript, getTranscript } from './transcripts'

export function requireTranscript(c: Context<UserEnv>, transcriptId: string): TranscriptDetail {
  const transcript = getTranscript(c.var.store, c.var.user.id, transcriptId)
  if (!transcript) throw notFound('Transcript')
  return transcript
}

export function requireOwnTranscript(c: Context<UserEnv>, transcriptId: string): TranscriptDetail {
  const transcript = getOwnTranscript(c.var.store, c.var.user.id, transcriptId)
  if (!transcript) throw notFound('Transcript')
  return transcript
}

/** No model of the service reads such a recording, not even for its owner. `private` is an older word for `local`. */
export function isPrivate({ syncScope }: Pick<TranscriptListItem, 'syncScope'>): boolean {
  return syncScope === 'private' || syncScope === 'local'
}
