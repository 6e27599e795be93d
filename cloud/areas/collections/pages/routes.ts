/** What the page of one collection shows. */
import { userRouter } from '@cloud/areas/account/user-router'
import { findCollection, requireCollection } from '@cloud/areas/collections/collections'
import { type Meeting, type Person, readDirectory } from '@cloud/areas/people/directory'
import { listFilingSuggestions } from '@cloud/areas/suggestions/inbox'
import { nameSpeakersInItems } from '@cloud/areas/transcripts/replies'
import { listTranscriptsOfCollection } from '@cloud/areas/transcripts/transcripts'
import { readCount, readQuery } from '@cloud/http/input'
import { notFound } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import {
  type CollectionActionItem,
  type CollectionOverview,
  type CollectionPageReply,
  MOST_ACTION_ITEMS,
} from '@shared/cloud/collections'
import { otherNamesOf } from '@shared/cloud/people'
import * as z from 'zod'

const USUAL_PAGE_SIZE = 100
const MAX_PAGE_SIZE = 1000
const MOST_PEOPLE = 50

/**
 * Digits alone, so signs and fractions are refused, and nine of them stay well within exact
 * integers.
 */
const place = z
  .string()
  .regex(/^\d{1,9}$/, 'must be a whole number')
  .transform(Number)

export const collectionPageRoutes = userRouter()
  .get('/projects/:id', (c) => {
    const { store, user } = c.var
    // Finds one in the trash too, so its page still opens; the overview below refuses it.
    const project = findCollection(store, user.id, c.req.param('id'))
    if (!project) throw notFound('Collection')
    // Without a limit the page has 100 recordings, and a limit of 5000 becomes 1000.
    const limit = Math.min(readCount(c, 'limit') ?? USUAL_PAGE_SIZE, MAX_PAGE_SIZE)
    const offset = readQuery(c, 'offset', place.default(0))
    const recordings = listTranscriptsOfCollection(store, user.id, project.id, { limit, offset })
    const nextOffset = offset + recordings.length
    // With 250 recordings and a limit of 100, offset 100 gives nextOffset 200 and more to come;
    // offset 200 gives 50 rows, which is short of the limit, so it is the last page. The
    // comparison with memberCount covers a total of exactly 200, where the last page is full.
    const hasMore = recordings.length === limit && nextOffset < project.memberCount
    return c.json<CollectionPageReply>({
      project,
      recordings,
      pagination: { total: project.memberCount, hasMore, nextOffset: hasMore ? nextOffset : null },
      people: listPeopleOf(store, user.id, project.id),
      addedByHand: countAddedByHand(store, project.id),
    })
  })

  .get('/projects/:id/overview', (c) => {
    const { store, user } = c.var
    const { id } = requireCollection(store, user.id, c.req.param('id'))
    // The suggestions are read for the whole user and narrowed to this collection here.
    const suggestions = listFilingSuggestions(store, user.id).filter(({ project }) => project.id === id)
    return c.json<CollectionOverview>({ projectId: id, ...listOpenActionItems(store, id), suggestions })
  })

/**
 * Counts for each person in the directory the meetings that are in this collection. Hidden people
 * and those without such a meeting are left out.
 */
function listPeopleOf(store: Store, userId: string, collectionId: string): CollectionPageReply['people'] {
  const { people, collections } = readDirectory(store, userId)
  // A session without an entry gives undefined, which the filter takes as not being here.
  const isHere = ({ sessionId }: Meeting) => collections.get(sessionId)?.some(({ id }) => id === collectionId)
  return [...people.values()]
    .filter(({ hidden }) => !hidden)
    .map((person) => ({
      name: person.name,
      recordingCount: person.meetings.filter(isHere).length,
      otherNames: otherNamesOf(person, confirmedAddressesOf(person)),
    }))
    .filter(({ recordingCount }) => recordingCount > 0)
    .sort((a, b) => b.recordingCount - a.recordingCount)
    .slice(0, MOST_PEOPLE)
}

/**
 * flatMap keeps a returned string as one entry and drops an empty array, so this filters and maps
 * in one pass.
 */
const confirmedAddressesOf = ({ decided }: Person) =>
  [...decided].flatMap(([email, decision]) => (decision === 'confirm' ? email : []))

/**
 * Counts what a suggestion has filed as well, since only tag and rule are excluded. The join to
 * transcripts leaves out recordings without one, as memberCount does.
 */
function countAddedByHand(store: Store, collectionId: string): number {
  const sql = `
    SELECT count(*) AS count
    FROM collection_members AS member JOIN work_sessions AS session ON session.id = member.session_id
    JOIN transcripts ON transcripts.session_id = session.id
    WHERE collection_id = ? AND deleted_at IS NULL AND added_by NOT IN ('tag', 'rule')`
  return store.one<{ count: number }>(sql, collectionId).count
}

function listOpenActionItems(store: Store, collectionId: string) {
  // Shared by the list and the count, so that both go by the same conditions. It holds one
  // placeholder, the collection, which has to come before the one for LIMIT.
  const from = `
    FROM open_action_items AS item JOIN transcripts ON transcripts.id = item.transcript_id
    JOIN work_sessions AS session ON session.id = transcripts.session_id
    JOIN collection_members AS member ON member.session_id = session.id
    WHERE collection_id = ? AND deleted_at IS NULL`
  type Row = Omit<CollectionActionItem, 'recording'> & { id: string; fileName: string; createdAt: string }
  // Newest recordings first; session.id keeps the items of two recordings with the same time from
  // mixing, and position orders them within one.
  const rows = store.all<Row & { speakers_json: string }>(
    `SELECT key, action, owner, due, transcripts.id, name AS fileName, created_at AS createdAt, speakers_json ${from}
     ORDER BY created_at DESC, session.id, position LIMIT ?`,
    collectionId,
    MOST_ACTION_ITEMS,
  )
  // The id here is that of the transcript, so it moves into recording with the name and time. The
  // total ignores the limit and can exceed the number of items listed.
  return {
    actionItems: nameSpeakersInItems<Row>(rows).map(({ id, fileName, createdAt, ...item }) => ({
      ...item,
      recording: { id, fileName, createdAt },
    })),
    actionItemsTotal: store.one<{ count: number }>(`SELECT count(*) AS count ${from}`, collectionId).count,
  }
}
