import { useFocusOnArrival } from '@renderer/components/page/use-focus-after'
import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { attendeeDisplayName, peopleAttendees } from '@shared/speakers/attendees'
import { clockText } from '@shared/time/clock'
import type { ReactNode } from 'react'
import { windowWords } from '../words'

/** The page of a meeting that has ended: its title, date, length and people, and what came of it. */
export function EndedMeeting({ actions, children }: { actions?: ReactNode; children: ReactNode }) {
  const { t, locale } = useT(windowWords)
  const title = useMeetingStore((meeting) => meeting.title)
  const duration = useMeetingStore((meeting) => meeting.duration)
  const attendees = useMeetingStore((meeting) => meeting.attendees)
  const startedAt = useMeetingSession((session) => session.startedAt)
  const people = peopleAttendees(attendees).map(attendeeDisplayName).join(', ')
  const facts = [formatDate(startedAt, 'full', locale), clockText(duration), people].filter(Boolean)
  useFocusOnArrival()

  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-gutter pt-5 pb-8">
      <div className="mx-auto flex max-w-230 flex-col gap-5">
        <header className="flex flex-wrap items-start gap-x-5 gap-y-3">
          <div className="min-w-48 flex-1">
            <h1 tabIndex={-1} className="wrap-anywhere font-strong text-title outline-none">
              <bdi>{title?.trim() || t('meetingAppUntitled')}</bdi>
            </h1>
            <p className="mt-1 text-tx2 tabular-nums">{facts.join(' · ')}</p>
          </div>
          <div className="flex flex-wrap gap-2">{actions}</div>
        </header>
        {children}
      </div>
    </div>
  )
}
