/** The cards of the working board. Each draws nothing while it has nothing to show. */

import { StackedBars } from '@renderer/components/charts/Charts'
import { CHART } from '@renderer/components/charts/drawing'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { cn } from '@renderer/components/ui/cn'
import { FactLine } from '@renderer/components/ui/FactLine'
import { IconButton } from '@renderer/components/ui/IconButton'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import {
  type ActionItemScope,
  actionItemsShown,
  callAppFor,
  clockPosition,
  isMine,
  lengthParts,
  mainCollection,
  playedShare,
  recordedSince,
  todayTimeline,
  useDayWord,
} from '@renderer/lib/calendar/home'
import { type FlowMeeting, type FlowRecording, meetingKey } from '@renderer/lib/calendar/meetings'
import { shownMeetingState } from '@renderer/lib/calendar/record-meeting'
import { getRecentPlayback } from '@renderer/lib/calendar/requests'
import { refreshCollections, useCollectionActions, useFilingSuggestions } from '@renderer/lib/collections/queries'
import { acceptFilingSuggestion } from '@renderer/lib/collections/requests'
import { formatDate, startOfDay } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { dueText } from '@renderer/lib/library/due-text'
import type { Transcript } from '@renderer/lib/library/entries'
import { localStore } from '@renderer/lib/local-store'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { PLACES } from '@renderer/lib/navigation/places'
import { notify } from '@renderer/lib/notify'
import { shownName } from '@renderer/lib/reader/display-name'
import { recentlyHeard } from '@renderer/lib/reader/saved-positions'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import type { OpenActionItem } from '@shared/cloud/calendar'
import { groupBy } from '@shared/group-by'
import { MINUTE, type Milliseconds, type Seconds } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { Lock, Play, Sparkles, X } from 'lucide-react'
import { Fragment, useMemo, useState } from 'react'
import { Link } from 'react-router'
import { callPlatform } from './MeetingCards'
import { CardEdge, CardTitle, Name, TickBox } from './ui'
import { type ActionItemTicks, keyOf } from './use-action-item-ticks'
import { homeWords } from './words'

/** "25 min", "1 h 7 min". */
function useLength(): (seconds: Seconds) => string {
  const { t } = useT(homeWords)
  return (seconds) => {
    const parts = lengthParts(seconds)
    return parts.unit === 'min' ? t('homeMinutes', parts) : t('homeHours', parts)
  }
}

/** The collection for which most recordings are suggested. */
export function Suggestion() {
  const { t } = useT(homeWords)
  const { removeRecordings } = useCollectionActions()
  const { data = [] } = useFilingSuggestions()
  const [hidden, setHidden] = useState<readonly string[]>([])
  const hide = (collectionId: string) => setHidden((before) => [...before, collectionId])
  const groups = [...groupBy(data, ({ project }) => project.id).values()].filter(
    ([first]) => first && !hidden.includes(first.project.id),
  )
  const [largest] = groups.toSorted((a, b) => b.length - a.length)
  const collection = largest?.[0]?.project

  const [addAll, isAdding] = useBusyAction(async () => {
    if (!largest || !collection) return
    const answers = largest.map(async ({ project, recording }) => {
      await acceptFilingSuggestion(project.id, recording.mediaId)
      return recording.mediaId
    })
    const settled = await Promise.allSettled(answers)
    const added = settled.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []))
    refreshCollections()
    if (added.length < largest.length) return void notify('error', t('homeAddFailed'))
    // The next ones for the same collection would look as if nothing had happened.
    hide(collection.id)
    notify('success', t('homeAdded', { count: added.length, collection: collection.name }), {
      action: { label: t('v2HomeUndo'), onClick: () => void takeOut(collection.id, added) },
    })
  })
  async function takeOut(collectionId: string, mediaIds: string[]) {
    await removeRecordings(collectionId, mediaIds, { isUndo: true }).catch(() =>
      notify('error', t('v2HomeActionSaveFailed')),
    )
  }

  if (!largest || !collection) return null
  return (
    <section data-home-suggestion className="flex items-center gap-3 rounded-card bg-aibg py-2 ps-4 pe-2.5">
      <Sparkles className="text-aitx" />
      <Link to={PLACES.suggestions.href} className="wrap-anywhere min-w-0 flex-1 hover:underline">
        {t('homeFits', { count: largest.length, collection: collection.name })}
      </Link>
      <Button variant="ai" size="sm" loading={isAdding} onClick={addAll}>
        {t('homeAddAll', { count: largest.length })}
      </Button>
      <IconButton label={t('homeNotNow')} size="sm" onClick={() => hide(collection.id)}>
        <X />
      </IconButton>
    </section>
  )
}

