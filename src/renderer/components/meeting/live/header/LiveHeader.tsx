import { Spinner } from '@renderer/components/ui/Spinner'
import { useT } from '@renderer/lib/i18n'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Mic, Volume2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { liveWords } from '../words'
import { LiveLevelMeter } from './LiveLevelMeter'
import { RecordingClock } from './LiveTimer'
import { useSpeakingLine } from './speaking-line'
import { useStartPhaseLine } from './start-phase-line'

/** Timer, levels and Stop share one row at every width. Each part follows the store itself, and redraws alone. */
export function LiveHeader({ title, controls }: { title: ReactNode; controls: ReactNode }) {
  const isPaused = useMeetingStore((meeting) => meeting.status === 'paused')
  const isStarting = useMeetingStore((meeting) => meeting.awaitingCapture)
  return (
    <header className="flex flex-wrap items-center @4xl:gap-x-6 @xl:gap-x-4 gap-x-2.5 gap-y-1">
      <div className="@max-2xl:me-auto flex items-center @4xl:gap-3.5 gap-2">
        <Timer isPaused={isPaused || isStarting} />
      </div>
      <div className="@max-2xl:order-last @max-2xl:flex min-w-0 flex-1 @max-2xl:basis-full flex-wrap items-center justify-between gap-x-4">
        <div className="flex min-w-0 flex-1 basis-40 font-strong text-head">{title}</div>
        {isStarting ? <StartLine /> : <SpeakingLine isPaused={isPaused} />}
      </div>
      <Meters />
      {controls}
    </header>
  )
}

function Timer({ isPaused }: { isPaused: boolean }) {
  const seconds = useMeetingStore((meeting) => meeting.duration)
  return <RecordingClock seconds={seconds} paused={isPaused} className="@4xl:text-clock @xl:text-[2rem]/9 text-title" />
}

function Meters() {
  const { t } = useT(liveWords)
  const micLevel = useMeetingStore((meeting) => meeting.micLevel)
  const systemLevel = useMeetingStore((meeting) => meeting.systemLevel)
  const hasSystem = useMeetingStore((meeting) => meeting.source === 'both')
  return (
    <div className="flex @4xl:flex-row flex-col gap-x-4 gap-y-0.5">
      <LiveLevelMeter level={micLevel} label={t('liveMicLevel')} icon={Mic} />
      {hasSystem && <LiveLevelMeter level={systemLevel} label={t('liveSystemLevel')} icon={Volume2} />}
    </div>
  )
}

function StartLine() {
  return (
    <p role="status" className="flex items-start gap-2 text-tx2">
      <Spinner className="mt-0.75 size-3.5" />
      {useStartPhaseLine(true)}
    </p>
  )
}

function SpeakingLine({ isPaused }: { isPaused: boolean }) {
  const { line, tint } = useSpeakingLine(isPaused)
  return (
    <p className="flex items-center gap-2 text-tx2">
      {tint && <span className="size-2 shrink-0 rounded-round" style={{ background: tint }} />}
      <span className="truncate">{line}</span>
    </p>
  )
}
