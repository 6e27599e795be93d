import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { dismissSilence, SOUND_SOURCES, useSilenceStore } from '@renderer/meeting/capture/silence-watch'
import { MicOff, VolumeX } from 'lucide-react'
import { useShallow } from 'zustand/react/shallow'
import { windowWords } from '../words'

const LOOKS = {
  mic: { icon: MicOff, words: 'meetingSilenceMic' },
  system: { icon: VolumeX, words: 'meetingSilenceSystem' },
} as const

/** Warns of a source that has never made a sound. */
export function AudioSilenceBanner() {
  const { t } = useT(windowWords)
  const silent = useSilenceStore(useShallow((state) => SOUND_SOURCES.filter((source) => state[source].warning)))
  return silent.map((source) => (
    <NotificationBanner
      key={source}
      intent="warning"
      icon={LOOKS[source].icon}
      title={t(`${LOOKS[source].words}Title`)}
      body={t(`${LOOKS[source].words}Body`)}
      onDismiss={() => dismissSilence(source)}
    />
  ))
}
