import { WhatLeaves } from '@renderer/components/local-mode/WhatLeaves'
import { SourceSelector } from '@renderer/components/screen-source/SourceSelector'
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { screenRecording, useScreenStartStore } from '@renderer/lib/screen/session/screen-recording'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { useRef, useState } from 'react'
import { RecentSessions } from './RecentSessions'
import { ScreenEngineChoice, useScreenEngine } from './ScreenEngineChoice'
import { ScreenOptions } from './ScreenOptions'
import { StartSource } from './StartSource'
import { UnsavedRecordingDialog } from './UnsavedRecordingDialog'
import { screenTabWords } from './words'

/** What to record and how, before the recording. */
export function ScreenSetup() {
  const { t } = useT(screenTabWords)
  const { selectedSource, setSelectedSource, audioConfig } = useScreenRecordingStore()
  const { engine } = useScreenEngine()
  const isStarting = useScreenStartStore((start) => start.isStarting)
  const [question, setQuestion] = useState<'none' | 'source' | 'unsaved'>('none')
  const recordButton = useRef<HTMLButtonElement>(null)
  const { microphone, systemAudio } = audioConfig
  const sound = microphone && systemAudio ? 'both' : microphone ? 'microphone' : systemAudio ? 'system' : 'none'

  async function record() {
    const outcome = await screenRecording.start()
    if (outcome === 'no-source') setQuestion('source')
    if (outcome === 'unsaved') setQuestion('unsaved')
  }

  function select(source: ScreenCaptureSource) {
    setSelectedSource(source)
    setQuestion('none')
    // Enter then records it.
    requestAnimationFrame(() => recordButton.current?.focus())
  }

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
