/**
 * Which meeting of the calendar a recording was. Stored are the user's answers alone: what may fit follows, at every
 * read, from the calendars and the recordings as they are by then.
 */

import type { User } from '@cloud/areas/account/users'
import { requireMedia } from '@cloud/areas/media/media'
import { guestsOf } from '@cloud/areas/people/directory'
import { notFound } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import type {
  CalendarMatchAnswer,
  CalendarMatchDecided,
  CalendarMatchEvent,
  CalendarMatchRecording,
} from '@shared/cloud/calendar'
import { groupBy } from '@shared/group-by'
import { isDatedByItsEnd, sourceGroupOf } from '@shared/recordings/source'
import { DAY, type Milliseconds, toMilliseconds } from '@shared/time/durations'
import { isCalendarProvider, readCalendars } from './events'

/** Who remembers what an older one was? */
const ASKED_FOR = 30 * DAY

/**
 * Keeps the attendees as the calendar wrote them, because confirming copies these texts into the
 * recording. listMatches turns them into guests at the very end.
 */
interface Meeting extends Omit<CalendarMatchEvent, 'guests'> {
  /** "Ann Berg <ann@example.com>", or the name or the address alone. */
  attendees: string[]
}

/**
 * isAsked tells whether open meetings are looked up for this recording. If it is false, just the
 * answers given earlier are listed.
 */
interface Recording extends Omit<CalendarMatchRecording, 'events'> {
  endTime: Milliseconds
  isAsked: boolean
}

/**
 * The meetings are never empty here, since matchRecordings drops a recording for which it finds
 * none.
 */
type Matched = Recording & { meetings: Meeting[] }

/** Recordings without a meeting are left out. */
export function listMatches(store: Store, user: User): CalendarMatchRecording[] {
  // The end time and isAsked served the matching and are not passed on. The user is taken out of
  // the guests.
  return matchRecordings(store, user).map(({ mediaId, transcriptId, name, startTime, meetings }) => {
    const events = meetings.map(({ attendees, ...event }) => ({ ...event, guests: guestsBeside(user, attendees) }))
    return { mediaId, transcriptId, name, startTime, events }
  })
}

/**
 * Stores one answer, carries the guests of confirmed meetings over into the recording, and returns
 * the states that follow from it. A recording without a transcript cannot be answered for, as
 * answers are stored by transcript.
 */
export function decideMatch(store: Store, user: User, answer: CalendarMatchAnswer): CalendarMatchDecided {
  const { mediaId, decision, ...asked } = answer
  const { transcriptId } = requireMedia(store, user.id, mediaId)
  if (!transcriptId) throw notFound('Recording')
  // A function and not a value, because it is needed before the change, to find the meeting meant,
  // and again after it, for the reply.
  const listMeetings = () => matchRecordings(store, user).find((each) => each.mediaId === mediaId)?.meetings ?? []
  // With an event id, that event is meant in whatever state it is, so a rejected meeting can still
  // be confirmed. Without one, all open meetings are meant: rejecting then covers every one, while
  // confirming works if there is exactly one.
  const isMeant = ({ provider, eventId, state }: Meeting) =>
    asked.eventId ? provider === asked.provider && eventId === asked.eventId : state === 'open'
  // Answer and guest list change in one transaction, so that neither is stored without the other.
  return store.transaction(() => {
    // Has to be read before the answers change: it is what the recording holds if its guests came
    // from earlier answers.
    const before = confirmedGuests(store, transcriptId)
    // A reset clears every answer for the recording, even if the request names an event.
    if (decision === 'reset') store.run('DELETE FROM calendar_answers WHERE transcript_id = ?', transcriptId)
    else if (decision === 'confirm') confirmMeeting(store, transcriptId, listMeetings().filter(isMeant))
    else rejectMeetings(store, transcriptId, listMeetings().filter(isMeant))
    const now = confirmedGuests(store, transcriptId)
    // Guests that came with the recording itself stay.
    const sql = 'UPDATE transcripts SET attendees_json = :now WHERE id = :transcriptId AND attendees_json = :before'
    // Example: with nothing confirmed, before is "[]", so a recording without guests takes over
    // those of the confirmed meeting. One that came with a list of its own does not equal before
    // and is left alone. A reset works the same way backwards, from the confirmed guests to "[]".
    store.run(sql, { transcriptId, before, now })
    // Must follow the update, since listRecordings looks at the stored guests to decide whether
    // open meetings are still offered.
    const states = listMeetings().map(({ provider, eventId, state }) => ({ provider, eventId, state }))
    return { mediaId, decision, states }
  })
}

/**
 * Rejected meetings are stored as well, otherwise the next read would offer them as open again.
 */
