import { CollectionChip } from '@renderer/components/page/CollectionChip'
import { MoreMenu } from '@renderer/components/reader/frame/MoreMenu'
import { ReaderKeptChip } from '@renderer/components/reader/frame/ReaderKeptChip'
import { ReaderShortcuts } from '@renderer/components/reader/frame/ReaderShortcuts'
import { ReaderTopRow } from '@renderer/components/reader/frame/ReaderTopRow'
import { RecordingTitle } from '@renderer/components/reader/frame/RecordingTitle'
import { SuggestNames } from '@renderer/components/reader/frame/SuggestNames'
import { useRemoval } from '@renderer/components/reader/frame/use-removal'
import { useSuggestNames } from '@renderer/components/reader/frame/use-suggest-names'
import { useTranscriptVersionSwitch } from '@renderer/components/reader/frame/use-version-switch'
import { readerFrameWords } from '@renderer/components/reader/frame/words'
import { SavedFact } from '@renderer/components/reader/processing/AfterStopReaderStrip'
import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { hasText } from '@renderer/lib/library/detail'
import { useTranscripts } from '@renderer/lib/library/queries'
import { recordingStart, sourceGroupOf } from '@renderer/lib/library/recording-start'
import { formatClock } from '@renderer/lib/library-list/days'
import { PLACES } from '@renderer/lib/navigation/places'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { type MoreMenuPart, useReaderPage } from '@renderer/lib/reader/page'
import { keptLength } from '@shared/export/content'
import { Keyboard, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { HeaderActions, useMoreMenu } from './parts'
import type { useReaderList } from './use-reader-list'

interface ReaderHeaderProps {
  recording: OpenRecording
  place: ReturnType<typeof useReaderList>
}

/** The way back, the name of the recording, and what can be done with it as a whole. */
export function ReaderHeader({ recording, place }: ReaderHeaderProps) {
  const { t } = useT(readerFrameWords)
  const { clock, seek, play, leave } = useReaderPage()
  const { way, neighbours, openNeighbour } = place
  const { previous, next, total } = neighbours
  const suggestions = useSuggestNames(recording)
  const canSuggest = recording.savesTo !== null && hasText(recording.detail)
  const [isShowingKeys, showKeys] = useState(false)

  const suggestName = {
    id: 'suggest-names',
    label: t('readerSuggestNames'),
    icon: Sparkles,
    onSelect: suggestions.open,
  }
  const keys = { id: 'shortcuts', label: t('readerShortcuts'), icon: Keyboard, onSelect: () => showKeys(true) }
  const menu: MoreMenuPart[] = [
    { items: canSuggest ? [suggestName] : [] },
    ...useMoreMenu(recording),
    useTranscriptVersionSwitch(recording),
    { items: [keys] },
    useRemoval(recording),
  ]

  return (
    <>
      <ReaderTopRow way={way} neighbours={neighbours} onBack={leave} onOpen={openNeighbour}>
        <HeaderActions recording={recording} />
        <MoreMenu parts={menu} />
      </ReaderTopRow>
      <div className="flex flex-col gap-1">
        <RecordingTitle recording={recording}>
          {canSuggest && <SuggestNames recording={recording} suggestions={suggestions} />}
        </RecordingTitle>
        <Facts recording={recording} />
      </div>
      <ReaderShortcuts
        open={isShowingKeys}
        onOpenChange={showKeys}
        canPlay={() => clock.media() !== null}
        withList={total > 0}
        onNext={next ? () => openNeighbour(next) : undefined}
        onPrevious={previous ? () => openNeighbour(previous) : undefined}
        onBack={leave}
        onPlayPause={() => (clock.playing() ? clock.media()?.pause() : play())}
        onSeekBy={(seconds) => seek(Math.max(0, (clock.now() ?? 0) + seconds))}
      />
    </>
  )
}

function Facts({ recording: { id, detail, duration, kept } }: { recording: OpenRecording }) {
  const { locale } = useT(readerFrameWords)
  const listed = useTranscripts().data?.find((each) => each.id === id)
  const untilSaved = duration + (detail.local?.trimmedTail ?? 0)
  const start = recordingStart(detail.createdAt, untilSaved, sourceGroupOf(detail.sourceType))
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-1 text-tx2">
      <span>{formatDate(start, 'full', locale)}</span>
      {duration > 0 && <span className="tabular-nums">{formatClock(keptLength(detail))}</span>}
      <ReaderKeptChip kept={kept} transit={listed?.syncTransient} />
      {detail.projects?.map((collection) => (
        <Link
          key={collection.id}
          to={`${PLACES.collections.href}/${encodeURIComponent(collection.id)}`}
          className="rounded-chip"
        >
          <CollectionChip collection={collection} />
        </Link>
      ))}
      <SavedFact detail={detail} />
    </div>
  )
}
