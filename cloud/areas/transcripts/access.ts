import type { UserEnv } from '@cloud/areas/account/user-router'
import { notFound } from '@cloud/http/refusal'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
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
