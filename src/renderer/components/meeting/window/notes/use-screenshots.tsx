import type { ScreenPicture } from '@bridge/namespaces/meeting'
import type { NotesEditorHandle, ScreenshotActions } from '@renderer/components/notes/contract'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useMeetingScreenLive } from '@renderer/meeting/screen/live-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { type ReactNode, useState } from 'react'
import { create } from 'zustand'
import { insertScreenshot } from '../../live/notes-insertions'
import { windowWords } from '../words'
import { ScreenCaptureModal } from './ScreenCaptureModal'

interface MeetingPicture extends ScreenPicture {
  /** In the meeting, when the button was pressed: choosing a part may take a while. */
  time: Seconds
}

/** An editor's two screenshot buttons: the whole picture at once, or a part of it. */
export function useScreenshots(editor: NotesEditorHandle | null): { actions: ScreenshotActions; modal: ReactNode } {
  const [toCrop, setToCrop] = useState<MeetingPicture | null>(null)
  const displayToggle = useDisplayToggle()
  return {
    actions: {
      onScreenshot: () =>
        captureScreen(({ dataUrl, time }, askedAt) => insertScreenshot(editor, dataUrl, time, askedAt)),
      onCrop: () => captureScreen(setToCrop),
      ...displayToggle,
    },
    // It opens after the capture, or it would be in the picture itself.
    modal: toCrop && (
      <ScreenCaptureModal
        picture={toCrop}
        onCapture={(dataUrl) => insertScreenshot(editor, dataUrl, toCrop.time)}
        onClose={() => setToCrop(null)}
      />
    ),
  }
}

/** The main process keeps the choice for as long as this page is loaded, so it outlives an editor here too. */
const useChosenDisplay = create(() => ({ index: 0 }))

/** Only on a computer with several displays, and while no video says which one the pictures show. */
function useDisplayToggle(): ScreenshotActions {
  const { index } = useChosenDisplay()
  const hasVideo = useMeetingScreenLive(({ live }) => live !== null)
  if (hasVideo || !('isExtended' in screen && screen.isExtended)) return {}
  return {
    screenshotDisplayIndex: index,
    onToggleScreenshotDisplay: () =>
      chooseDisplay(index + 1).catch(logFailure('[Meeting] could not choose the display:')),
  }
}

/** After the last display comes the first. */
async function chooseDisplay(index: number): Promise<void> {
  const { displayCount } = await desktop.meeting.setCaptureDisplay(index)
  if (index < displayCount) useChosenDisplay.setState({ index })
  else await chooseDisplay(0)
}

/** Of what the meeting's video records, else of a whole display. */
async function captureScreen(onPicture: (picture: MeetingPicture, askedAt: Milliseconds) => void): Promise<void> {
  const askedAt = performance.now()
  const time = useMeetingStore.getState().duration
  const { live, source } = useMeetingScreenLive.getState()
  const picture = await desktop.meeting
    .captureScreen(live ? source?.id : undefined)
    .catch(logFailure('[Meeting] capture-screen failed:'))
  if (picture) onPicture({ ...picture, time }, askedAt)
  else notify('error', getT(windowWords).t('screenshotFailed'))
}
