import { AddToCollectionPanel } from '@renderer/components/collections/AddToCollectionPanel'
import { collectionFormWords } from '@renderer/components/collections/words'
import { ADD_CHIP_CLASSES, CollectionChip } from '@renderer/components/page/CollectionChip'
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
import { canFileRecording, type FileableItem, withLocalCollections } from '@renderer/lib/collections/memberships'
import { useCollections, useLocalMemberships } from '@renderer/lib/collections/queries'
import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { hasText } from '@renderer/lib/library/detail'
import { useTranscripts } from '@renderer/lib/library/queries'
import { startOfDetail } from '@renderer/lib/library/recording-start'
import { formatClock } from '@renderer/lib/library-list/days'
import { collectionHref } from '@renderer/lib/navigation/paths'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { type MoreMenuPart, useReaderPage } from '@renderer/lib/reader/page'
import type { CollectionLabel } from '@shared/cloud/collections'
import { keptLength } from '@shared/export/content'
import { Keyboard, Plus, Sparkles } from 'lucide-react'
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

function Facts({ recording }: { recording: OpenRecording }) {
  const { id, detail, duration, kept, hasMoved } = recording
  const { locale } = useT(readerFrameWords)
  const listed = useTranscripts().data?.find((each) => each.id === id)
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-1 text-tx2">
      <span>{formatDate(startOfDetail(detail), 'full', locale)}</span>
      {duration > 0 && <span className="tabular-nums">{formatClock(keptLength(detail))}</span>}
      <ReaderKeptChip kept={hasMoved ? 'cloud' : kept} transit={listed?.syncTransient} />
      <Collections recording={recording} />
      <SavedFact detail={detail} />
    </div>
  )
}

function Collections({ recording: { id, detail, savesTo, onlyHere } }: { recording: OpenRecording }) {
  const isOnlyHere = { enabled: onlyHere !== null }
  const { collections } = useCollections(isOnlyHere)
  const { memberships } = useLocalMemberships(isOnlyHere)
  const inAccount = { transcriptId: id, mediaId: detail.mediaId, isShared: false, collections: detail.projects ?? [] }
  const [item = inAccount] = withLocalCollections([inAccount], memberships, collections)
  return (
    <>
      {item.collections.map((collection) => (
        <Link key={collection.id} to={collectionHref(collection.id)} className="rounded-chip">
          <CollectionChip collection={collection} />
        </Link>
      ))}
      {savesTo && canFileRecording(item) && <AddToCollection item={item} />}
    </>
  )
}

function AddToCollection({ item }: { item: FileableItem & { collections: CollectionLabel[] } }) {
  const { t } = useT(collectionFormWords)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <>
      <button
        type="button"
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget)}
        className={ADD_CHIP_CLASSES}
      >
        <Plus className="size-3.5" />
        {t('v2CollectionsFieldAdd')}
      </button>
      {anchor && <AddToCollectionPanel items={[item]} anchor={anchor} onClose={() => setAnchor(null)} />}
    </>
  )
}
