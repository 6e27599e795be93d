import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { commonWords, useT, withElementAfter } from '@renderer/lib/i18n'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import { activeChapter } from '@renderer/lib/reader/chapters'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useReaderPage } from '@renderer/lib/reader/page'
import { generateChapters } from '@renderer/lib/transcript/requests'
import type { StagingId } from '@shared/ids'
import { minuteClock } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { Ellipsis, SquareScissors } from 'lucide-react'
import { type ReactNode, useMemo, useSyncExternalStore } from 'react'
import { Link } from 'react-router'
import { useClipMoment } from '../media/clip-moment'
import { availableModes } from '../media/media-source'
import { useRecordingMedia } from '../player/use-recording-media'
import { useTooShort } from '../processing/use-after-stop'
import { Working } from '../Working'
import { chaptersOf, copyTextOf, type ShownChapter } from './chapters'
import { useCloudRun } from './use-cloud-run'
import { type LocalChaptersView, useLocalChaptersView, useWriterHere, writeChaptersHere } from './use-local-chapters'
import { summaryWords } from './words'
import { writeChaptersForAccount } from './write-for-account'

/** The chapters beside the words, and the way to get some. */
export function ChaptersCard({ recording }: { recording: OpenRecording }) {
  const { detail, duration, savesTo } = recording
  const stagingId = useWriterHere(detail)
  const chapters = useMemo(() => chaptersOf(detail, duration), [detail, duration])
  const list = chapters.length > 0 && <ChapterList recording={recording} chapters={chapters} />
  const hasWords = detail.fullText.trim() !== ''
  if (!list && !hasWords) return null
  if (stagingId) return <LocalChapters recording={recording} stagingId={stagingId} chapters={chapters} list={list} />
  if (!list && savesTo === null) return null
  return (
    <Card chapters={chapters} menu={list && savesTo && <CloudMenu recording={recording} />}>
      {list || <GenerateButton recording={recording} />}
    </Card>
  )
}

interface CardProps {
  chapters: readonly ShownChapter[]
  menu?: ReactNode
  children: ReactNode
}

function Card({ chapters, menu, children }: CardProps) {
  const { t } = useT(summaryWords)
  return (
    <nav aria-label={t('v2Chapters')} className="group/chapters flex flex-col gap-2">
      <div className="flex min-h-7 items-center">
        <h2 className="me-auto font-strong">{t('v2Chapters')}</h2>
        <CopyButton content={copyTextOf(chapters)} tooltip={t('v2ChaptersCopy')} />
        {menu}
      </div>
      {children}
    </nav>
  )
}

interface ChapterListProps {
  recording: OpenRecording
  chapters: readonly ShownChapter[]
}

function ChapterList({ recording, chapters }: ChapterListProps) {
  const { t } = useT(summaryWords)
  const { showMoment } = useReaderPage()
  const openClip = useClipMoment((clip) => clip.open)
  const hasSound = availableModes(useRecordingMedia(recording)).length > 0
  const active = useActiveChapter(chapters)
  return (
    <ol>
      {chapters.map((chapter, index) => (
        <li key={`${chapter.start} ${chapter.title}`} className="group/chapter flex items-start">
          <ChapterButton chapter={chapter} isCurrent={index === active} onSelect={() => showMoment(chapter.start)} />
          {hasSound && chapter.end > chapter.start && (
            <IconButton
              size="sm"
              label={t('txChapterClip')}
              tooltipSide="left"
              onClick={() => openClip({ startSec: chapter.start, endSec: chapter.end })}
              className="opacity-0 focus-visible:opacity-100 group-hover/chapter:opacity-100"
            >
              <SquareScissors className="size-4" />
            </IconButton>
          )}
        </li>
      ))}
    </ol>
  )
}

interface ChapterButtonProps {
  chapter: ShownChapter
  isCurrent: boolean
  onSelect(): void
}

function ChapterButton({ chapter: { start, title, gist }, isCurrent, onSelect }: ChapterButtonProps) {
  const button = (
    <button
      type="button"
      aria-current={isCurrent ? 'true' : undefined}
      className={cn(
        'flex min-w-0 flex-1 items-baseline rounded-mark py-1.5 text-start text-tx2 hover:text-tx',
        isCurrent && 'font-label text-tx',
      )}
      onClick={onSelect}
    >
      <time className="w-15 shrink-0 text-small text-tx3 tabular-nums">{minuteClock(start)}</time>
      <bdi className="wrap-anywhere min-w-0">{title || gist}</bdi>
    </button>
  )
  if (!title || !gist) return button
  return (
    <Tooltip>
      <TooltipTrigger asChild>{button}</TooltipTrigger>
      <TooltipContent>{gist}</TooltipContent>
    </Tooltip>
  )
}

