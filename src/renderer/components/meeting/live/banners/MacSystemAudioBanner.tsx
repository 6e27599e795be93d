/*
 * Warns that the computer's sound is not being recorded while the macOS watch's store says so, and
 * draws nothing otherwise. It keeps no state of its own: closing it calls the watch module's
 * dismiss function.
 */
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { dismissMacSystemAudio, useMacSystemAudioStore } from '@renderer/meeting/capture/mac-system-audio-watch'
import { captureWords } from './words'

export function MacSystemAudioBanner() {
  const { t } = useT(captureWords)
  const isShowing = useMacSystemAudioStore((guard) => guard.showing)
  if (!isShowing) return null
  return (
    <NotificationBanner
      intent="warning"
      title={t('macSystemAudioTitle')}
      body={t('macSystemAudioBody')}
      onDismiss={dismissMacSystemAudio}
    />
  )
}
