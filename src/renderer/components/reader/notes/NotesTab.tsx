import { EnhancedNotesEditor } from '@renderer/components/notes/editors'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useReaderPage } from '@renderer/lib/reader/page'
import { useState } from 'react'
import { useAfterStopData } from '../processing/use-after-stop'
import { readerWords } from '../words'
import { NotesProblem, NotesStatus } from './NotesStatus'
import { useRecordingNotes } from './use-recording-notes'

type NotesView = 'enhanced' | 'own'

/** The person's own notes, and what a model made of them. */
export function NotesTab({ recording: { detail } }: { recording: OpenRecording }) {
  const { t } = useT(readerWords)
  const { showMoment } = useReaderPage()
  const { entry } = useAfterStopData(detail)
  const { notes, hasFailed, reload, saveEnhanced } = useRecordingNotes(detail)
  const [picked, pick] = useState<NotesView>()
  const view = picked ?? (notes?.enhanced.trim() ? 'enhanced' : 'own')

  return (
    <div className="flex flex-col gap-4">
      {notes?.enhanced.trim() && notes.own.trim() && (
        <SegmentedControl<NotesView> aria-label={t('readerOverview')} value={view} onValueChange={pick}>
          <Segment value="enhanced">{t('readerAiNotes')}</Segment>
          <Segment value="own">{t('readerOwnNotes')}</Segment>
        </SegmentedControl>
      )}
      {notes && view === 'enhanced' && (
        <EnhancedNotesEditor content={notes.enhanced} onSave={saveEnhanced} onTimestampClick={showMoment} />
      )}
      {notes && view === 'own' && (
        <EnhancedNotesEditor content={notes.own} readOnly label={t('readerOwnNotes')} onTimestampClick={showMoment} />
      )}
      {entry && !notes?.enhanced && <NotesStatus entry={entry} />}
      {hasFailed && detail.hasNotes && <NotesProblem text={t('readerNotesUnread')} onRetry={reload} />}
    </div>
  )
}
