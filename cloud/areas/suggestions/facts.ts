import { listFormerCollections } from '@cloud/areas/collections/filing'
import { readDirectory } from '@cloud/areas/people/directory'
import { libraryVersionOf } from '@cloud/areas/transcripts/transcripts'
import type { Store } from '@cloud/store/store'
import { isNonEmptyText } from '@shared/json'

/** What is known of a finished recording without reading its words. */
export interface RecordingFacts {
  id: string
  mediaId: string
  sessionId: string
  name: string
  /** The person chose the name. */
  isRenamed: boolean
  suggestedName: string | null
  createdAt: string
  /** Of the calendar. */
  seriesId: string | null
  /** The names that voices have. */
  speakers: string[]
  /** The names of who was invited, without rooms. */
  guests: string[]
  collectionIds: string[]
  /** Somebody took it out of these. */
  formerCollectionIds: string[]
}

type Row = Pick<RecordingFacts, 'id' | 'mediaId' | 'suggestedName' | 'seriesId'> & { isRenamed: number }

/** Returns the same value until a list of recordings can have changed. */
export function rememberWhileUnchanged<Value>(compute: (store: Store, userId: string) => Value) {
  const remembered = new WeakMap<Store, { version: string; values: Map<string, Value> }>()
  return (store: Store, userId: string): Value => {
    const version = libraryVersionOf(store)
    const last = remembered.get(store)
    const values = last?.version === version ? last.values : new Map<string, Value>()
    if (values !== last?.values) remembered.set(store, { version, values })
    const known = values.get(userId)
    if (known !== undefined) return known
    const value = compute(store, userId)
    values.set(userId, value)
    return value
  }
}

/** The user's own finished recordings that the cloud may read, newest first, without what is in the trash. */
export const listFacts = rememberWhileUnchanged((store, userId): RecordingFacts[] => {
  const rows = store.all<Row>(
    `SELECT transcripts.id, media_id AS mediaId, is_renamed AS isRenamed, suggested_name AS suggestedName,
            coalesce(session.calendar_series_id, stream.calendar_series_id) AS seriesId
     FROM work_sessions AS session JOIN transcripts ON transcripts.session_id = session.id
     LEFT JOIN streaming_sessions AS stream ON stream.id = streaming_session_id
     WHERE session.user_id = ? AND deleted_at IS NULL AND status = 'completed'`,
    userId,
  )
  const rowOf = new Map(rows.map((row) => [row.id, row]))
  const { meetings, collections } = readDirectory(store, userId)
  const formerCollections = listFormerCollections(store, userId)
  // Not `flatMap`, which takes five times as long for 10,000 recordings.
  const facts: RecordingFacts[] = []
  for (const { id, sessionId, name, date, speakers, guests } of meetings) {
    const row = rowOf.get(id)
    if (!row) continue
    const { mediaId, suggestedName, seriesId } = row
    facts.push({
      id,
      mediaId,
      sessionId,
      name,
      isRenamed: row.isRenamed === 1,
      suggestedName,
      createdAt: date,
      seriesId,
      speakers,
      guests: guests.map((guest) => guest.name).filter(isNonEmptyText),
      collectionIds: collections.get(sessionId)?.map((collection) => collection.id) ?? [],
      formerCollectionIds: formerCollections.get(sessionId) ?? [],
    })
  }
  return facts
})

/** Who spoke or was invited, each once. */
export function peopleOf({ speakers, guests }: RecordingFacts): string[] {
  return [...new Map([...speakers, ...guests].map((name) => [name.toLowerCase(), name])).values()]
}
