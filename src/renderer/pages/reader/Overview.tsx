import { EnhancedNotesEditor } from '@renderer/components/notes/editors'
import { Button } from '@renderer/components/ui/Button'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { useT } from '@renderer/lib/i18n'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { showAfterStop } from '@renderer/meeting/after-stop/summary-state'
import type { Seconds } from '@shared/time/durations'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { AfterStopReaderSummary } from './after-stop/AfterStopReaderSummary'
import { useAfterStopData } from './after-stop/use-after-stop'
import { goToHeading, TRANSCRIPT_HEADING } from './go-to-heading'
import { NotesProblem, NotesStatus } from './notes/NotesStatus'
import { useRecordingNotes } from './notes/use-recording-notes'
import { Summary } from './Summary'
import { readerWords } from './words'

const TAB_LABELS = { enhanced: 'readerAiNotes', own: 'readerOwnNotes', summary: 'readerSummary' } as const

interface OverviewProps {
  detail: RecordingDetail
  onTimestampClick(time: Seconds): void
}

/** What stands above the transcript: the summary, and for a meeting with notes a tab for each. */
export function Overview({ detail, onTimestampClick }: OverviewProps) {
  const { t } = useT(readerWords)
  const data = useAfterStopData(detail)
  const { notes, isLoading, hasFailed, reload, saveEnhanced } = useRecordingNotes(detail)
  const linkedTab = useSearchParams()[0].get('tab')
  const [pickedTab, pickTab] = useState<string>()

  const hasSummaryPlace = data.hasSummary || (detail.local ? data.hasTranscript : showAfterStop(data))
  const tabs = [
    ...(notes?.enhanced.trim() || pickedTab === 'enhanced' ? (['enhanced'] as const) : []),
    ...(notes?.own.trim() ? (['own'] as const) : []),
    ...(hasSummaryPlace ? (['summary'] as const) : []),
  ]
  const hasNotes = tabs.some((tab) => tab !== 'summary')
  // Until the person picks a tab, the page moves on to the AI notes when they arrive.
  const activeTab = tabs.find((tab) => tab === (pickedTab ?? linkedTab)) ?? tabs[0]
  const summary = data.hasSummary ? <Summary detail={detail} /> : <AfterStopReaderSummary data={data} />
  const toTranscript = (data.hasSummary || hasNotes) && (
    <Button variant="link" size="sm" onClick={() => goToHeading(TRANSCRIPT_HEADING)}>
      {t('readerToTranscript')}
    </Button>
  )
  const status = (
    <>
      {data.entry && !notes?.enhanced && <NotesStatus entry={data.entry} />}
      {hasFailed && detail.hasNotes && <NotesProblem text={t('readerNotesUnread')} onRetry={reload} />}
    </>
  )

  // A recording of the cloud says beforehand whether it has notes to wait for.
  if (isLoading && (detail.local || detail.hasNotes)) return null
  if (!hasNotes) {
    return (
      <section aria-label={t('readerSummary')} className="mb-8 flex min-w-0 flex-col gap-3 empty:hidden">
        {hasSummaryPlace && (
          <>
            <div className="flex items-baseline justify-between gap-4">
              <h2 className="font-strong text-head">{t('readerSummary')}</h2>
              {toTranscript}
            </div>
            {summary}
          </>
        )}
        {status}
      </section>
    )
  }
  return (
    <Tabs value={activeTab} onValueChange={pickTab} className="mb-8 flex min-w-0 flex-col gap-3">
      <div className="-mt-2 flex flex-wrap items-baseline justify-between gap-x-4 border-line border-b">
        <TabsList aria-label={t('readerOverview')}>
          {tabs.map((tab) => (
            <TabsTrigger key={tab} value={tab} onClick={() => pickTab(tab)}>
              {t(TAB_LABELS[tab])}
            </TabsTrigger>
          ))}
        </TabsList>
        {toTranscript}
      </div>
      <TabsContent value="enhanced" tabIndex={-1} className="-mx-4 outline-none" onFocus={() => pickTab('enhanced')}>
        <EnhancedNotesEditor
          content={notes?.enhanced ?? ''}
          onSave={saveEnhanced}
          onTimestampClick={onTimestampClick}
        />
      </TabsContent>
      <TabsContent value="own">
        <EnhancedNotesEditor
          content={notes?.own ?? ''}
          readOnly
          label={t('readerOwnNotes')}
          onTimestampClick={onTimestampClick}
        />
      </TabsContent>
      <TabsContent value="summary" className="flex flex-col gap-3">
        {summary}
      </TabsContent>
      {status}
    </Tabs>
  )
}