function rejectMeetings(store: Store, transcriptId: string, meetings: Meeting[]): void {
  if (meetings.length === 0) throw notFound('Meeting')
  for (const meeting of meetings) storeAnswer(store, transcriptId, { ...meeting, state: 'rejected' })
}

/** One after the other may both have been recorded. Of two at the same time the later answer counts. */
function confirmMeeting(store: Store, transcriptId: string, [meeting, ...others]: Meeting[]): void {
  // Confirming needs exactly one meeting. None, or two open ones with no event id to tell them
  // apart, ends in not found.
  if (!meeting || others.length > 0) throw notFound('Meeting')
  // With 10:00 to 11:00 confirmed, confirming 10:30 to 11:30 removes it, but 11:00 to 12:00 leaves
  // it, as touching is not overlapping. The removed answer is deleted, not turned into a
  // rejection, so that meeting can be offered as open again.
  store.run(
    `DELETE FROM calendar_answers
     WHERE transcript_id = :transcriptId AND state = 'confirmed' AND starts_at < :endTime AND ends_at > :startTime`,
    { transcriptId, startTime: meeting.startTime, endTime: meeting.endTime },
  )
  // Must come after the delete, which would otherwise remove this answer too.
  storeAnswer(store, transcriptId, { ...meeting, state: 'confirmed' })
}

/**
 * Joins what was answered with what the calendars offer now. listMatches and decideMatch both go
 * through here, so they agree on which meetings a recording has.
 */
function matchRecordings(store: Store, user: User): Matched[] {
  const recordings = listRecordings(store, user.id)
  const asked = recordings.filter(({ isAsked }) => isAsked)
  // The calendars are read once for all recordings together. With none to ask about this is
  // skipped, because readMeetings cannot form a range from an empty list.
  const meetings = asked.length > 0 ? readMeetings(store, user, asked) : []
  const answers = groupBy(listAnswers(store, user.id), ({ transcriptId }) => transcriptId)
  return recordings.flatMap((recording) => {
    // The transcript id served the grouping; without it an answer has the same shape as an open
    // meeting.
    const answered = (answers.get(recording.transcriptId) ?? []).map(({ transcriptId: _, ...meeting }) => meeting)
    const open = recording.isAsked ? meetings.filter((each) => isDuring(recording, each)) : []
    // Answers come first because the filter keeps the first of equal meetings: a rejected one
    // stays rejected although the calendar still offers it as open. The event id gives meetings
    // with the same start a fixed order.
    const found = [...answered, ...open]
      .filter((each, index, all) => all.findIndex((other) => isSameMeeting(each, other)) === index)
      .sort((a, b) => a.startTime - b.startTime || (a.eventId < b.eventId ? -1 : 1))
    return found.length > 0 ? { ...recording, meetings: found } : []
  })
}

/** A meeting may be in two calendars, or have been moved since the answer. */
function isSameMeeting(a: Meeting, b: Meeting): boolean {
  // The id finds a meeting that was moved or renamed; title and both times find the copy of it in
  // another calendar, which has a different id.
  const isSameEvent = a.provider === b.provider && a.eventId === b.eventId
  return isSameEvent || (a.title === b.title && a.startTime === b.startTime && a.endTime === b.endTime)
}

/** Half of the shorter one is enough: people join late, and go on talking when a meeting is over. */
function isDuring(recording: Recording, meeting: Meeting): boolean {
  // Below zero when the two do not meet, and then never enough. A recording from 10:05 to 10:45
  // shares 40 minutes with a meeting from 10:00 to 11:00, and 20 would do. One from 10:45 to 11:45
  // shares 15 where 30 are needed.
  const common = Math.min(recording.endTime, meeting.endTime) - Math.max(recording.startTime, meeting.startTime)
  return common >= Math.min(recording.endTime - recording.startTime, meeting.endTime - meeting.startTime) / 2
}

/** Without guests, an answer would tell nothing new. */
function readMeetings(store: Store, user: User, recordings: Recording[]): Meeting[] {
  // One range from the earliest start to the latest end. It also takes in meetings between the
  // recordings, which isDuring sorts out later for each recording.
  const from = Math.min(...recordings.map(({ startTime }) => startTime))
  const to = Math.max(...recordings.map(({ endTime }) => endTime))
  return readCalendars(store, user.id, from, to).events.flatMap((event) => {
    const { id: eventId, provider, title, startTime, endTime, attendees } = event
    // Anything of a day or longer is no meeting, which drops all-day events. Holidays fall out
    // too, as they last a day and have no attendees.
    const isMeeting = endTime - startTime < DAY && guestsBeside(user, attendees).length > 0
    if (!isMeeting || !isCalendarProvider(provider)) return []
    return { provider, eventId, title, startTime, endTime, attendees, state: 'open' }
  })
}

