import { attendeeName } from '@shared/speakers/attendees'

interface AttendeeDisplay {
  primary: string
  /** The whole address, when `primary` was made from it. */
  secondary?: string
}

/** Left over when somebody pasted a mail header into the invitation. */
const MAIL_HEADER = /^(to|cc|bcc|from)\s*:/i

/** `attendee` is a name, an address or both, as the calendar has it: "ana.silva2@example.com" reads "Ana Silva". */
export function formatAttendeeDisplay(attendee: string | null | undefined): AttendeeDisplay {
  const text = (attendee ?? '').trim().replace(MAIL_HEADER, '').trim()
  const name = text.includes('@') ? attendeeName(text) : text
  if (name !== null) return { primary: name }
  const words = text
    .slice(0, text.indexOf('@'))
    .replace(/\d/g, '')
    .match(/[^\s._+-]+/g)
  return words ? { primary: words.map(capitalise).join(' '), secondary: text } : { primary: text }
}

export function attendeeDisplayName(attendee: string | null | undefined): string {
  return formatAttendeeDisplay(attendee).primary
}

function capitalise(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1).toLowerCase()
}