interface ActionItemsProps {
  items: readonly OpenActionItem[]
  me: readonly string[]
  ticks: ActionItemTicks
}

export function ActionItems({ items, me, ticks }: ActionItemsProps) {
  const { t } = useT(homeWords)
  const [scope, setScope] = useState<ActionItemScope>('mine')
  if (items.length === 0) return null

  const mine = items.filter(({ owner }) => isMine(owner, me))
  const { own, others } = actionItemsShown(items, mine, scope)

  const list = (shown: OpenActionItem[]) => (
    <ul className="flex flex-col gap-3.5">
      {shown.map((item) => {
        const key = keyOf(item)
        const isDone = ticks.ticked.has(key)
        const owner = !mine.includes(item) && item.owner
        return (
          <li key={key} className="flex gap-3">
            <TickBox
              done={isDone}
              label={item.action}
              disabled={ticks.busy.has(key)}
              onClick={() => ticks.toggle(item)}
            />
            <div className="wrap-anywhere min-w-0 flex-1">
              <p dir="auto" className={cn('line-clamp-2 w-fit', isDone && 'text-tx3 line-through')}>
                {item.action}
              </p>
              <Link
                to={recordingHref(item.transcriptId)}
                className="block truncate rounded-mark text-small text-tx2 hover:underline"
              >
                <FactLine facts={[owner, dueText(item.due, item.recordingAt), shownName(item.recordingName)]} />
              </Link>
            </div>
          </li>
        )
      })}
    </ul>
  )
  return (
    <Card aria-labelledby="home-items">
      <CardTitle
        id="home-items"
        action={
          <SegmentedControl aria-label={t('homeWhose')} value={scope} onValueChange={setScope}>
            <Segment value="mine">{t('homeMine')}</Segment>
            <Segment value="everyone">{t('homeEveryone')}</Segment>
          </SegmentedControl>
        }
      >
        {t('homeActionItems')}
      </CardTitle>
      {own.length > 0 && list(own)}
      {others.length > 0 && (
        <section className="not-first:mt-5 flex flex-col gap-3">
          <h3 className="text-small text-tx2">{t('homeOfOthers')}</h3>
          {list(others)}
        </section>
      )}
    </Card>
  )
}

const PICK_UPS = 3
/** Some may have been heard to their end, or be gone by now. */
const PLAYBACK_READ = 10
/** Nobody goes on from a closing word. */
const HEARD_PERCENT = 97

interface PickUpProps {
  recordings: readonly FlowRecording[]
  /** The same ones, as the library lists them. */
  rows: readonly Transcript[]
}

