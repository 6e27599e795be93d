/** What the reader is made of. A new part of the page is one more line here. */

import { PromptGate } from '@renderer/components/calendar/NextMeetingPrompt'
import { ExportMenu } from '@renderer/components/export/ExportMenu'
import { VideoCard } from '@renderer/components/reader/frame/VideoCard'
import { readVideoLegState, VideoLegNotice } from '@renderer/components/reader/frame/VideoLegNotice'
import { readerFrameWords } from '@renderer/components/reader/frame/words'
import { useTrimMenu } from '@renderer/components/reader/media/trim/use-trim-menu'
import { useSaveMenu } from '@renderer/components/reader/media/use-save-menu'
import { useSendMenu } from '@renderer/components/reader/media/use-send-menu'
import { NotesTab } from '@renderer/components/reader/notes/NotesTab'
import { useRecordingNotes } from '@renderer/components/reader/notes/use-recording-notes'
import { AfterStopReaderStrip, SummaryComing } from '@renderer/components/reader/processing/AfterStopReaderStrip'
import { useCloudImproveMenu } from '@renderer/components/reader/processing/cloud-improve/use-cloud-improve-menu'
import { useImproveAccuracyMenu } from '@renderer/components/reader/processing/improve/use-improve-accuracy-menu'
import { RedoNotice } from '@renderer/components/reader/processing/redo/RedoNotice'
import { UncheckedNotice } from '@renderer/components/reader/processing/redo/UncheckedNotice'
import { useRedoMenu } from '@renderer/components/reader/processing/redo/use-redo-menu'
import { TranscriptQualityBanner } from '@renderer/components/reader/quality/TranscriptQualityBanner'
import { ScreenshotsTab } from '@renderer/components/reader/screenshots/ScreenshotsTab'
import { useReaderScreenshots } from '@renderer/components/reader/screenshots/use-reader-screenshots'
import { useScreenshotRegistration } from '@renderer/components/reader/screenshots/use-screenshot-texts'
import { OpenItems } from '@renderer/components/reader/speakers/OpenItems'
import { WhoSpoke } from '@renderer/components/reader/speakers/WhoSpoke'
import { ActionItemsTab } from '@renderer/components/reader/summary/ActionItemsTab'
import { ChaptersCard } from '@renderer/components/reader/summary/ChaptersCard'
import { SummaryTab } from '@renderer/components/reader/summary/SummaryTab'
import { useFindMenu } from '@renderer/components/reader/text/find/TranscriptFindReplace'
import { TranscriptTab } from '@renderer/components/reader/text/TranscriptTab'
import { useCopyMenu } from '@renderer/components/reader/text/use-copy-menu'
import { useTranslateMenu } from '@renderer/components/reader/translations/use-translate-menu'
import { ShareButton } from '@renderer/components/share/ShareButton'
import { SyncToCloudButton } from '@renderer/components/sync/SyncToCloudButton'
import { ChatTab } from '@renderer/components/transcript-chat/ChatTab'
import { ChatTabIcon, useAnswerCount } from '@renderer/components/transcript-chat/ChatTabLabel'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuPart, ReaderTab } from '@renderer/lib/reader/page'
import { AudioLines, FileText } from 'lucide-react'
import { Children, type ComponentType, type ReactNode } from 'react'

/** At the foot of the page, beside the question. */
export { Player } from '@renderer/components/reader/player/Player'

/** Between the tabs and their content while it is open. */
export { TranscriptFindReplace } from '@renderer/components/reader/text/find/TranscriptFindReplace'

interface ReaderPart {
  recording: OpenRecording
}

export interface TabPart {
  tab: ReaderTab
  label: MessageKey<typeof readerFrameWords>
  Panel: ComponentType<ReaderPart>
  count?: number
  /** What the count is of, for screen readers. */
  countLabel?: MessageKey<typeof readerFrameWords>
  /** It goes on working while another tab is open. */
  keepsRunning?: boolean
  icon?: ReactNode
  /** For a dot or a sparkle that says something about the tab. */
  mark?: ReactNode
}

const SCREENSHOTS: TabPart = { tab: 'screenshots', label: 'readerTabScreenshots', Panel: ScreenshotsTab }

