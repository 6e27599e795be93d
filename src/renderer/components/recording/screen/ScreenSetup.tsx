/*
 * Prepares a screen recording: the person picks a source, an engine and options, then starts.
 * Starting can be answered with a question instead, either which source to record or what to do
 * with the last recording, and one state value decides which dialog is open. The answers lead back
 * to the same start: a picked source puts the focus on the record button, and letting go of the
 * last recording calls record again. The choices themselves are kept in shared stores, so the
 * dialogs and the cards read the same source and session.
 */
import { BannerCard } from '@renderer/components/help/SectionHelp'
import { recordHelp } from '@renderer/components/help/sections'
import { WhatLeaves } from '@renderer/components/local-mode/WhatLeaves'
import { isWindowSource, SourcePicture } from '@renderer/components/screen-source/SourcePicture'
import { SourceSelector } from '@renderer/components/screen-source/SourceSelector'
import { Button } from '@renderer/components/ui/Button'
import { DialogClose } from '@renderer/components/ui/Dialog'
import { QuestionDialog } from '@renderer/components/ui/QuestionDialog'
import { useT } from '@renderer/lib/i18n'
import { screenEditorHref } from '@renderer/lib/navigation/open-recording'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import {
  forgetFinishedSession,
  screenRecording,
  useScreenStartStore,
} from '@renderer/lib/screen/session/screen-recording'
import { meetingVideoLinkOfScreen } from '@renderer/meeting/screen/links'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { AppWindow } from 'lucide-react'
import { useRef, useState } from 'react'
import { DiscardRecordingDialog } from './DiscardRecordingDialog'
import { RecentSessions } from './RecentSessions'
import { ScreenEngineChoice, useScreenEngine } from './ScreenEngineChoice'
import { ScreenOptions } from './ScreenOptions'
import { screenTabWords } from './words'

/** What to record and how, before the recording. */
export function ScreenSetup() {
  const { t } = useT(screenTabWords)
  const { selectedSource, setSelectedSource, audioConfig } = useScreenRecordingStore()
  const { engine } = useScreenEngine()
  const isStarting = useScreenStartStore((start) => start.isStarting)
  // One value for both dialogs, so they cannot be open at the same time.
  const [question, setQuestion] = useState<'none' | 'source' | 'unsaved'>('none')
  const recordButton = useRef<HTMLButtonElement>(null)
  const { microphone, systemAudio } = audioConfig
  // Turns two switches into one word for the hint. Microphone on and system sound off gives
  // 'microphone'; both off gives 'none'.
  const sound = microphone && systemAudio ? 'both' : microphone ? 'microphone' : systemAudio ? 'system' : 'none'

  // Also runs from the dialog about the unsaved recording, right after that one has let go of the
  // session.
  async function record() {
    // Read from the store at the time of the call, not from the last render, because the dialog
    // may have changed the session a moment before. A session that belongs to a meeting is let go
    // first, so that it does not count as unsaved when start is asked.
    const { session } = useScreenRecordingStore.getState()
    // A meeting's video was open in the editor. The meeting has it.
    if (session && meetingVideoLinkOfScreen(session.sessionId)) forgetFinishedSession()
    // Only these two outcomes need an answer from the person. With any other the dialogs stay as
    // they are.
    const outcome = await screenRecording.start()
    if (outcome === 'no-source') setQuestion('source')
    if (outcome === 'unsaved') setQuestion('unsaved')
  }

  // Choosing does not start the recording. The focus waits for the next animation frame, because
  // the picker is still open while this handler runs and has yet to close.
  function select(source: ScreenCaptureSource) {
    setSelectedSource(source)
    setQuestion('none')
    // Enter then records it.
    requestAnimationFrame(() => recordButton.current?.focus())
  }

  // The button for changing the source opens the same picker that a start without a source opens.
  // Closing either dialog only resets the question and starts nothing.
  return (
    <div className="@container flex flex-col gap-7">
      <div className="flex flex-col gap-5">
        <StartSource onChange={() => setQuestion('source')} />
        <div className="flex flex-col gap-3">
          <ScreenEngineChoice />
          <WhatLeaves start="screen" engine={engine} />
        </div>
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
          <Button ref={recordButton} variant="main" size="lg" loading={isStarting} onClick={record}>
            <span className="size-2.5 rounded-round bg-current" />
            {t('screenRecord')}
          </Button>
          <p className="min-w-0 flex-1 basis-48 text-pretty text-small text-tx2">{t('screenRecordHint', { sound })}</p>
        </div>
      </div>
      <ScreenOptions />
      <BannerCard {...recordHelp} content={recordHelp.banner} className="mb-0" />
      <RecentSessions />
      <SourceSelector
        isOpen={question === 'source'}
        selectedSourceId={selectedSource?.id}
        onSelect={select}
        onClose={() => setQuestion('none')}
      />
      <UnsavedRecordingDialog open={question === 'unsaved'} onClose={() => setQuestion('none')} onRecord={record} />
    </div>
  )
}