export function PickUp({ recordings, rows }: PickUpProps) {
  const { t } = useT(homeWords)
  const length = useLength()
  const { data } = useQuery({
    queryKey: ['playback', 'recent'],
    queryFn: () => getRecentPlayback(PLAYBACK_READ),
    staleTime: MINUTE,
    retry: false,
  })
  const started = useMemo(() => {
    const here = recentlyHeard(localStore, getCurrentUserId() ?? '', rows)
    const elsewhere = data?.filter(({ id }) => !here.some((heard) => heard.id === id)) ?? []
    const ids = new Set([...here, ...elsewhere].map(({ id }) => id))
    const known = new Map(recordings.filter(({ id }) => ids.has(id)).map((recording) => [recording.id, recording]))
    return [...here, ...elsewhere]
      .flatMap(({ id, positionSec }) => {
        const recording = known.get(id)
        const share = recording ? playedShare(positionSec, recording.durationSec) : null
        return recording && (share ?? 0) < HEARD_PERCENT ? [{ recording, positionSec, share }] : []
      })
      .slice(0, PICK_UPS)
  }, [data, recordings, rows])
  if (started.length === 0) return null

  const collection = mainCollection(started.map(({ recording }) => recording.collections[0]))
  return (
    <Card aria-labelledby="home-pick-up" className="relative">
      <CardEdge collection={collection} />
      <CardTitle id="home-pick-up" collection={collection}>
        {t('homePickUp')}
      </CardTitle>
      <ul className="flex flex-col gap-4">
        {started.map(({ recording, positionSec, share }) => (
          <li key={recording.id}>
            <Link
              to={recordingHref(recording.id, positionSec)}
              draggable={false}
              className="group flex items-center gap-3 rounded-control"
            >
              <span className="grid size-9 shrink-0 place-items-center rounded-round bg-fill transition group-hover:bg-fill2">
                <Play className="size-3.5 fill-current" />
              </span>
              <span className="min-w-0 flex-1">
                <Name>{shownName(recording.title)}</Name>
                <span className="block text-small text-tx2">
                  {t('homePlayedOf', {
                    position: clockPosition(positionSec),
                    length: length(recording.durationSec),
                  })}
                </span>
                <ProgressBar value={share ?? 0} label={t('homePlayed', { percent: share ?? 0 })} className="mt-1" />
              </span>
            </Link>
          </li>
        ))}
      </ul>
    </Card>
  )
}

const LOCAL_SHOWN = 3

interface OnThisComputerProps {
  /** The newest first. */
  recordings: readonly FlowRecording[]
  /** The recordings that the person keeps here for good. */
  keptHere: ReadonlySet<string>
  now: Milliseconds
}

export function OnThisComputer({ recordings, keptHere, now }: OnThisComputerProps) {
  const { t } = useT(homeWords)
  const dayWord = useDayWord()
  const length = useLength()
  const shown = recordings.slice(0, LOCAL_SHOWN)
  if (shown.length === 0) return null
  return (
    <Card aria-labelledby="home-local">
      <CardTitle id="home-local">{t('v2ShellOnThisComputer')}</CardTitle>
      <ul className="flex flex-col gap-3">
        {shown.map(({ id, title, start, durationSec }) => (
          <li key={id}>
            <Link to={recordingHref(id)} draggable={false} className="group flex items-center gap-3 rounded-control">
              <span className="min-w-0 flex-1">
                <Name className="group-hover:underline">{shownName(title)}</Name>
                <span className="block text-small text-tx2 first-letter:uppercase">{dayWord(start, now)}</span>
              </span>
              <span className="text-small text-tx2">{length(durationSec)}</span>
            </Link>
          </li>
        ))}
      </ul>
      {shown.every(({ id }) => keptHere.has(id)) && (
        <p className="mt-3.5 flex items-center gap-2 text-small text-tx2">
          <Lock className="size-3.5" />
          {t('homeOnlyHere')}
        </p>
      )}
    </Card>
  )
}

interface TodayProps {
  /** The newest first. */
  recordings: readonly FlowRecording[]
  meetings: readonly FlowMeeting[]
  now: Milliseconds
}

