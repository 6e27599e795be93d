import { Button } from '@renderer/components/ui/Button'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { useFastModeSetting } from '@renderer/lib/local-mode/speed'
import { useDesktopSetting } from '@renderer/lib/settings'
import { readySpeakerPair, SPEAKER_EMBEDDING_SETTING_KEY } from '@shared/speakers/speaker-models'
import { FileAudio, Mic } from 'lucide-react'
import { SamplePlayButton } from './SamplePlayButton'
import { startTest, type TestStatus, useOfflineTranscribeStore } from './slots'
import { TestResult } from './TestResult'
import { MAX_RECORDING_SECONDS, useTestRecording } from './use-test-recording'
import { tryWords } from './words'

const isBusy = ({ kind }: TestStatus) => kind !== 'idle' && kind !== 'ok' && kind !== 'err'

/** The three ways to start a test, and the result of the last one. */
export function TestRunner({ sttModelId }: { sttModelId: string }) {
  const { t } = useT(tryWords)
  const slots = useOfflineTranscribeStore()
  const { fastMode } = useFastModeSetting()
  const speakerModel = useDesktopSetting(SPEAKER_EMBEDDING_SETTING_KEY)
  const { elapsed, startRecording, stopRecording } = useTestRecording(sttModelId)
  const isRecording = elapsed !== null

  function runSample() {
    void startTest('test', () => desktop.offline.hub.transcribeOfflineTabTest({ sttModelId }))
  }

  function pickFile() {
    const { states } = useModelStatesStore.getState()
    const pair = readySpeakerPair((id) => states[id]?.state === 'ready', speakerModel)
    const speakers = pair.diarizationModelId && pair.embeddingModelId ? pair : {}
    void startTest('pickFile', () =>
      desktop.offline.hub.transcribeOfflineTabPickFile({ sttModelId, fastMode, ...speakers }),
    )
  }

  return (
    <>
      <div className="flex flex-wrap gap-2">
        <Button
          data-local-try-sample
          variant="main"
          loading={isBusy(slots.test)}
          disabled={isRecording}
          onClick={runSample}
        >
          {t('localTrySample')}
        </Button>
        <SamplePlayButton />
        <span className="flex-1" />
        <div className="flex flex-wrap gap-2">
          <Button data-local-try-file loading={isBusy(slots.pickFile)} disabled={isRecording} onClick={pickFile}>
            <FileAudio />
            {t('localTryFile')}
          </Button>
          {isRecording ? (
            <Button data-local-try-stop variant="stop" className="tabular-nums" onClick={stopRecording}>
              {t('localTryStop', { elapsed, limit: MAX_RECORDING_SECONDS })}
            </Button>
          ) : (
            <Button data-local-try-record loading={isBusy(slots.record)} onClick={startRecording}>
              <Mic />
              {t('localTryRecord')}
            </Button>
          )}
        </div>
      </div>
      <TestResult isRecording={isRecording} />
    </>
  )
}