/** What will be recorded, in a picture and in words. */
function StartSource({ onChange }: { onChange(): void }) {
  // Shows the source but does not change it: both buttons call onChange, and the picker belongs to
  // the parent.
  const { t } = useT(screenTabWords)
  const source = useScreenRecordingStore((recording) => recording.selectedSource)
  // Without a source the whole card is the button, so the first choice has a large target.
  if (!source) {
    return (
      <button
        type="button"
        onClick={onChange}
        className="flex w-full flex-col items-center gap-1 rounded-card border border-line2 border-dashed px-6 py-9 text-center transition hover:border-tx3 hover:bg-hover"
      >
        <AppWindow className="mb-2 size-5.5 text-tx2" />
        <span className="font-strong text-head">{t('screenSourceNone')}</span>
        <span className="text-tx2">{t('screenSourceNoneHint')}</span>
      </button>
    )
  }
  // A long name is cut after two lines, and the title attribute keeps it readable in full. The bdi
  // element stops a name in another writing direction from disturbing the text around it.
  return (
    <div className="flex items-center gap-4">
      <SourcePicture source={source} className="w-56 shrink-0 inset-ring inset-ring-line @max-md:w-32" />
      <div className="min-w-0 flex-1">
        <p className="text-small text-tx2">{t(isWindowSource(source) ? 'screenSourceWindow' : 'screenSourceScreen')}</p>
        <p className="wrap-anywhere line-clamp-2 font-strong text-head" title={source.name}>
          <bdi>{source.name}</bdi>
        </p>
        <Button size="sm" className="mt-2.5" onClick={onChange}>
          {t('screenSourceChange')}
        </Button>
      </div>
    </div>
  )
}

/**
 * The parent owns `open`, so onClose has to make it false; the dialog cannot close itself.
 */
interface UnsavedRecordingDialogProps {
  open: boolean
  onClose(): void
  /** The last recording is out of the way. */
  onRecord(): void
}

/** Asked before a new recording, as long as the last one was neither sent nor transcribed. */
function UnsavedRecordingDialog({ open, onClose, onRecord }: UnsavedRecordingDialogProps) {
  const { t } = useT(screenTabWords)
  const goTo = useGoTo()
  const session = useScreenRecordingStore((recording) => recording.session)
  // Moves from the question to the confirmation. The parent's `open` stays true meanwhile, so
  // cancelling the confirmation brings the question back.
  const [isDiscarding, setDiscarding] = useState(false)

  // The order matters: the old session must be gone before onRecord asks for a new start, or the
  // same question could come up again.
  function record() {
    forget()
    onRecord()
  }

  // Shared by both ways of giving up the session: recording anew, and a discard that was
  // confirmed.
  function forget() {
    forgetFinishedSession()
    onClose()
  }

  // Opening the editor closes the dialog through DialogClose but keeps the session, since the
  // person still wants it. The confirmation is rendered only with a session, which it needs as a
  // prop.
  return (
    <>
      <QuestionDialog
        open={open && !isDiscarding}
        onOpenChange={onClose}
        title={t('screenUnsavedTitle')}
        description={t('screenUnsavedBody')}
        hideClose={false}
      >
        <Button variant="ghost" className="me-auto" onClick={() => setDiscarding(true)}>
          {t('screenUnsavedDiscard')}
        </Button>
        <DialogClose asChild>
          <Button onClick={() => session && goTo(screenEditorHref(session.sessionId))}>{t('screenUnsavedOpen')}</Button>
        </DialogClose>
        <Button variant="main" onClick={record}>
          {t('screenUnsavedRecord')}
        </Button>
      </QuestionDialog>
      {session && (
        <DiscardRecordingDialog
          session={session}
          open={isDiscarding}
          onOpenChange={setDiscarding}
          onDiscarded={forget}
        />
      )}
    </>
  )
}
