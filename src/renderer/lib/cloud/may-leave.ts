/** The gate before every request of the pages: what is kept on this computer stays here. */

import { desktop, isUnserved } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import type { TranscriptListItem } from '@shared/cloud/transcripts'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'

/** `transcriptId`, `transcriptIds`, `project_id`, `id` and the like. */
const ID_FIELD = /(^id|Id|_id)s?$/
const LEVEL_CHANGE_PATH = /\/transcripts\/[^/]+\/sync-scope$/

type KnownRecording = Pick<TranscriptListItem, 'id' | 'mediaId' | 'sessionId' | 'syncScope'>

export class LocalItemInCloudRequestError extends Error {
  override name = 'LocalItemInCloudRequestError'

  constructor() {
    super('Something that is kept only on this computer cannot be named in a request to the cloud')
  }
}

/** Throws for a local id, and for a body that names a local or private recording. */
export function assertCloudSafe(id: string | null, body?: unknown): void {
  const ids = idsIn(body)
  if ([id, ...ids].some(isLocalOnlyTranscriptId) || namesPrivateRecording(ids)) throw new LocalItemInCloudRequestError()
}

/**
 * Rejects for a local id anywhere in the request. A private recording may only be read, deleted
 * or given another level.
 */
export async function assertRequestMayLeave(endpoint: string, { method = 'GET', body }: RequestInit): Promise<void> {
  const { pathname, searchParams } = new URL(endpoint, 'https://cloud.invalid')
  // Without the empty part before the first slash: a recording kept here has empty cloud ids, and would match it.
  const pathParts = pathname.split('/').filter(isNonEmptyText).map(decodeURIComponent)
  const ids = [...pathParts, ...idsIn(searchParams), ...idsIn(body)]
  if (ids.some(isLocalOnlyTranscriptId)) throw new LocalItemInCloudRequestError()

  const verb = method.toUpperCase()
  const readsOrDeletes = ['GET', 'HEAD', 'DELETE'].includes(verb) && !body
  const changesLevel = verb === 'PATCH' && LEVEL_CHANGE_PATH.test(pathname)
  if (readsOrDeletes || changesLevel) return
  await assertNotPrivate(ids)
}

/** To be asked before a request that is about recordings and names none of them, like a question in a chat. */
export async function assertNotPrivate(ids: string[]): Promise<void> {
  if (namesPrivateRecording(ids) || (await namesStoredPrivateRecording(ids))) throw new LocalItemInCloudRequestError()
}

/** Only id fields count, at any depth: what a person typed may well begin with "local:". */
function idsIn(body: unknown): string[] {
  if (body instanceof FormData || body instanceof URLSearchParams) return [...body].flatMap(idsInField)
  return idsInJson(typeof body === 'string' ? parseJson(body) : body)
}

function idsInJson(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(idsInJson)
  return isRecord(value) ? Object.entries(value).flatMap(idsInField) : []
}

function idsInField([name, value]: [string, unknown]): string[] {
  const own = ID_FIELD.test(name) ? [value].flat().filter(isNonEmptyText) : []
  return [...own, ...idsInJson(value)]
}

/** As far as this page knows, from the list or from a recording's detail. */
function namesPrivateRecording(ids: string[]): boolean {
  if (ids.length === 0) return false
  const named = new Set(ids)
  const listed = queryClient.getQueryData<KnownRecording[]>(queryKeys.transcripts) ?? []
  const details = queryClient
    .getQueriesData<KnownRecording>({ queryKey: queryKeys.transcriptDetails })
    .flatMap(([, detail]) => detail ?? [])
  return [...listed, ...details].some(
    ({ id, mediaId, sessionId, syncScope }) =>
      (syncScope === 'private' || syncScope === 'local') && [id, mediaId, sessionId].some((own) => named.has(own)),
  )
}

/** Only some pages load the list, and the small windows never do. The main process has the copy that all share. */
async function namesStoredPrivateRecording(ids: string[]): Promise<boolean> {
  try {
    return await desktop.cache.namesPrivateRecording(ids)
  } catch (error) {
    if (isUnserved(error)) return false
    throw error
  }
}
