/** What first steps show over every page: the welcome when somebody asks for it, and once all steps are done, a thank-you. */

import { markOnboardingItem, REPLAY_WELCOME_EVENT, useOnboardingState } from '@renderer/lib/onboarding/record'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { useEffect, useState } from 'react'
import { CelebrationOverlay } from './CelebrationOverlay'
import { WelcomeModal } from './WelcomeModal'

export default function FirstRunOverlays() {
  const [isWelcomeOpen, setWelcomeOpen] = useState(false)
  useWindowEvent(REPLAY_WELCOME_EVENT, () => setWelcomeOpen(true))
  return (
    <>
      <WelcomeModal open={isWelcomeOpen} onComplete={() => setWelcomeOpen(false)} />
      <Celebration />
    </>
  )
}

/** Once for an account, on whichever computer the last step was taken. It never covers a running recording. */
function Celebration() {
  const { record, isAllComplete } = useOnboardingState()
  const isRecording = useScreenRecordingStore(({ globalRecordingMode }) => globalRecordingMode !== 'none')
  const [isVisible, setVisible] = useState(false)
  const isDue = isAllComplete && !record?.checklist.celebrated && !isRecording
  useEffect(() => {
    if (!isDue) return
    setVisible(true)
    void markOnboardingItem('celebrated')
  }, [isDue])
  return <CelebrationOverlay isVisible={isVisible} onDismiss={() => setVisible(false)} />
}
