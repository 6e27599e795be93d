import { BannerCard } from '@renderer/components/help/SectionHelp'
import { recordHelp } from '@renderer/components/help/sections'
import { OfflineSetupModal } from '@renderer/components/local-mode/OfflineSetupModal'
import { WhatLeaves } from '@renderer/components/local-mode/WhatLeaves'
import { LocalBackupStalledBanner, ReconnectingBanner } from '@renderer/components/meeting/live/banners/CaptureBanners'
import { LiveLanguageSelect } from '@renderer/components/recording/meeting/LiveLanguageSelect'
import { NotReadyDialog } from '@renderer/components/recording/meeting/NotReadyDialog'
import { StartProblemBanner } from '@renderer/components/recording/meeting/StartBanners'
import { startScreenWords } from '@renderer/components/recording/meeting/start-words'
import { useLocalEnginePrewarm } from '@renderer/components/recording/meeting/use-local-engine-prewarm'
import { Option, RecordingOptions } from '@renderer/components/recording/RecordingOptions'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { formatDurationSec } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { useLiveEngineDecision } from '@renderer/lib/local-mode/live-engine'
import { type StartEngine, useStartEngine } from '@renderer/lib/local-mode/start-engine'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { describePendingWords } from '@renderer/lib/transcript/untranscribed-stretch'
import { useLiveLanguageStore } from '@renderer/meeting/start/live-language'
import {
  getLiveRecorder,
  startLiveRecording,
  stopLiveRecording,
  useLiveRecordingStore,
} from '@renderer/meeting/start/live-recording'
import { useStartScreenStore } from '@renderer/meeting/start/start-screen-store'
import { setLiveCommandHandler } from '@renderer/meeting/state/live-commands'
import { isCapturingStatus } from '@renderer/meeting/state/live-managers'
import { sortedByStart } from '@shared/time/spans'
import { Laptop, Mic, Pause, Play } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Link } from 'react-router'
import { useShallow } from 'zustand/shallow'
import { recordWords } from './words'

const STATUS_DISPLAY = {
  idle: { text: 'recordStatusIdle', tone: 'bg-tx3' },
  connecting: { text: 'recordStatusConnecting', tone: 'bg-warn' },
  recording: { text: 'recordStatusRecording', tone: 'bg-rec' },
  paused: { text: 'recordStatusPaused', tone: 'bg-warn' },
  processing: { text: 'recordStatusProcessing', tone: 'bg-warn' },
  complete: { text: 'recordStatusComplete', tone: 'bg-ok' },
  error: { text: 'recordStatusError', tone: 'bg-bad' },
} as const

/** A live recording: the microphone's words, without the notes of a meeting. */
export function LiveView() {
  const status = useLiveRecordingStore(({ capture }) => capture.status)
  const isCapturing = isCapturingStatus(status)
  return (
    <div className="flex flex-col gap-5">
      {isCapturing && <LiveWarnings />}
      {isCapturing ? <RunningControls /> : <StartControls isSaving={status === 'processing'} />}
      <LiveStatus />
      <LiveText />
      {!isCapturing && (
        <>
          <LiveOptions />
          <BannerCard {...recordHelp} content={recordHelp.banner} className="mb-0" />
        </>
      )}
    </div>
  )
}

