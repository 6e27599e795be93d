import type { Seconds } from '../time/durations'
import type { Collection, CollectionLabel } from './collections'

/** What is longer is refused. */
export const SEARCH_MAX_LENGTH = 200

export interface FoundRecording {
  /** Of the transcript. */
  id: string
  title: string
  createdAt: string
  duration: Seconds
}

/** With the place where the words are said first, when the title does not hold them. */
export type TypedRecording = FoundRecording & { said?: Pick<FoundMoment, 'atSec' | 'text'> }

/** Where the words are said. */
export interface FoundMoment {
  recording: Pick<FoundRecording, 'id' | 'title' | 'createdAt'>
  atSec: Seconds
  /** The line. */
  text: string
}

export interface FoundPerson {
  name: string
  recordingCount: number
}

export type FoundCollection = CollectionLabel & Pick<Collection, 'memberCount'>

/** `GET /search?q&limit&include=moments`. `limit` holds for each of the lists. */
export interface SearchReply {
  query: string
  /** What the texts were searched for, in lower case and without accents. */
  terms: string[]
  recordings: TypedRecording[]
  /** Moments take longest, and are looked for only when they are asked for. */
  momentsStatus: 'ok' | 'timed_out' | 'not_requested'
  moments: FoundMoment[]
  people: FoundPerson[]
  collections: FoundCollection[]
}
