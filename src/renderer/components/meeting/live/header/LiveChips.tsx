import { CollectionPicker } from '@renderer/components/collections/CollectionPicker'
import { cn } from '@renderer/components/ui/cn'
import { Popover, PopoverAnchor, PopoverContent } from '@renderer/components/ui/Popover'
import { collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import { useT } from '@renderer/lib/i18n'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { fileLiveSession } from '@renderer/lib/live/cloud/relay/requests'
import type { StartCollectionChip } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { CollectionLabel } from '@shared/cloud/collections'
import { Info, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { CHIP_CLASSES, Chip } from '../Chip'
import { LiveCaptionsButton } from '../LiveCaptionsButton'
import { MeetingEngineChip, MeetingMicChip } from '../MeetingChips'
import { liveWords } from '../words'
import { MeetingScreen } from './MeetingScreen'

/** Where the meeting is filed, and how it is recorded. `children` stand between the two. */
export function LiveChips({ children }: { children: ReactNode }) {
  return (
    <div className="flex flex-wrap items-center gap-2">
      <MeetingCollections />
      <MeetingEngineChip />
      <MeetingScreen />
      <LiveCaptionsButton look="chip" />
      {/* The microphone's name is known a moment after the start, and must not push a button away. */}
      <div className="flex min-w-0 flex-1 basis-40 items-center gap-2">
        <MeetingMicChip />
        <LiveSpeakersLaterChip />
      </div>
      {children}
    </div>
  )
}

/** The cloud files a meeting when it ends, so it is told of each change. On this computer the save does it. */
function MeetingCollections() {
  const { t } = useT(liveWords)
  const collections = useMeetingStore((meeting) => meeting.startCollections)
  const isOfflineMode = useMeetingStore((meeting) => meeting.isOfflineMode)
  const isStarting = useMeetingStore((meeting) => meeting.awaitingCapture)
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const isOver = () => useMeetingStore.getState().meetingSessionId !== meetingSessionId

  /** A new collection is created before, and the cloud takes its time: the next meeting may run by then. */
  async function toggle({ id, name, slug, color }: CollectionLabel, isOn: boolean) {
    if (isOver()) return
    const sessionId = recordingManager.getSessionId()
    if (!isOfflineMode && sessionId) await fileLiveSession(sessionId, id, isOn)
    if (isOver()) return
    useMeetingStore.setState(({ startCollections: picked }) => ({
      startCollections: [...picked.filter((each) => each.id !== id), ...(isOn ? [{ id, name, slug, color }] : [])],
    }))
  }

  return (
    <>
      <LiveCollectionChips
        collections={collections}
        onAdd={isOfflineMode || !isStarting ? setAnchor : undefined}
        addOpen={anchor !== null}
      />
      {anchor && (
        <Popover open onOpenChange={() => setAnchor(null)}>
          <PopoverAnchor virtualRef={{ current: anchor }} />
          <PopoverContent
            align="start"
            aria-label={t('v2MeetingAddCollection')}
            onCloseAutoFocus={() => anchor.focus()}
            className="p-2.5"
          >
            <CollectionPicker chosenIds={collections.map(({ id }) => id)} onToggle={toggle} />
          </PopoverContent>
        </Popover>
      )}
    </>
  )
}

interface LiveCollectionChipsProps {
  collections: readonly StartCollectionChip[]
  /** Opens the dialog that picks collections. */
  onAdd?: (button: HTMLElement) => void
  addOpen?: boolean
}

function LiveCollectionChips({ collections, onAdd, addOpen = false }: LiveCollectionChipsProps) {
  const { t } = useT(liveWords)
  return (
    <>
      {collections.map(({ id, name, color }) => (
        <span key={id} title={name} className={cn(CHIP_CLASSES, 'max-w-48 bg-fill')}>
          <span className={cn('size-2 shrink-0 rounded-[2.5px]', SWATCH_CLASS[collectionSwatch({ id, color })])} />
          <bdi className="truncate">{name}</bdi>
        </span>
      ))}
      {onAdd && (
        <button
          type="button"
          aria-haspopup="dialog"
          aria-expanded={addOpen}
          className={cn(CHIP_CLASSES, 'border border-line2 border-dashed text-tx2 hover:bg-hover')}
          onClick={({ currentTarget }) => onAdd(currentTarget)}
        >
          <Plus className="size-3.5" />
          {t('v2MeetingAddCollection')}
        </button>
      )}
    </>
  )
}

/** Shown as long as no voice has a label, and somebody's words stand there without a name. */
function LiveSpeakersLaterChip() {
  const { t } = useT(liveWords)
  const isUnlabelled = useMeetingStore(
    ({ transcriptTurns }) =>
      transcriptTurns.some(({ speakerOverride }) => !speakerOverride) &&
      !transcriptTurns.some(({ speaker }) => speaker),
  )
  if (!isUnlabelled) return null
  return (
    <Chip
      icon={Info}
      text={t('v2LiveSpeakersAfter')}
      tooltip={t('liveSpeakersAfterTooltip')}
      className="bg-transparent px-1 text-tx3 @max-2xl:*:last:sr-only"
    />
  )
}
