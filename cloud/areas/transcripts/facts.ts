import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import type { TranscriptSpeaker } from '@shared/cloud/transcripts'
import { attendeeName, peopleAttendees } from '@shared/speakers/attendees'
import { parseSpeakers } from './stored-content'
import { libraryVersionOf } from './transcripts'

/** What is known of a finished recording without reading its words. */
export interface RecordingFacts {
  id: string
  mediaId: string
  sessionId: string
  name: string
  /** The person chose the name. */
  isRenamed: boolean
  suggestedName: string | null
  oneLiner: string | null
  createdAt: string
  /** Of the calendar. */
  seriesId: string | null
  speakers: TranscriptSpeaker[]
  /** The names of who was invited, without rooms. */
  guests: string[]
  collectionIds: string[]
}

interface Row extends Omit<RecordingFacts, 'isRenamed' | 'speakers' | 'guests' | 'collectionIds'> {
  isRenamed: number
  speakers: string
  attendees: string
  collections: string
}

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
export const listFacts = rememberWhileUnchanged((store, userId): RecordingFacts[] =>
  store
    .all<Row>(
      `SELECT transcripts.id, media_id AS mediaId, session.id AS sessionId, name, is_renamed AS isRenamed,
              suggested_name AS suggestedName, one_liner AS oneLiner, session.created_at AS createdAt,
              calendar_series_id AS seriesId, speakers_json AS speakers, attendees_json AS attendees,
              (SELECT json_group_array(collection_id) FROM collection_members AS member
               JOIN collections AS c ON c.id = collection_id
               WHERE member.session_id = session.id AND c.deleted_at IS NULL) AS collections
       FROM work_sessions AS session JOIN transcripts ON transcripts.session_id = session.id
       LEFT JOIN streaming_sessions AS stream ON stream.id = streaming_session_id
       WHERE session.user_id = ? AND deleted_at IS NULL AND status = 'completed'
         AND sync_scope NOT IN ('private', 'local')
       ORDER BY session.created_at DESC, session.id DESC`,
      userId,
    )
    .map(({ speakers, attendees, collections, ...row }) => ({
      ...row,
      isRenamed: row.isRenamed === 1,
      speakers: parseSpeakers(speakers),
      guests: peopleAttendees(parseTexts(attendees)).flatMap((guest) => attendeeName(guest) ?? []),
      collectionIds: parseTexts(collections),
    })),
)

/** Who spoke or was invited, each once. Names of a voice that only a letter tells apart are none. */
export function peopleOf({ speakers, guests }: RecordingFacts): string[] {
  const names = [...speakers.flatMap(({ displayName }) => displayName ?? []), ...guests]
  return [...new Map(names.map((name) => [name.toLowerCase(), name])).values()]
}
