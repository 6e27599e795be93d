import { foldWords } from '../text/fold'
import type { Seconds } from '../time/durations'
import type { CollectionLabel } from './collections'
import type { PersonVoice, PersonVoiceSample } from './voices'

/** Somebody in the invitation of a recorded meeting. */
export interface RecordingPerson {
  name: string | null
  email: string
}

/** `GET /people/in-recording/:transcriptId` */
export interface RecordingPeople {
  transcriptId: string
  people: RecordingPerson[]
}

export type PeopleSort = 'recent' | 'most' | 'least' | 'az'

export const PEOPLE_PAGE_SIZE = 200

/** Who is meant, with the name to show. The key is the name as `foldWords` gives it. */
export interface PersonRef {
  key: string
  name: string
}

/** Another name of a person, under which some recordings know them. */
export interface PersonAlias extends PersonRef {
  personKey: string
  createdAt: string
}

/** The key is the company's mail domain, or the folded name of a company that the user typed. */
export type PersonCompany = PersonRef

/** The collections of a person's recordings. */
export type PersonCollection = Pick<CollectionLabel, 'id' | 'name' | 'color'>

export interface PersonEmailCandidate {
  email: string
  meetings: number
}

export interface PersonContact {
  email: string | null
  /** `invited`: the person's full name stands beside the address in an invitation. */
  state: 'confirmed' | 'invited' | null
  source: 'you' | 'invites' | null
  /** In how many of the person's meetings the address was invited. */
  meetings: number
  /** Addresses that may be the person's, while none is linked. */
  candidates: PersonEmailCandidate[]
}

export interface PersonSummary extends PersonRef {
  aliases: PersonAlias[]
  recordingCount: number
  totalSeconds: Seconds
  lastMetAt: string | null
  collections: PersonCollection[]
  collectionCount: number
  email: string | null
  /** Of the account that the linked address belongs to. */
  photoUrl: string | null
  company: PersonCompany | null
  hidden: boolean
  /** A room or a group. Hidden too. */
  notPerson: boolean
  contact: PersonContact
  /** Absent while the account knows no voices. */
  voice?: PersonVoice | null
}

export interface PersonActionItem {
  key: string
  action: string
  due: string | null
  recording: { id: string; date: string }
}

interface PersonRecording {
  id: string
  name: string
  date: string
}

export interface PersonMergeSuggestion {
  from: PersonRef
  into: PersonRef
  sharedMeetings: number
}

export interface PersonDetail extends PersonSummary {
  firstMetAt: string | null
  recordings: PersonRecording[]
  recordingsTruncated: boolean
  actionItems: { theirs: PersonActionItem[]; yours: PersonActionItem[]; truncated: boolean }
  /** Keys of those whom the user said this is not. */
  notSame: string[]
  mergeSuggestions: PersonMergeSuggestion[]
  voiceSamples?: PersonVoiceSample[]
}

/** `GET /people?sort&limit&cursor&company&view`. Read on until `nextCursor` is null. */
export interface PeoplePage {
  people: PersonSummary[]
  total: number
  /** How many people the view and the company have. */
  matching: number
  hiddenCount: number
  companies: PersonCompany[]
  nextCursor: string | null
}

/** `POST /people/merge` with the keys `from` and `into` */
export interface PeopleMerged {
  alias: PersonAlias
  person: PersonSummary
  alreadyMerged: boolean
}

/** `forget` drops what was decided about the address. */
export type PersonEmailDecision = 'confirm' | 'reject' | 'forget'

/** `PUT /people/:key/email` with an address and a decision */
export interface PersonEmailReply {
  personKey: string
  email: string
  decision: PersonEmailDecision
  contact: PersonContact | null
}

/** An address of the user's invitations and shares, with how often it was seen in each. */
export interface PersonEmailOption {
  email: string
  name: string
  withPerson: number
  invites: number
  shares: number
}

/** `PUT /people/:key/name`. A null name drops the one that was given on People. */
export interface PersonRename {
  name: string | null
  alsoInTranscripts: boolean
}

export interface RenamedPerson {
  /** Another one when the transcripts were renamed too: a key follows from the name. */
  personKey: string
  name: string
  renamedSpeakers: number
  recordings: number
}

/** `PUT /people/:key/company` takes a listed company, a typed one, or null for none. */
export type CompanyChoice = { key: string } | { name: string } | null

export interface NotSameReply {
  personKey: string
  otherKey: string
  refused: boolean
}

/** `you`: the entry is the user. */
type TidyKind = 'variant' | 'turn_round' | 'not_person' | 'you'

export interface TidySuggestion {
  kind: TidyKind
  person: PersonRef
  other?: PersonRef
  suggestedName?: string
}

/** `POST /people/tidy/dismissals`. False offers the suggestion again. */
export interface TidyDismissal {
  kind: TidyKind
  key: string
  other?: string
  dismissed: boolean
}

/**
 * By which recordings may know a person too: they were renamed or merged, or an invitation has only an address that is
 * confirmed to be theirs.
 */
export function otherNamesOf(
  { key, name, aliases }: Pick<PersonSummary, 'key' | 'name' | 'aliases'>,
  confirmedAddresses: readonly string[],
): string[] {
  return [key, ...aliases.map((alias) => alias.key), ...confirmedAddresses].filter((each) => each !== foldWords(name))
}
