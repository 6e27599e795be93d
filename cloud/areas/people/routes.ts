import { userRouter } from '@cloud/areas/account/user-router'
import { requireTranscript } from '@cloud/areas/transcripts/access'
import type { RecordingPeople, RecordingPerson } from '@shared/cloud/people'
import { attendeeAddress, peopleAttendees } from '@shared/speakers/attendees'

export const peopleRoutes = userRouter().get('/people/in-recording/:transcriptId', (c) => {
  const { id, attendeeNames } = requireTranscript(c, c.req.param('transcriptId'))
  return c.json<RecordingPeople>({ transcriptId: id, people: peopleAttendees(attendeeNames).flatMap(personOf) })
})

/** An attendee is written as in a calendar: "Ann Berg <ann@example.com>", or the address alone. */
function personOf(attendee: string): RecordingPerson[] {
  const email = attendeeAddress(attendee)
  const name = attendee.split('<')[0]?.replaceAll('"', '').trim()
  return email ? [{ name: name && !name.includes('@') ? name : null, email }] : []
}
