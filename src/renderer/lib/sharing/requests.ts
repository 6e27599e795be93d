/** With whom a recording in the cloud is shared. */

import { APIError, fetchWithAuthRaw, readJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { explainError, explainOrQuote } from '@renderer/lib/errors'
import { statusOf } from '@renderer/lib/errors/friendly'
import { getT, type MessageKey } from '@renderer/lib/i18n'
import type { InviteReply, LinkChange, LinkReply, SharingState } from '@shared/cloud/sharing'
import { errorCode } from '@shared/errors'
import { isNonEmptyText, isRecord } from '@shared/json'
import { sharingRequestWords } from './words'

/**
 * The id is part of the key, so the sharing of each recording is cached and invalidated on its
 * own.
 */
export const transcriptSharingKey = (transcriptId: string) => ['transcript-sharing', transcriptId]

export async function getTranscriptSharing(transcriptId: string): Promise<SharingState> {
  const path = apiPath`/transcripts/${transcriptId}/sharing`
  return (await request<{ sharing: SharingState }>('GET', path, 'shareModalLoadFailed')).sharing
}

/**
 * Both fields are sent on every call, so leaving out `requireAuth` sends true, also when the link
 * is being turned off.
 */
export function setTranscriptLinkSharing(id: string, enabled: boolean, requireAuth = true): Promise<LinkReply> {
  const change: LinkChange = { enabled, requireAuth }
  return request('POST', apiPath`/transcripts/${id}/sharing/link`, 'shareModalLinkUpdateFailed', change)
}

export function inviteTranscriptRecipients(id: string, emails: string[]): Promise<InviteReply> {
  return request('POST', apiPath`/transcripts/${id}/sharing/invite`, 'shareModalInviteFailed', { emails })
}

export function revokeTranscriptRecipient(id: string, recipientId: string): Promise<{ success: boolean }> {
  return request('DELETE', apiPath`/transcripts/${id}/sharing/recipients/${recipientId}`, 'shareModalRevokeFailed')
}

/** Fails with the service's own reason when it gives one. */
async function request<Reply>(
  method: string,
  path: string,
  failure: MessageKey<typeof sharingRequestWords>,
  body?: object,
): Promise<Reply> {
  // Without a body JSON.stringify gives undefined, and the request goes out with none, as a GET
  // must. A rejection is rethrown with words for the person, and keeps its status and code so that
  // callers can still tell failures apart.
  const reply = await fetchWithAuthRaw(path, { method, body: JSON.stringify(body) }).catch((error: unknown) => {
    throw new APIError(explainError(error), statusOf(error), errorCode(error))
  })
  if (reply.ok) return readJson<Reply>(reply)
  // The body of a failed reply need not be JSON. Null then leads to the general message, where a
  // parse error would hide the real failure.
  const answer: unknown = await reply.json().catch(() => null)
  // Only an object with text in `error` gives a reason. A reply such as { error: 42 } to an
  // invitation ends in the words of 'shareModalInviteFailed', looked up at the moment of the
  // failure.
  const reason = isRecord(answer) && isNonEmptyText(answer.error) ? explainOrQuote(answer.error) : null
  throw new APIError(reason ?? getT(sharingRequestWords).t(failure), reply.status)
}
