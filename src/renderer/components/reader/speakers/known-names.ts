import { useRecordingPeople } from '@renderer/lib/people/recording-people'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { peopleAttendees } from '@shared/speakers/attendees'
import { personNameKey } from '@shared/speakers/colours'
import type { ReaderSpeaker } from './who-spoke'

const INVITED_SHOWN = 6

/** The names that a voice may have: those of the invited people, and of the speakers, since one may have two voices. */
export function useKnownNames({ id, kept, detail }: OpenRecording, rows: readonly ReaderSpeaker[]) {
  const people = useRecordingPeople(kept === 'cloud' ? id : null)
  const attendees = people.length > 0 ? people.flatMap(({ name }) => name ?? []) : detail.attendeeNames
  const spoken = rows.flatMap(({ name }) => name ?? [])
  return namesToOffer(attendees ?? [], spoken)
}

export function namesToOffer(attendees: readonly string[], spoken: readonly string[]) {
  const taken = new Set(spoken.map(personNameKey))
  const invited: string[] = []
  for (const attendee of peopleAttendees(attendees)) {
    const name = attendee.trim()
    const key = personNameKey(name)
    if (!key || name.includes('@') || taken.has(key)) continue
    taken.add(key)
    invited.push(name)
  }
  return { invited: invited.slice(0, INVITED_SHOWN), all: [...invited, ...spoken] }
}