export function Today({ recordings, meetings, now }: TodayProps) {
  const { t, locale } = useT(homeWords)
  const length = useLength()
  const midnight = startOfDay(new Date(now))
  const entries = todayTimeline(
    recordedSince(recordings, midnight).map((recording) => ({ at: recording.start.getTime(), recording })),
    meetings.map((meeting) => ({ at: meeting.startTime, endAt: meeting.endTime, meeting })),
    now,
  )
  if (entries.length === 0) return null

  // The line of the present stands before the first entry that is still to come.
  const next = entries.findIndex(({ at }) => at > now)
  return (
    <Card aria-labelledby="home-today">
      <CardTitle id="home-today">{t('homeToday')}</CardTitle>
      <ol className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-3 gap-y-3.5">
        {entries.map((entry, index) => (
          <Fragment key={entry.kind === 'recording' ? entry.recording.id : meetingKey(entry.meeting)}>
            {index === next && index > 0 && <PresentLine now={now} />}
            <li className="contents">
              <time className="text-end text-small text-tx2 tabular-nums">{formatDate(entry.at, 'time', locale)}</time>
              {entry.kind === 'recording' ? (
                <Link to={recordingHref(entry.recording.id)} draggable={false} className="group min-w-0 rounded-mark">
                  <Name className="group-hover:underline">{shownName(entry.recording.title)}</Name>
                  <span className="text-small text-tx2">{length(entry.recording.durationSec)}</span>
                </Link>
              ) : (
                <Link
                  to={PLACES.calendar.href}
                  state={shownMeetingState(entry.meeting)}
                  draggable={false}
                  className="group min-w-0 rounded-mark"
                >
                  <Name className="font-label group-hover:underline">
                    {entry.meeting.title || t('homeUntitledMeeting')}
                  </Name>
                  <span className="text-small text-tx2">
                    {callAppFor(callPlatform(entry.meeting.meetingUrl))?.name ??
                      t('homeUntil', { time: formatDate(entry.meeting.endTime, 'time', locale) })}
                  </span>
                </Link>
              )}
            </li>
          </Fragment>
        ))}
      </ol>
    </Card>
  )
}

function PresentLine({ now }: { now: Milliseconds }) {
  const { locale } = useT(homeWords)
  return (
    <li aria-hidden className="contents">
      <span className="text-end font-strong text-acctx text-small tabular-nums">{formatDate(now, 'time', locale)}</span>
      <span className="h-0.5 self-center bg-linear-to-r from-acc to-transparent rtl:bg-linear-to-l" />
    </li>
  )
}

const DAYS = 7

/** What was recorded on each day, wherever it is kept. */
export function LastDays({ recordings, now }: { recordings: readonly FlowRecording[]; now: Milliseconds }) {
  const { t, locale } = useT(homeWords)
  const length = useLength()
  const days = Array.from({ length: DAYS }, (_, index) => startOfDay(new Date(now), index - DAYS + 1))
  const recent = recordedSince(recordings, days[0] ?? new Date(now)).filter(({ start }) => start.getTime() <= now)
  if (recent.length === 0) return null

  const sum = (list: readonly FlowRecording[]) => list.reduce((total, { durationSec }) => total + durationSec, 0)
  const ofDay = groupBy(recent, ({ start }) => start.toDateString())
  const totals = days.map((day) => sum(ofDay.get(day.toDateString()) ?? []))
  const letter = new Intl.DateTimeFormat(locale, { weekday: 'narrow' })
  const recorded = t('homeRecorded', { count: recent.length })
  return (
    <Card aria-labelledby="home-days">
      <CardTitle id="home-days">{t('homeLastDays')}</CardTitle>
      <p className="mb-2 text-tx2">
        <strong className="font-strong text-tx">{length(sum(recent))}</strong> {recorded}
      </p>
      <StackedBars
        label={t('homeLastDaysLabel', { length: length(sum(recent)), recordings: recorded })}
        // Today is a series of its own, for its colour.
        bars={totals.map((total, index) => (index === DAYS - 1 ? [0, total] : [total]))}
        series={[CHART.baseline, CHART.text]}
        labels={days.map((day) => letter.format(day))}
        highlightIndex={DAYS - 1}
        max={Math.max(...totals)}
      />
    </Card>
  )
}
