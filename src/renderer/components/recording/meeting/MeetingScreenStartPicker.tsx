import { SourceSelector } from '@renderer/components/screen-source/SourceSelector'
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useMeetingScreenStore } from '@renderer/meeting/screen/start-store'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { useEffect } from 'react'
import { startScreenWords } from './start-words'

/** Asks a start that does not know which screen or window to record. */
export function MeetingScreenStartPicker() {
  const { t } = useT(startScreenWords)
  const { startPickOpen, answerStartPick } = useMeetingScreenStore()
  const { selectedSource, setSelectedSource } = useScreenRecordingStore()
  useEffect(() => () => answerStartPick('cancel'), [answerStartPick])

  function pick(source: ScreenCaptureSource) {
    setSelectedSource(source)
    answerStartPick('picked')
  }

  return (
    <SourceSelector
      isOpen={startPickOpen}
      selectedSourceId={selectedSource?.id}
      onSelect={pick}
      onClose={() => answerStartPick('cancel')}
      footer={
        <div className="flex flex-wrap items-center justify-between gap-3">
          <p className="text-small text-tx2">{t('startScreenPickHint')}</p>
          <Button onClick={() => answerStartPick('without-video')}>{t('startScreenWithoutVideo')}</Button>
        </div>
      }
    />
  )
}