/** Redraws only when another chapter begins. */
function useActiveChapter(chapters: readonly ShownChapter[]): number {
  const { clock } = useReaderPage()
  const subscribe = useMemo(
    () => (onChange: () => void) => {
      const ticker = setInterval(() => clock.playing() && onChange(), SECOND)
      const unsubscribe = clock.subscribe(onChange)
      return () => {
        clearInterval(ticker)
        unsubscribe()
      }
    },
    [clock],
  )
  return useSyncExternalStore(subscribe, () => {
    const time = clock.now()
    return time ? activeChapter(chapters, time) : -1
  })
}

function useCloudChapters(recording: OpenRecording) {
  return useCloudRun(
    recording,
    'chapters',
    () => generateChapters(recording.id),
    (model) => writeChaptersForAccount(recording, model),
  )
}

function GenerateButton({ recording }: { recording: OpenRecording }) {
  const { t } = useT(summaryWords)
  const [write, isBusy] = useCloudChapters(recording)
  return (
    <Button size="sm" className="self-start" loading={isBusy} onClick={() => void write()}>
      {t('txChaptersWrite')}
    </Button>
  )
}

function CloudMenu({ recording }: { recording: OpenRecording }) {
  const [write, isBusy] = useCloudChapters(recording)
  return <ChaptersMenu running={isBusy} onRewrite={() => void write()} />
}

interface LocalChaptersProps {
  recording: OpenRecording
  stagingId: StagingId
  chapters: readonly ShownChapter[]
  list: ReactNode
}

function LocalChapters({ recording, stagingId, chapters, list }: LocalChaptersProps) {
  const { t } = useT(summaryWords)
  const common = useT(commonWords)
  const view = useLocalChaptersView(recording.detail, stagingId)
  const write = () => void writeChaptersHere(stagingId)
  const isRunning = view?.run?.state === 'running'
  const isTooShort = useTooShort(recording.detail)
  if (!view) return list && <Card chapters={chapters}>{list}</Card>
  if (list) {
    const menu = <ChaptersMenu running={isRunning || view.finishing} onRewrite={write} />
    return (
      <Card chapters={chapters} menu={menu}>
        {list}
      </Card>
    )
  }

  // Then no chapters come by themselves.
  if (isTooShort && view.finishing && !isRunning) return null
  const children = () => {
    if (view.finishing || isRunning) return <Coming view={view} />
    if (!view.modelReady) {
      return (
        <p className="text-tx2">
          {withElementAfter(
            t('txChaptersNoModel'),
            <Button variant="link" asChild>
              <Link to={LOCAL_MODE_SETTINGS}>{t('readerOpenLocalMode')}</Link>
            </Button>,
          )}
        </p>
      )
    }
    const hasFailed = view.run?.state === 'failed'
    return (
      <div role={hasFailed ? 'alert' : undefined} className="flex flex-col items-start gap-2 text-tx2">
        {hasFailed && t('txChaptersLocalFailed')}
        <Button size="sm" onClick={write}>
          {hasFailed ? common.t('tryAgain') : t('txChaptersWrite')}
        </Button>
      </div>
    )
  }
  return <Card chapters={chapters}>{children()}</Card>
}

function Coming({ view: { waitingForMeeting, estimate } }: { view: LocalChaptersView }) {
  const { t } = useT(summaryWords)
  if (waitingForMeeting) return <Working>{t('txChaptersAfterMeeting')}</Working>
  if (estimate?.kind === 'almost') return <Working>{t('txChaptersAlmost')}</Working>
  return <Working>{estimate ? t('txChaptersInMinutes', { count: estimate.minutes }) : t('txChaptersComing')}</Working>
}

function ChaptersMenu({ running, onRewrite }: { running: boolean; onRewrite(): void }) {
  const { t } = useT(summaryWords)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <IconButton size="sm" label={t('txChaptersMore')} loading={running}>
          <Ellipsis className="size-4" />
        </IconButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem disabled={running} onSelect={onRewrite}>
          {t('txChaptersRewrite')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
