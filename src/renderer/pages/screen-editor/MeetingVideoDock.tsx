import { MeetingVideoActionBar } from '@renderer/components/recording/editor/MeetingVideoActionBar'
import { editorControlWords } from '@renderer/components/recording/editor/words'
import { DiscardRecordingDialog } from '@renderer/components/recording/screen/DiscardRecordingDialog'
import { getT, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { type EditedSession, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { claimMeetingVideo } from '@renderer/meeting/screen/claims'
import type { MeetingVideoLink } from '@renderer/meeting/screen/links'
import { useEffect, useState } from 'react'
import type { EditorActionState } from './action-state'
import { EditorDock } from './EditorDock'
import { discardMeetingVideo, finishMeetingVideoStep, holdMeetingVideo } from './meeting-video'
import { saveAllScreenshots, saveVideo } from './save-files'
import { screenEditorWords } from './words'

interface MeetingVideoDockProps {
  session: EditedSession
  /** As the page was opened. Null when the meeting has had the video for so long that the link was forgotten. */
  link: MeetingVideoLink | null
  state: EditorActionState
  isTrimming: boolean
  /** Resolves with false when the person wants to go on editing. */
  settleTrim(): Promise<boolean>
  onLeave(): void
}

export function MeetingVideoDock({ session, link, state, isTrimming, ...props }: MeetingVideoDockProps) {
  const { t } = useT(editorControlWords)
  const { sessionId } = session
  const meetingSessionId = link?.meetingSessionId
  const [isDiscarding, setDiscarding] = useState(false)
  const screenshotCount = useScreenRecordingStore(({ screenshots }) => screenshots.length)
  useEffect(() => {
    if (!meetingSessionId) return
    const unclaim = claimMeetingVideo(meetingSessionId)
    holdMeetingVideo(meetingSessionId)
    // However the page is left, the meeting gets its video.
    return () => {
      finishMeetingVideoStep(meetingSessionId)
      unclaim()
    }
  }, [meetingSessionId])

  async function done() {
    if (await props.settleTrim()) props.onLeave()
  }

  async function save() {
    if (await saveVideo(sessionId)) notify('success', t('screenExportSaved'))
  }

  function discard(link: MeetingVideoLink) {
    discardMeetingVideo(link)
    props.onLeave()
  }

  const isAttached = !link || link.state === 'queued' || link.localAttach === 'attached'
  const discardAttached = link ? undefined : () => setDiscarding(true)
  return (
    <EditorDock state={state.kind === 'ready' ? { kind: isAttached ? 'attached-video' : 'meeting-video' } : state}>
      <MeetingVideoActionBar
        engine={link?.engine ?? 'local'}
        busy={isTrimming}
        onSaveLocally={() => save().catch(reportFailure)}
        onSaveScreenshots={screenshotCount > 0 ? () => saveAllScreenshots(sessionId).catch(reportFailure) : undefined}
        onDone={() => void done()}
        onDiscard={isAttached ? discardAttached : () => discard(link)}
      />
      <DiscardRecordingDialog
        title={t('meetingVideoDiscard')}
        session={session}
        open={isDiscarding}
        onOpenChange={setDiscarding}
        onDiscarded={props.onLeave}
      />
    </EditorDock>
  )
}

function reportFailure(error: unknown): void {
  console.error('[ScreenEditor] a file was not saved:', error)
  notify('error', getT(screenEditorWords).t('meetingVideoSaveFailed'))
}
