import type { ScreenPicture } from '@bridge/namespaces/meeting'
import type { NotesEditorHandle, ScreenshotActions } from '@renderer/components/notes/contract'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { useMeetingScreenLive } from '@renderer/meeting/screen/live-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { Milliseconds } from '@shared/time/durations'
import { type ReactNode, useState } from 'react'
import { create } from 'zustand'
import { insertScreenshot } from '../../live/notes-insertions'
import { windowWords } from '../words'
import { ScreenCaptureModal } from './ScreenCaptureModal'

/** An editor's two screenshot buttons: the whole picture at once, or a part of it. */
export function useScreenshots(editor: NotesEditorHandle | null): { actions: ScreenshotActions; modal: ReactNode } {
  const [toCrop, setToCrop] = useState<ScreenPicture | null>(null)
  const insert = (dataUrl: string, askedAt?: Milliseconds) =>
    insertScreenshot(editor, dataUrl, useMeetingStore.getState().duration, askedAt)
  const displayToggle = useDisplayToggle()
  return {
    actions: {
      onScreenshot: () => captureScreen(({ dataUrl }, askedAt) => insert(dataUrl, askedAt)),
      onCrop: () => captureScreen(setToCrop),
      ...displayToggle,
    },
    // It opens after the capture, or it would be in the picture itself.
    modal: toCrop && <ScreenCaptureModal picture={toCrop} onCapture={insert} onClose={() => setToCrop(null)} />,
  }
}

/** The main process keeps the choice for the whole run, so it outlives an editor here too. */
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
async function captureScreen(onPicture: (picture: ScreenPicture, askedAt: Milliseconds) => void): Promise<void> {
  const askedAt = performance.now()
  const { live, source } = useMeetingScreenLive.getState()
  const picture = await desktop.meeting
    .captureScreen(live ? source?.id : undefined)
    .catch(logFailure('[Meeting] capture-screen failed:'))
  if (picture) onPicture(picture, askedAt)
  else notify('error', getT(windowWords).t('screenshotFailed'))
}
