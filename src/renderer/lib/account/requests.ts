/*
 * Sends the account requests to the service and checks the replies that callers rely on. A profile
 * or statistics reply without its main object becomes an error here, so callers never meet a
 * half-empty one.
 */
import { APIError, badReply, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type {
  AccountDeletionReply,
  AvatarUpload,
  AvatarUploadReply,
  ProfileChanges,
  ProfileReply,
  UserStats,
} from '@shared/cloud/account'
import { isRecord } from '@shared/json'

export async function getProfile(): Promise<ProfileReply> {
  return requireProfile(await readJsonWithLimit(apiPath`/profiles/me`))
}

export async function updateProfile(changes: ProfileChanges): Promise<ProfileReply> {
  return requireProfile(await sendJson('PATCH', apiPath`/profiles/me`, changes))
}

export async function getUserStats(days?: number): Promise<UserStats> {
  const stats = await readJsonWithLimit<UserStats>(withQuery(apiPath`/user/stats`, { days }))
  // The type argument is only a promise to the compiler; this check is what happens at run time.
  if (!isRecord(stats.library)) throw badReply()
  return stats
}

/** The old picture stays until all of it has worked. */
export async function uploadAvatar(picture: File): Promise<void> {
  const { name: fileName, size: sizeBytes, type } = picture
  // The cast does not check the picture's type; whatever the file states is sent.
  const asked = { fileName, sizeBytes, contentType: type as AvatarUpload['contentType'] } satisfies AvatarUpload
  const { uploadUrl, key } = await sendJson<AvatarUploadReply>('POST', apiPath`/profiles/me/avatar-upload-url`, asked)
  // The address is signed, so the token stays here.
  const sent = await fetch(uploadUrl, { method: 'PUT', body: picture, headers: { 'Content-Type': type } })
  // `fetch` resolves for statuses such as 403 too, so the failure has to be raised by hand.
  if (!sent.ok) throw new APIError(`Upload failed: ${sent.status} ${sent.statusText}`, sent.status)
  // Comes last, because this is the step that makes the uploaded file the account's picture.
  await sendJson('PATCH', apiPath`/profiles/me/avatar`, { key })
}

/** Rejects unless the service says that the account is gone. */
export async function deleteAccount(): Promise<void> {
  const { success, error } = await sendJson<AccountDeletionReply>('DELETE', apiPath`/account`)
  // Anything but a literal `true`, a missing field included, counts as not deleted.
  if (success !== true) throw new Error(error || 'The service did not confirm the deletion')
}

function requireProfile(reply: ProfileReply): ProfileReply {
  if (!isRecord(reply.profile)) throw badReply()
  return reply
}
