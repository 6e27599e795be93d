import type { UserEnv } from '@cloud/areas/account/user-router'
import { notFound } from '@cloud/http/refusal'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import type { Context } from 'hono'
import { getTranscript } from './transcripts'

export function requireTranscript(c: Context<UserEnv>, transcriptId: string): TranscriptDetail {
  const transcript = getTranscript(c.var.store, c.var.user.id, transcriptId)
  if (!transcript) throw notFound('Transcript')
  return transcript
}

/** Whoever a recording is shared with may read it, and change nothing. */
export function requireOwnTranscript(c: Context<UserEnv>, transcriptId: string): TranscriptDetail {
  const transcript = requireTranscript(c, transcriptId)
  if (!transcript.isOwner) throw notFound('Transcript')
  return transcript
}