/**
 * The user is recognised by an exact match of the address.
 */
function guestsBeside(user: User, attendees: string[]) {
  return guestsOf(attendees).filter(({ email }) => email !== user.email)
}

/**
 * Not limited to one user; the query that uses it does that.
 */
const CONFIRMED = `SELECT transcript_id FROM calendar_answers WHERE state = 'confirmed'`

/** What was recorded from the calendar has its guests, or at least names its meeting. */
function listRecordings(store: Store, userId: string): Recording[] {
  // A recording is asked about if it is recent, has no calendar event and has either no guests or
  // a confirmed answer, whose guests it then carries. Without that last part, confirming one
  // meeting would hide the other open ones. Older recordings are read just for the sake of answers
  // already given.
  const rows = store.all<{
    mediaId: string
    transcriptId: string
    name: string
    savedAt: string
    seconds: number
    sourceType: string
    isAsked: number
  }>(
    `SELECT media_id AS mediaId, transcripts.id AS transcriptId, name, session.created_at AS savedAt,
            coalesce(duration_sec, 0) AS seconds, source_type AS sourceType,
            session.created_at > :since AND calendar_event_id IS NULL
              AND (attendees_json = '[]' OR transcripts.id IN (${CONFIRMED})) AS isAsked
     FROM work_sessions AS session
     JOIN transcripts ON transcripts.session_id = session.id
     LEFT JOIN streaming_sessions AS stream ON stream.id = streaming_session_id
     WHERE session.user_id = :userId AND deleted_at IS NULL AND status = 'completed'
       AND sync_scope NOT IN ('private', 'local')
       AND (session.created_at > :since OR transcripts.id IN (SELECT transcript_id FROM calendar_answers))
     ORDER BY session.created_at DESC, session.id DESC`,
    { userId, since: store.timeIn(-ASKED_FOR) },
  )
  // The start is worked out back from the time of saving, which makes sense only for sources whose
  // date marks their end.
  return rows
    .filter(({ sourceType }) => isDatedByItsEnd(sourceGroupOf(sourceType)))
    .map(({ savedAt, seconds, sourceType: _, isAsked, ...recording }) => {
      // Saved at 11:00 with 1800 seconds, a recording began at 10:30. Without a known duration,
      // start and end are the same moment.
      const endTime = Date.parse(savedAt)
      return { ...recording, startTime: endTime - toMilliseconds(seconds), endTime, isAsked: isAsked === 1 }
    })
}

/**
 * Title, times and guests come from the copy made when the user answered, so an answer can still
 * be listed after its event has left the calendar.
 */
function listAnswers(store: Store, userId: string): (Meeting & { transcriptId: string })[] {
  return store
    .all<Omit<Meeting, 'attendees'> & { transcriptId: string; attendees: string }>(
      `SELECT transcript_id AS transcriptId, provider, event_id AS eventId, state, title, starts_at AS startTime,
              ends_at AS endTime, answer.attendees_json AS attendees
       FROM calendar_answers AS answer
       JOIN transcripts ON transcripts.id = transcript_id
       JOIN work_sessions AS session ON session.id = session_id
       WHERE user_id = ?`,
      userId,
    )
    .map(({ attendees, ...answer }) => ({ ...answer, attendees: parseTexts(attendees) }))
}

/**
 * The statement takes its values by the field names of Meeting, so renaming a field there means
 * changing the statement too.
 */
function storeAnswer(store: Store, transcriptId: string, { attendees, ...meeting }: Meeting): void {
  store.run(
    `INSERT OR REPLACE INTO calendar_answers
       (transcript_id, provider, event_id, state, title, starts_at, ends_at, attendees_json)
     VALUES (:transcriptId, :provider, :eventId, :state, :title, :startTime, :endTime, :attendees)`,
    { ...meeting, transcriptId, attendees: JSON.stringify(attendees) },
  )
}

/** As the recording stores them. */
function confirmedGuests(store: Store, transcriptId: string): string {
  // The fixed order matters: decideMatch compares this text with the stored one character by
  // character, so the same answers have to give the same text each time.
  const sql = `
    SELECT attendees_json AS attendees FROM calendar_answers
    WHERE transcript_id = ? AND state = 'confirmed' ORDER BY starts_at`
  const guests = store.all<{ attendees: string }>(sql, transcriptId).flatMap(({ attendees }) => parseTexts(attendees))
  // A guest of two confirmed meetings is listed once, if written the same way in both. Without a
  // confirmed meeting the result is "[]", the text that listRecordings takes for no guests.
  return JSON.stringify([...new Set(guests)])
}