export function useTabs(recording: OpenRecording): TabPart[] {
  const { detail } = recording
  const hasScreenshots = useReaderScreenshots(recording).length > 0
  useScreenshotRegistration(recording)
  const openItems = detail.actionItems.filter(({ done }) => !done).length
  return [
    { tab: 'summary', label: 'readerTabSummary', Panel: SummaryTab, mark: <SummaryComing detail={detail} /> },
    { tab: 'transcript', label: 'readerTabTranscript', Panel: TranscriptTab },
    {
      tab: 'action-items',
      label: 'readerTabActionItems',
      Panel: ActionItemsTab,
      count: openItems,
      countLabel: 'readerTabOpenItems',
    },
    { tab: 'notes', label: 'readerTabNotes', Panel: NotesTab },
    ...(hasScreenshots ? [SCREENSHOTS] : []),
    {
      tab: 'chat',
      label: 'readerTabChat',
      Panel: ChatTab,
      icon: <ChatTabIcon />,
      count: useAnswerCount(recording),
      countLabel: 'readerTabAnswers',
      keepsRunning: true,
    },
  ]
}

/** The entries of the More menu, in its order. A menu has room for eight. */
export function useMoreMenu(recording: OpenRecording): MoreMenuPart[] {
  const { t } = useT(readerFrameWords)
  const improveInCloud = useCloudImproveMenu(recording)
  const improveAccuracy = useImproveAccuracyMenu(recording)
  // Both have the cloud listen again. Only the first also sends sound that the cloud lacks.
  const improve = improveInCloud.items.length > 0 ? improveInCloud : improveAccuracy
  const transcript = [useCopyMenu(recording), useTranslateMenu(recording), improve]
  const media = [useTrimMenu(recording), useSaveMenu(recording), useSendMenu(recording)]
  return [
    useFindMenu(recording),
    behind({ id: 'transcript', label: t('readerMoreTranscript'), icon: FileText }, transcript),
    behind({ id: 'media', label: t('readerMoreMedia'), icon: AudioLines }, media),
    useRedoMenu(recording),
  ]
}

function behind(submenu: MoreMenuPart['submenu'], parts: MoreMenuPart[]): MoreMenuPart {
  return {
    submenu,
    items: parts.flatMap(({ items }) => items),
    dialogs: Children.toArray(parts.map(({ dialogs }) => dialogs)),
  }
}

/** Share, Export and the like, beside the More menu. */
export function HeaderActions({ recording }: ReaderPart) {
  const listed = useTranscripts().data?.find(({ id }) => id === recording.id)
  const { notes } = useRecordingNotes(recording)
  return (
    <>
      {recording.onlyHere && !recording.hasMoved && (
        <SyncToCloudButton clientStagingId={recording.onlyHere} transcriptName={recording.title} listed={listed} />
      )}
      {recording.savesTo === 'cloud' && (
        <ShareButton
          transcriptId={recording.id}
          transcriptTitle={recording.title}
          hasNotes={Boolean(notes?.own.trim() || notes?.enhanced.trim())}
        />
      )}
      <ExportMenu recording={recording} />
    </>
  )
}

/** What the person should know before reading, between title and tabs. */
export function Notices({ recording }: ReaderPart) {
  return (
    <>
      <VideoLegNotice state={readVideoLegState(recording.detail.videoLegState)} />
      <AfterStopReaderStrip detail={recording.detail} />
      <RedoNotice recording={recording} />
      <UncheckedNotice recording={recording} />
      <TranscriptQualityBanner recording={recording} />
    </>
  )
}

export function SideColumn({ recording }: ReaderPart) {
  const { savesTo, detail } = recording
  const isInCloud = savesTo === 'cloud' && detail.mediaStatus !== 'processing'
  // A file that was opened here was no meeting of this person.
  const isMeetingHere = savesTo === 'local' && detail.sourceType === 'meeting'
  return (
    <>
      <VideoCard recording={recording} />
      <WhoSpoke recording={recording} />
      <OpenItems recording={recording} />
      <ChaptersCard recording={recording} />
      {(isInCloud || isMeetingHere) && (
        <PromptGate placement="desktop_reader" transcriptId={isInCloud ? recording.id : null} />
      )}
    </>
  )
}
