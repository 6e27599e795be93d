import { EnhancedNotesEditor } from '@renderer/components/notes/editors'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useReaderPage } from '@renderer/lib/reader/page'
import { writeUpIsStale } from '@shared/notes/own-notes'
import { useState } from 'react'
import { useAfterStopData } from '../processing/use-after-stop'
import { useNotesRuns } from './ai-notes-runs'
import { NotesProblem, NotesStatus } from './NotesStatus'
import { OwnNotes } from './OwnNotes'
import { type RecordingNotes, saveEnhanced, useRecordingNotes } from './use-recording-notes'
import { WriteAiNotes } from './WriteAiNotes'
import { readerNotesWords } from './words'

type NotesView = 'enhanced' | 'own'

/** The person's own notes, and what a model made of them. */
export function NotesTab({ recording }: { recording: OpenRecording }) {
  const { notes, hasFailed, reload } = useRecordingNotes(recording)
  const { t } = useT(readerNotesWords)
  if (notes) return <Notes recording={recording} notes={notes} />
  return hasFailed && <NotesProblem text={t('readerNotesUnread')} onRetry={reload} />
}

function Notes({ recording, notes }: { recording: OpenRecording; notes: RecordingNotes }) {
  const { t } = useT(readerNotesWords)
  const { entry } = useAfterStopData(recording.detail)
  const run = useNotesRuns(({ runs }) => runs[recording.id])
  const [picked, pick] = useState<NotesView>()
  const [hasEditedOwn, setEditedOwn] = useState(false)
  const hasEnhanced = notes.enhanced.trim() !== ''
  const canWrite = recording.savesTo !== null
  const view = hasEnhanced ? (picked ?? 'enhanced') : 'own'
  const isStale = hasEnhanced && canWrite && (hasEditedOwn || writeUpIsStale(notes.own, notes.enhanced))

  if (!canWrite && !hasEnhanced && !notes.own.trim()) return <EmptyState title={t('readerNotesNone')} />
  return (
    <div className="flex flex-col gap-5">
      {hasEnhanced && (
        <SegmentedControl<NotesView>
          aria-label={t('readerNotesViews')}
          value={view}
          onValueChange={pick}
          className="self-start"
        >
          <Segment value="enhanced">{t('readerAiNotes')}</Segment>
          <Segment value="own">{t('readerOwnNotes')}</Segment>
        </SegmentedControl>
      )}
      {view === 'enhanced' ? (
        <AiNotes recording={recording} notes={notes} />
      ) : (
        <OwnNotes recording={recording} notes={notes} onEdited={() => setEditedOwn(true)} />
      )}
      {entry && !hasEnhanced && !run && <NotesStatus entry={entry} />}
      {canWrite && (view === 'enhanced' || !hasEnhanced) && (
        <WriteAiNotes
          recording={recording}
          notes={notes}
          isStale={isStale}
          onWritten={() => {
            setEditedOwn(false)
            pick('enhanced')
          }}
        />
      )}
    </div>
  )
}

function AiNotes({ recording: { id, savesTo }, notes }: { recording: OpenRecording; notes: RecordingNotes }) {
  const { showMoment } = useReaderPage()
  return (
    <EnhancedNotesEditor
      content={notes.enhanced}
      readOnly={savesTo === null}
      onSave={savesTo ? (markdown, claimedIds) => saveEnhanced(id, markdown, claimedIds) : undefined}
      onTimestampClick={showMoment}
    />
  )
}
