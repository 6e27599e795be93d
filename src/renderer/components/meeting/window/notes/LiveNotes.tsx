import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { MeetingNotesEditor } from '@renderer/components/notes/editors'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getEditedNotes, setMeetingNotes } from '@renderer/meeting/state/notes'
import type { Seconds } from '@shared/time/durations'
import { useState } from 'react'
import { LiveAssist } from '../../assist/live/LiveAssist'
import { enhanceSelection } from './enhance-selection'
import { useScreenshots } from './use-screenshots'

interface LiveNotesProps {
  editor: NotesEditorHandle | null
  onReady(editor: NotesEditorHandle | null): void
  onTimestampClick(time: Seconds): void
}

export function LiveNotes({ editor, onReady, onTimestampClick }: LiveNotesProps) {
  const [meetingSessionId] = useState(() => useMeetingStore.getState().meetingSessionId ?? '')
  const screenshots = useScreenshots(editor)
  return (
    <div className="flex min-h-0 flex-1 flex-col [container-type:size]">
      <MeetingNotesEditor
        lineTimesOn
        className="min-h-0 flex-1"
        meetingSessionId={meetingSessionId}
        initialContent={getEditedNotes()}
        onChange={setMeetingNotes}
        onReady={onReady}
        onTimestampClick={onTimestampClick}
        onEnhanceSelection={enhanceSelection}
        {...screenshots.actions}
      />
      {/* Where there is little room, the notes get it. */}
      <LiveAssist
        editor={editor}
        className="max-h-1/2 overflow-y-auto ps-5.5 pe-3 pt-1 pb-2 [@container(height<14rem)]:hidden"
      />
      {screenshots.modal}
    </div>
  )
}
