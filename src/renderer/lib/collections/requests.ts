import { APIError, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { confirmed, NotConfirmedError } from '@renderer/lib/cloud/confirmed'
import { readList } from '@renderer/lib/cloud/lists'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import { runWithConcurrency } from '@renderer/lib/run-with-concurrency'
import type { CreatedChatSession } from '@shared/cloud/ai-chat'
import {
  type BulkFiling,
  type BulkFilingReply,
  COLLECTION_NAME_TAKEN,
  type Collection,
  type CollectionChanges,
  type CollectionFields,
  type CollectionOverview,
  type CollectionPageReply,
  type CollectionReply,
  type CollectionRule,
  type CollectionRuleReply,
  type CollectionRulesReply,
  type CollectionsReply,
  type ExistingCollection,
  type FilingRule,
  type MergeReply,
  MOST_FILED_AT_ONCE,
  type RecordingsToFile,
} from '@shared/cloud/collections'
import type { FilingSuggestion, FilingSuggestionsReply } from '@shared/cloud/suggestions'
import { isNonEmptyText, isRecord } from '@shared/json'

const REQUESTS_AT_ONCE = 6

/** The service answered without confirming a change of a collection. */
class MissingCollectionError extends NotConfirmedError {
  override name = 'MissingCollectionError'
}

/** With those that are archived or in the trash; see `liveCollections`. */
export async function listCollections(): Promise<Collection[]> {
  return (await readList<CollectionsReply>(apiPath`/projects`, 'projects')).projects
}

export async function restoreProject(id: string): Promise<{ success: true }> {
  return confirmed(await sendJson<{ success: true }>('POST', apiPath`/projects/${id}/restore`), { success: true })
}

/** The collection, and a page of its recordings. */
export function getCollection(
  id: string,
  page: { limit?: number; offset?: number } = {},
): Promise<CollectionPageReply> {
  return readJsonWithLimit(withQuery(apiPath`/projects/${id}`, page))
}

/** Rejects with an error that `collectionNameTaken` reads when there is one of that name. */
export async function createCollection(fields: CollectionFields): Promise<Collection> {
  const reply = await sendJson<CollectionReply>('POST', apiPath`/projects`, fields)
  if (!reply.project?.id) throw new MissingCollectionError('The server did not return the new collection')
  return reply.project
}

export async function updateCollection(id: string, changes: CollectionChanges): Promise<Collection> {
  const reply = await sendJson<CollectionReply>('PATCH', apiPath`/projects/${id}`, changes)
  if (!reply.project?.id) throw new MissingCollectionError('The server did not return the saved collection')
  return reply.project
}

/** Moves it to the trash. Its recordings stay. */
export async function deleteCollection(id: string): Promise<void> {
  confirmed(await sendJson('DELETE', apiPath`/projects/${id}`), { success: true })
}

/** Returns how many were not in it before. */
export async function addRecordingsToCollection(id: string, recordings: RecordingsToFile): Promise<number> {
  const reply = await sendJson<{ added: number }>('POST', apiPath`/projects/${id}/recordings`, recordings)
  return countOf(reply.added)
}

/** Rejects with the code `NOT_A_MEMBER` when the recording is not in the collection. */
async function removeRecordingFromCollection(id: string, mediaId: string, isUndo = false): Promise<void> {
  await sendJson('DELETE', withQuery(apiPath`/projects/${id}/recordings/${mediaId}`, { undo: isUndo && 'true' }))
}

/**
 * Recordings that are out of the collection by now count as done. Returns how many this has taken out. Only after an Undo
 * are they suggested for it again.
 */
export async function removeRecordingsFromCollection(
  id: string,
  mediaIds: readonly string[],
  { isUndo = false } = {},
): Promise<number> {
  const results = await runWithConcurrency(mediaIds, REQUESTS_AT_ONCE, (mediaId) =>
    removeRecordingFromCollection(id, mediaId, isUndo),
  )
  for (const result of results) {
    if (result.status === 'rejected' && result.reason?.code !== 'NOT_A_MEMBER') throw result.reason
  }
  return results.filter(({ status }) => status === 'fulfilled').length
}

/** In portions, one after the other. What was done before a failure stays done. */
export async function bulkCollectionRecordings(
  id: string,
  filing: BulkFiling,
): Promise<Pick<BulkFilingReply, 'added' | 'removed'>> {
  const { action, toId, mediaIds } = filing
  const total = { added: 0, removed: 0 }
  if (mediaIds.length === 0) return total
  if (action !== 'remove' && !toId) {
    throw new MissingCollectionError('A move or copy needs a collection to go to')
  }
  for (let start = 0; start < mediaIds.length; start += MOST_FILED_AT_ONCE) {
    const portion = { ...filing, mediaIds: mediaIds.slice(start, start + MOST_FILED_AT_ONCE) }
    let reply: BulkFilingReply
    try {
      reply = await sendJson<BulkFilingReply>('POST', apiPath`/projects/${id}/recordings/bulk`, portion)
    } catch (error) {
      if (lacksRoute(error)) return fileOneByOne(id, filing)
      throw error
    }
    confirmBy(reply.success === true, 'The server did not confirm the change')
    total.added += countOf(reply.added)
    total.removed += countOf(reply.removed)
  }
  return total
}

/** An older service knows no such path. Where it knows the path and not the collection, it names a code. */
function lacksRoute(error: unknown): boolean {
  return error instanceof APIError && (error.status === 405 || (error.status === 404 && !error.code))
}

async function fileOneByOne(id: string, { action, toId, mediaIds }: BulkFiling) {
  const added = toId && action !== 'remove' ? await addRecordingsToCollection(toId, { mediaIds }) : 0
  return { added, removed: action === 'copy' ? 0 : await removeRecordingsFromCollection(id, mediaIds) }
}

/** Puts the recordings of one collection into another, and the emptied one into the trash. */
export async function mergeCollection(id: string, intoId: string): Promise<Omit<MergeReply, 'success'>> {
  type Reply = Omit<MergeReply, 'into'> & { into: Collection | CollectionReply }
  const reply = await sendJson<Reply>('POST', apiPath`/projects/${id}/merge`, { intoId })
  const into = reply.into && 'project' in reply.into ? reply.into.project : reply.into
  if (reply.success !== true || !into?.id || !reply.trashedId) {
    throw new MissingCollectionError('The server did not confirm the merge')
  }
  const [moved, alreadyThere] = [countOf(reply.moved), countOf(reply.alreadyThere)]
  return { into, moved, alreadyThere, trashedId: reply.trashedId }
}

export async function listFilingSuggestions(): Promise<FilingSuggestion[]> {
  return (await readList<FilingSuggestionsReply>(apiPath`/projects/suggestions`, 'suggestions')).suggestions
}

/** Files the recording. To turn the suggestion down, `dismissSuggestion` of `lib/suggestions`. */
export async function acceptFilingSuggestion(id: string, mediaId: string): Promise<void> {
  const reply = await sendJson<{ success: true }>('POST', apiPath`/projects/${id}/suggestions/${mediaId}/accept`)
  confirmBy(reply.success === true, 'The server did not confirm the change')
}

/** What is still to do in a collection, and what might belong there. */
export function getCollectionsOverview(id: string): Promise<CollectionOverview> {
  return readJsonWithLimit(apiPath`/projects/${id}/overview`)
}

export async function listCollectionRules(kind?: CollectionRule['kind']): Promise<CollectionRule[]> {
  return (await readList<CollectionRulesReply>(withQuery(apiPath`/collection-rules`, { kind }), 'rules')).rules
}

/** From now on, recordings that match go into the collection. Returns how many were filed at once. */
export async function putCollectionRule(rule: CollectionRule): Promise<number> {
  const reply = await sendJson<Partial<CollectionRuleReply>>('PUT', apiPath`/collection-rules`, rule)
  if (typeof reply.rule?.value !== 'string' || reply.rule.projectId !== rule.projectId) {
    const what = rule.kind === 'calendar_series' ? 'series rule' : 'rule'
    throw new NotConfirmedError(`The server did not return the ${what}`)
  }
  return countOf(reply.filed)
}

/** What it has filed stays where it is. */
export async function deleteCollectionRule({ kind, value }: FilingRule): Promise<void> {
  await sendJson('DELETE', withQuery(apiPath`/collection-rules`, { kind, value }))
}

/** A chat about all recordings of the collection that are in the cloud. Returns its id. */
export async function startCollectionChat(projectId: string, title: string): Promise<string> {
  const chat = { projectId, modelProfile: 'thorough', contextMode: 'auto', title }
  const { chatSessionId } = await sendJson<CreatedChatSession>('POST', apiPath`/ai-chat/sessions`, chat)
  if (!isNonEmptyText(chatSessionId)) throw new NotConfirmedError('The server did not return the new chat')
  return chatSessionId
}

/** The collection that has the refused name. Null for any other error. */
export function collectionNameTaken(error: unknown): ExistingCollection | null {
  if (!(error instanceof APIError) || error.status !== 409 || error.code !== COLLECTION_NAME_TAKEN) return null
  const existing = error.body?.existing
  if (!isRecord(existing) || !isNonEmptyText(existing.id) || typeof existing.name !== 'string') return null
  return { id: existing.id, name: existing.name, slug: typeof existing.slug === 'string' ? existing.slug : '' }
}

function confirmBy(isConfirmed: boolean, message: string): void {
  if (!isConfirmed) throw new MissingCollectionError(message)
}

function countOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0
}
