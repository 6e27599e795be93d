import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { Disclosure } from '@renderer/components/ui/Disclosure'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { guestLabel } from '@renderer/lib/calendar/meetings'
import { dayLabel, formatDate } from '@renderer/lib/dates'
import { commonWords, useT } from '@renderer/lib/i18n'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { isMatchOpen } from '@renderer/lib/people/model'
import { useCalendarMatchActions } from '@renderer/lib/people/queries'
import type { CalendarMatchDecision, CalendarMatchEvent, CalendarMatchRecording } from '@shared/cloud/calendar'
import { useEffect, useRef, useState } from 'react'
import { Link } from 'react-router'
import { peopleWords } from './words'

interface CalendarMatchesDialogProps {
  recordings: readonly CalendarMatchRecording[]
  onClose(): void
  onReturnFocus(): void
}

const TEXTS = {
  asked: ['matchesTitle', 'matchesBody'],
  answered: ['matchesAnswers', 'matchesAnswersBody'],
  none: ['matchesNone', 'matchesNoneBody'],
} as const

const idOf = ({ transcriptId }: CalendarMatchRecording) => transcriptId

/** Asks which meeting of the calendar a recording was. */
export function CalendarMatchesDialog({ recordings, onClose, onReturnFocus }: CalendarMatchesDialogProps) {
  const { t } = useT(peopleWords)
  const common = useT(commonWords)
  const { run } = useCalendarMatchActions()
  const [lookAgain, isLooking] = useBusyAction(() =>
    run().catch((error) => {
      console.warn('[People] calendar match failed:', error)
      notify('error', t('matchesFailed'))
    }),
  )
  // What is answered or undone now stays where it is, so that no other moves under the pointer.
  const [answeredBefore] = useState(() => recordings.filter((each) => !isMatchOpen(each)).map(idOf))
  const asked = recordings.filter((each) => !answeredBefore.includes(idOf(each)))
  const answered = recordings.filter((each) => answeredBefore.includes(idOf(each)))
  const [title, body] = TEXTS[asked.length > 0 ? 'asked' : answered.length > 0 ? 'answered' : 'none']
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent onCloseAutoFocus={onReturnFocus}>
        <DialogHeader>
          <DialogTitle>{t(title)}</DialogTitle>
          <DialogDescription>{t(body)}</DialogDescription>
        </DialogHeader>
        <MatchList recordings={asked.length > 0 ? asked : answered} />
        {asked.length > 0 && answered.length > 0 && (
          <Disclosure title={t('matchesAnswered', { count: answered.length })} className="ps-0">
            <MatchList recordings={answered} />
          </Disclosure>
        )}
        <DialogFooter>
          <Button variant="ghost" loading={isLooking} onClick={lookAgain}>
            {t('matchesAgain')}
          </Button>
          <Button onClick={onClose}>{common.t('done')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function MatchList({ recordings }: { recordings: readonly CalendarMatchRecording[] }) {
  if (recordings.length === 0) return null
  return (
    <ul className="flex flex-col gap-5">
      {recordings.map((recording) => (
        <MatchedRecording key={recording.transcriptId} recording={recording} />
      ))}
    </ul>
  )
}

function MatchedRecording({ recording }: { recording: CalendarMatchRecording }) {
  const { t, locale } = useT(peopleWords)
  const { transcriptId, startTime, events } = recording
  const name = recording.name.trim() || t('untitled')
  const answer = useMatchAnswer(recording.mediaId)
  const meetings = useRef<HTMLUListElement>(null)
  const wasWithdrawn = useRef(false)
  const [withdraw, isWithdrawing] = useBusyAction(() => {
    wasWithdrawn.current = true
    return answer('reset')
  })
  const isAnswered = events.some(({ state }) => state !== 'open')
  useEffect(() => {
    // The button that had the focus has gone with the answer.
    if (!isAnswered && wasWithdrawn.current) takeLostFocus(meetings.current?.querySelector('button') ?? null)
    if (!isAnswered) wasWithdrawn.current = false
  }, [isAnswered])
  return (
    <li>
      <div className="flex min-h-7 items-center gap-3">
        <div className="min-w-0 flex-1">
          <Link
            to={recordingHref(transcriptId)}
            className="flex min-w-0 rounded-mark font-label underline-offset-3 hover:underline"
          >
            <bdi className="truncate">{name}</bdi>
          </Link>
          <p className="flex gap-2 text-small text-tx2">
            <span>{dayLabel(startTime, locale)}</span>
            <span className="tabular-nums">{formatDate(startTime, 'time', locale)}</span>
          </p>
        </div>
        {isAnswered && (
          <Button variant="ghost" size="sm" loading={isWithdrawing} onClick={withdraw} className="-me-2.5">
            {t('undoAction')}
            <span className="sr-only"> {name}</span>
          </Button>
        )}
      </div>
      <ul ref={meetings}>
        {events.map((event) => (
          <MatchedEvent
            key={`${event.provider} ${event.eventId}`}
            event={{ ...event, title: event.title || t('untitledMeeting') }}
            onAnswer={answer}
          />
        ))}
      </ul>
    </li>
  )
}

interface MatchedEventProps {
  event: CalendarMatchEvent
  onAnswer: ReturnType<typeof useMatchAnswer>
}

function MatchedEvent({ event, onAnswer }: MatchedEventProps) {
  const { t, locale } = useT(peopleWords)
  const [confirm, isConfirming] = useBusyAction(() => onAnswer('confirm', event))
  const [reject, isRejecting] = useBusyAction(() => onAnswer('reject', event))
  const guests = event.guests.map(({ name = null, email = null }) => guestLabel({ name, email })).join(', ')
  const choice = (label: string, isChosen: boolean, isBusy: boolean, choose: () => void) => (
    <Button
      size="sm"
      loading={isBusy}
      disabled={isConfirming || isRejecting}
      aria-pressed={isChosen}
      onClick={() => !isChosen && choose()}
      className="aria-pressed:bg-accbg aria-pressed:text-acctx"
    >
      {label}
      <span className="sr-only"> {event.title}</span>
    </Button>
  )
  return (
    <li className="flex items-start gap-3 pt-2">
      <span className="w-17 shrink-0 text-small text-tx2 leading-6 tabular-nums">
        {formatDate(event.startTime, 'time', locale)}
      </span>
      <div className="min-w-0 flex-1">
        <p className="wrap-anywhere">
          <bdi>{event.title}</bdi>
        </p>
        <p title={guests} className="line-clamp-2 text-small text-tx2">
          <bdi>{guests}</bdi>
        </p>
      </div>
      <div className="flex shrink-0 gap-1">
        {choice(t('matchYes'), event.state === 'confirmed', isConfirming, confirm)}
        {choice(t('matchNo'), event.state === 'rejected', isRejecting, reject)}
      </div>
    </li>
  )
}

/** Of several answers one toast is enough, since each can be undone in its place too. */
const TOAST_ID = 'calendar-match'

/** Tells how it went. What was withdrawn shows in its place alone. */
function useMatchAnswer(mediaId: string) {
  const { t } = useT(peopleWords)
  const { decide } = useCalendarMatchActions()
  return async function answer(decision: CalendarMatchDecision, event?: CalendarMatchEvent): Promise<void> {
    try {
      await decide({ mediaId, decision, ...(event && { provider: event.provider, eventId: event.eventId }) })
    } catch (error) {
      console.warn('[People] calendar match answer failed:', error)
      notify('error', t('mergeRefuseFailed'))
      return
    }
    if (!event) return dismissNotify(TOAST_ID)
    const title = t(decision === 'confirm' ? 'matchYesToast' : 'matchNoToast', { title: event.title })
    const undo = { label: t('undoAction'), onClick: () => void answer('reset') }
    notify('success', title, { id: TOAST_ID, action: undo })
  }
}
