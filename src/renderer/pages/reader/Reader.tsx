import { NotesTab } from '@renderer/components/reader/notes/NotesTab'
import { AfterStopReaderStrip, SavedFact } from '@renderer/components/reader/processing/AfterStopReaderStrip'
import { findVoices } from '@renderer/components/reader/speakers/voices'
import { WhoSpoke } from '@renderer/components/reader/speakers/WhoSpoke'
import { Chapters } from '@renderer/components/reader/summary/Chapters'
import { SummaryTab } from '@renderer/components/reader/summary/SummaryTab'
import { TranscriptTab } from '@renderer/components/reader/text/TranscriptTab'
import { readerWords } from '@renderer/components/reader/words'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { formatDate, formatDurationSec } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { joinLine } from '@renderer/lib/progress/progress-line'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { ReaderPageContext, type ReaderTab } from '@renderer/lib/reader/page'
import type { ComponentType } from 'react'
import { useReader } from './use-reader'

interface TabOfReader {
  tab: ReaderTab
  label: keyof typeof readerWords.messages
  Panel: ComponentType<{ recording: OpenRecording }>
}

const TABS: TabOfReader[] = [
  { tab: 'summary', label: 'readerSummary', Panel: SummaryTab },
  { tab: 'transcript', label: 'readerTranscript', Panel: TranscriptTab },
  { tab: 'notes', label: 'readerNotes', Panel: NotesTab },
]

/** One recording, open. Give it the recording's id as its `key`. */
export function Reader({ recording }: { recording: OpenRecording }) {
  const { t, locale } = useT(readerWords)
  const { page, tab } = useReader(recording)
  const { detail, title, duration } = recording
  const voices = findVoices(detail, (label) => t('readerSpeaker', { label }))

  return (
    <ReaderPageContext value={page}>
      <Tabs
        value={tab}
        onValueChange={(value) => page.openTab(value as ReaderTab)}
        className="flex min-h-0 flex-1 flex-col"
        data-reader-kept={recording.kept}
      >
        <header className="flex flex-col gap-2 border-line border-b px-gutter pt-7">
          <h1 tabIndex={-1} className="wrap-anywhere font-strong text-title outline-none">
            <bdi>{title}</bdi>
          </h1>
          <p className="text-tx2">
            {joinLine(formatDate(detail.createdAt, 'full', locale), duration > 0 && formatDurationSec(duration))}
            <SavedFact detail={detail} />
          </p>
          <AfterStopReaderStrip detail={detail} />
          <TabsList aria-label={t('readerTabs')}>
            {TABS.map(({ tab, label }) => (
              <TabsTrigger key={tab} value={tab} data-reader-tab={tab}>
                {t(label)}
              </TabsTrigger>
            ))}
          </TabsList>
        </header>
        <div className="@container min-h-0 flex-1 overflow-y-auto px-gutter pt-6 pb-8" data-reader-transcript-scroll>
          <div className="grid @min-[62.5rem]:grid-cols-[minmax(0,57.5rem)_18.75rem] grid-cols-1 justify-between gap-x-12">
            {TABS.map(({ tab, Panel }) => (
              <TabsContent key={tab} value={tab} className="min-w-0 outline-none">
                <Panel recording={recording} />
              </TabsContent>
            ))}
            <aside className="flex flex-col gap-7">
              <WhoSpoke voices={voices} isPending={detail.speakersPending === true} />
              {detail.local && <Chapters stagingId={detail.local.stagingId} chapters={detail.local.chapters} />}
            </aside>
          </div>
        </div>
      </Tabs>
    </ReaderPageContext>
  )
}