function StartControls({ isSaving }: { isSaving: boolean }) {
  const { t } = useT(recordWords)
  const navigate = useGoTo()
  const { engine, localOffered, pick } = useStartEngine()
  const decision = useLiveEngineDecision(useLiveLanguageStore((live) => live.language))
  const isStarting = useStartScreenStore((screen) => screen.isStarting)
  const [isSetupOpen, setSetupOpen] = useState(false)
  const isLocal = engine === 'local'
  useLocalEnginePrewarm(isLocal && !isSaving && decision?.engine === 'local' ? decision.sttModelId : null)
  const start = (once?: StartEngine) => void startLiveRecording({ navigate, engine: once })

  return (
    <>
      <StartProblemBanner canUseLocal={localOffered && decision?.engine === 'local'} onStart={start} />
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <div className="flex flex-wrap gap-2">
          <Button variant="main" size="lg" loading={isStarting || isSaving} onClick={() => start()}>
            <Mic />
            {t('recordLiveStart')}
          </Button>
          {localOffered && (
            <Button
              data-testid="record-live-local-toggle"
              aria-pressed={isLocal}
              title={t(isLocal ? 'recordLocalOnTitle' : 'recordLocalOffTitle')}
              variant={isLocal ? 'soft' : 'outline'}
              size="lg"
              onClick={() => pick(isLocal ? 'cloud' : 'local')}
            >
              <Laptop />
              {t(isLocal ? 'recordLocalOn' : 'recordUseLocal')}
            </Button>
          )}
        </div>
        <p className="text-small text-tx2">{t('recordCardLiveSubtitle')}</p>
      </div>
      <WhatLeaves start="meeting" engine={engine} />
      <NotReadyDialog onStartOnCloud={() => start('cloud')} onSetUp={() => setSetupOpen(true)} />
      <OfflineSetupModal open={isSetupOpen} onOpenChange={setSetupOpen} />
    </>
  )
}

function LiveOptions() {
  const { t } = useT(startScreenWords)
  const { engine } = useStartEngine()
  return (
    <RecordingOptions title={t('startOptions')}>
      <Option label={t('startLanguageLabel')}>
        <LiveLanguageSelect isForCloud={engine !== 'local'} />
      </Option>
    </RecordingOptions>
  )
}

function RunningControls() {
  const { t } = useT(recordWords)
  const status = useLiveRecordingStore(({ capture }) => capture.status)
  const isPaused = status === 'paused'
  useEffect(() => setLiveCommandHandler((command) => command === 'stop' && void stopLiveRecording()), [])
  return (
    <div className="flex gap-2">
      <Button autoFocus variant="stop" onClick={stopLiveRecording}>
        {t('recordLiveStop')}
      </Button>
      <Button disabled={status === 'connecting'} onClick={() => getLiveRecorder()[isPaused ? 'resume' : 'pause']()}>
        {isPaused ? <Play /> : <Pause />}
        {t(isPaused ? 'recordLiveResume' : 'recordLivePause')}
      </Button>
    </div>
  )
}

function LiveStatus() {
  const { t } = useT(recordWords)
  const { status, duration, error, savedId } = useLiveRecordingStore(
    useShallow(({ capture: { status, duration, error }, savedId }) => ({ status, duration, error, savedId })),
  )
  const { text, tone } = STATUS_DISPLAY[status]
  return (
    <div className="flex flex-wrap items-center gap-x-3">
      <span aria-hidden className={cn('size-2 rounded-round', tone)} />
      <span role="status" className="font-label">
        {t(text)} {status === 'error' && error}
      </span>
      {duration > 0 && <span className="text-tx2 tabular-nums">{formatDurationSec(duration)}</span>}
      {savedId && (
        <Button asChild variant="link">
          <Link to={recordingHref(savedId)}>{t('recordLiveOpen')}</Link>
        </Button>
      )}
    </div>
  )
}

function LiveText() {
  const { segments, settled, tentative } = useLiveRecordingStore(
    useShallow(({ capture: { segments, partialFinalText, partialUnfinalText } }) => ({
      segments,
      settled: partialFinalText,
      tentative: partialUnfinalText,
    })),
  )
  // Nobody tells this page when they have come, so it never says that they are being transcribed right now.
  const lines = sortedByStart(segments).map(({ text }) => describePendingWords(text, true) ?? text)
  return (
    <p dir="auto" data-live-text className="wrap-anywhere max-w-195 text-read">
      {lines.join(' ')} <span className="text-tx2">{settled}</span> <span className="text-tx3">{tentative}</span>
    </p>
  )
}

/** What may wait until somebody looks here. `LiveRecordingStrips` tells the rest on every page. */
function LiveWarnings() {
  const capture = useLiveRecordingStore((live) => live.capture)
  return (
    <>
      <LocalBackupStalledBanner visible={capture.localBackupStalled} />
      <ReconnectingBanner
        visible={capture.isReconnecting}
        attempt={capture.reconnectAttempt}
        isStored={!capture.localBackupStalled}
      />
    </>
  )
}
