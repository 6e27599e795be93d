import { badReply, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type { ProfileChanges, ProfileReply, UserStats } from '@shared/cloud/account'
import { isRecord } from '@shared/json'

export async function getProfile(): Promise<ProfileReply> {
  return requireProfile(await readJsonWithLimit(apiPath`/profiles/me`))
}

export async function updateProfile(changes: ProfileChanges): Promise<ProfileReply> {
  return requireProfile(await sendJson('PATCH', apiPath`/profiles/me`, changes))
}

export async function getUserStats(days?: number): Promise<UserStats> {
  const stats = await readJsonWithLimit<UserStats>(withQuery(apiPath`/user/stats`, { days }))
  if (!isRecord(stats.library)) throw badReply()
  return stats
}

export function getAvatarUploadUrl(fileName: string, contentType: string): Promise<{ uploadUrl: string; key: string }> {
  return sendJson('POST', apiPath`/profiles/me/avatar-upload-url`, { fileName, contentType })
}

export function updateAvatarUrl(key: string): Promise<unknown> {
  return sendJson('PATCH', apiPath`/profiles/me/avatar`, { key })
}

function requireProfile(reply: ProfileReply): ProfileReply {
  if (!isRecord(reply.profile)) throw badReply()
  return reply
}
