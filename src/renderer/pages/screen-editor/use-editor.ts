/** What the person is doing with the recording: the step, the screenshot on view, and the player. */
import type { ScreenEditorStep } from '@renderer/components/recording/editor/ScreenEditorStepper'
import { isFreeKey, playerKeyAction } from '@renderer/lib/media/player-keys'
import { createPlaybackClock } from '@renderer/lib/reader/playback-clock'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import type { Seconds } from '@shared/time/durations'
import { useRef, useState } from 'react'

type ShownStep = Exclude<ScreenEditorStep, 'send'>

export function useEditor(steps: readonly ScreenEditorStep[], onLeave: () => void) {
  const screenshots = useScreenRecordingStore((recording) => recording.screenshots)
  const [chosenStep, setStep] = useState<ShownStep>('preview')
  const step = steps.includes(chosenStep) ? chosenStep : 'preview'
  const [viewedId, setViewedId] = useState<string | null>(null)
  const [isCropping, setCropping] = useState(false)
  const [clock] = useState(createPlaybackClock)
  const video = useRef<HTMLVideoElement>(null)
  const shot = screenshots.find(({ id }) => id === viewedId) ?? screenshots[0]

  function showStep(next: ShownStep) {
    setCropping(false)
    setStep(next)
    if (next === 'screenshots') video.current?.pause()
  }

  function viewScreenshot(id: string) {
    setViewedId(id)
    showStep('screenshots')
  }

  function playPause() {
    if (clock.playing()) video.current?.pause()
    else void video.current?.play().catch(() => {})
  }

  function seek(time: Seconds) {
    if (video.current && Number.isFinite(time)) video.current.currentTime = Math.max(0, time)
  }

  /** One step back at a time: from the crop, the screenshot or the trim to the video, and then out. */
  function goBack() {
    if (isCropping) setCropping(false)
    else if (step !== 'preview') {
      if (step === 'trim') useScreenRecordingStore.getState().setTrimRange(null)
      showStep('preview')
    } else onLeave()
  }

  useWindowEvent('keydown', (event) => {
    if (!isFreeKey(event) || document.fullscreenElement) return
    const action =
      event.key === 'Escape'
        ? goBack
        : playerKeyAction(event, {
            canPlay: () => step !== 'screenshots',
            onPlayPause: playPause,
            onSeekBy: (seconds) => seek((clock.now() ?? 0) + seconds),
          })
    if (!action) return
    event.preventDefault()
    action()
  })

  return { step, showStep, shot, viewScreenshot, isCropping, setCropping, clock, video, playPause, seek }
}
