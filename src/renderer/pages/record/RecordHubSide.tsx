import { useComingWeek } from '@renderer/lib/calendar/home-data'
import { type FlowMeeting, meetingKey } from '@renderer/lib/calendar/meetings'
import { dayWord, formatDate, formatDurationSec, parseDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { useTranscripts } from '@renderer/lib/library/queries'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { nameInList } from '@renderer/lib/reader/display-name'
import { useNow } from '@renderer/lib/use-now'
import { openMeetingStart } from '@renderer/meeting/start/open-start'
import { offerCalendarEvent } from '@renderer/meeting/start/start-screen-store'
import { asRecordEvent } from '@shared/calendar/auto-record'
import { MINUTE, type Milliseconds } from '@shared/time/durations'
import { type ReactNode, useMemo } from 'react'
import { Link } from 'react-router'
import { recordWords } from './words'

const UPCOMING_COUNT = 4
const RECENT_COUNT = 6

const ROW_CLASSES = 'block w-full rounded-row px-3 py-2 text-start hover:bg-hover'

/** What the person may be about to record, and what they recorded last. */
export function RecordHubSide() {
  const { t, locale } = useT(recordWords)
  const now = useNow(MINUTE)
  const upcoming = hubUpcoming(useComingWeek(now).meetings, now, UPCOMING_COUNT)
  const { data: recordings } = useTranscripts()
  const recent = useMemo(() => hubRecent(recordings ?? [], RECENT_COUNT), [recordings])
  if (upcoming.length + recent.length === 0) return null

  function pick(meeting: FlowMeeting) {
    openMeetingStart()
    offerCalendarEvent(asRecordEvent(meeting))
  }

  return (
    <aside aria-label={t('recordSide')} className="flex w-80 shrink-0 flex-col gap-7">
      {upcoming.length > 0 && (
        <SideList title={t('recordComingUp')}>
          {upcoming.map((meeting) => (
            <li key={meetingKey(meeting)}>
              <button type="button" onClick={() => pick(meeting)} className={ROW_CLASSES}>
                <Name>{meeting.title.trim() || t('recordUntitledMeeting')}</Name>
                <span className="flex justify-between text-small text-tx2 tabular-nums">
                  <span className="first-letter:uppercase">{dayWord(meeting.startTime, now, locale)}</span>
                  {formatDate(meeting.startTime, 'time', locale)}
                </span>
              </button>
            </li>
          ))}
        </SideList>
      )}
      {recent.length > 0 && (
        <SideList title={t('recordRecent')}>
          {recent.map((recording) => (
            <li key={recording.id}>
              <Link to={recordingHref(recording.id)} draggable={false} className={ROW_CLASSES}>
                <Name>{recording.fileName.trim() ? nameInList(recording) : t('recordUntitled')}</Name>
                <span className="flex justify-between text-small text-tx2 tabular-nums">
                  <span className="first-letter:uppercase">{dayWord(recording.createdAt, now, locale)}</span>
                  {recording.duration > 0 && formatDurationSec(recording.duration)}
                </span>
              </Link>
            </li>
          ))}
        </SideList>
      )}
    </aside>
  )
}

function SideList({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2 className="mb-2 font-strong">{title}</h2>
      <ul className="-mx-3">{children}</ul>
    </section>
  )
}

function Name({ children }: { children: string }) {
  return (
    <span title={children} className="flex font-label">
      <bdi className="truncate">{children}</bdi>
    </span>
  )
}

/** The meetings that are not over, the soonest first. */
function hubUpcoming(meetings: readonly FlowMeeting[], now: Milliseconds, count: number): FlowMeeting[] {
  return meetings
    .filter(({ startTime, endTime }) => (endTime || startTime) > now)
    .toSorted((a, b) => a.startTime - b.startTime)
    .slice(0, count)
}

function hubRecent(recordings: readonly Transcript[], count: number): Transcript[] {
  const timeOf = ({ createdAt }: Transcript) => parseDate(createdAt)?.getTime() ?? 0
  return recordings.toSorted((a, b) => timeOf(b) - timeOf(a)).slice(0, count)
}
