import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { shortcutLabel } from '@renderer/lib/appearance/shortcut-labels'
import { IS_NOTES_PANEL_WINDOW } from '@renderer/lib/navigation/notes-panel'
import { handleStopMenuSelect } from '@renderer/meeting/session/exit-choice'
import type { ExitChoice } from '@renderer/meeting/state/exit'
import { type LivePageCommand, setLiveCommandHandler } from '@renderer/meeting/state/live-commands'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes } from '@renderer/meeting/state/notes'
import type { Seconds } from '@shared/time/durations'
import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import { AskAnythingBar } from '../assist/ask/AskAnythingBar'
import { RelabelNotice } from '../assist/live/RelabelBanner'
import { LiveTranscript } from '../live/feed/LiveTranscript'
import { MeetingLive } from '../live/MeetingLive'
import { insertTurn, writeMarksKeptOffPage } from '../live/notes-insertions'
import { ExitQuestions } from './exit/ExitQuestions'
import { RecordingControls } from './exit/RecordingControls'
import { jumpToMoment } from './jump-to-moment'
import { MeetingTitle } from './MeetingTitle'
import { LiveNotes } from './notes/LiveNotes'
import { TemplateTools } from './notes/TemplateTools'
import { MeetingWarnings } from './notices/MeetingWarnings'
import { PageSwitch } from './PageSwitch'
import { PanelLayout, usePanelTabs } from './PanelLayout'
import { ASK_KEY, useMeetingShortcuts } from './use-meeting-shortcuts'

/** Joins notes, transcript, Ask and controls. It follows nothing that changes while people speak or type. */
export function LiveMeeting({ isNotesPage }: { isNotesPage: boolean }) {
  const [editor, setEditor] = useState<NotesEditorHandle | null>(null)
  const [askRequest, setAskRequest] = useState(0)
  const [menuRequest, setMenuRequest] = useState(0)
  const tabs = usePanelTabs()

  const exit = (choice: ExitChoice) =>
    handleStopMenuSelect(choice, { isSingleStop: !isNotesPage, canDiscard: IS_NOTES_PANEL_WINDOW })
  const showMoment = (time: Seconds) => jumpToMoment(time, () => tabs.show('transcript'))
  const addTurnToNotes = useCallback((turn: TranscriptTurn) => insertTurn(editor, turn), [editor])

  function showAsk(): void {
    tabs.show('ask')
    setAskRequest((count) => count + 1)
  }

  const runCommand = useEffectEvent((command: LivePageCommand) => {
    if (command === 'ask') showAsk()
    else if (command === 'mark') markMoment(editor)
    else if (isNotesPage) setMenuRequest((count) => count + 1)
    else exit('enhance')
  })
  useEffect(() => setLiveCommandHandler((command) => runCommand(command)), [])
  useEffect(() => void (editor && writeMarksKeptOffPage(editor)), [editor])
  useMeetingShortcuts({ onExit: exit, onAsk: showAsk })

  const slots = {
    title: <MeetingTitle />,
    warnings: <MeetingWarnings />,
    transcript: (
      <>
        <RelabelNotice />
        <LiveTranscript onAddToNotes={addTurnToNotes} />
      </>
    ),
    notes: <LiveNotes editor={editor} onReady={setEditor} onTimestampClick={showMoment} />,
    notesTools: (
      <>
        <TemplateTools editor={editor} />
        {!IS_NOTES_PANEL_WINDOW && <PageSwitch isNotesPage={isNotesPage} />}
      </>
    ),
    controls: <RecordingControls hasStopMenu={isNotesPage} onStopMenuSelect={exit} openMenuRequest={menuRequest} />,
    ask: (
      <AskAnythingBar
        variant="live"
        getCurrentNotes={getMeetingNotes}
        onNotesEdited={(markdown) => editor?.setMarkdown(markdown)}
        onInsertToNotes={(markdown) => editor?.insertAtEnd(markdown)}
        onTimestampClick={showMoment}
        focusTrigger={askRequest}
        shortcutHint={shortcutLabel(ASK_KEY)}
      />
    ),
  }
  return (
    <>
      <MeetingLive
        {...slots}
        askRequest={askRequest}
        renderBody={isNotesPage ? (body) => <PanelLayout {...body} tabs={tabs} /> : undefined}
      />
      <ExitQuestions />
    </>
  )
}

function markMoment(editor: NotesEditorHandle | null): void {
  useMeetingStore.getState().addBookmark()
  if (editor) writeMarksKeptOffPage(editor)
}
