import { useT } from '@renderer/lib/i18n'
import type { StartPhase } from '@renderer/lib/live/capture-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { joinSentences } from '@shared/text/sentences'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { useEffect, useState } from 'react'
import { liveWords } from '../words'

export const START_PHASE_SLOW_MS = 6 * SECOND

const LINE_KEYS = {
  microphone: 'meetingStartPhaseMic',
  system: 'meetingStartPhaseSystem',
  'microphone-and-system': 'meetingStartPhaseMicAndSystem',
  model: 'meetingStartPhaseModel',
  connecting: 'meetingStartPhaseConnecting',
} as const

function startPhaseLineKeys(step: StartPhase | undefined, slow: boolean) {
  // The first load after an install is the long one, and has a line of its own.
  if (step === 'model' && slow) return { key: 'meetingStartPhaseModelSlow', stillWorking: false } as const
  return { key: step ? LINE_KEYS[step] : 'meetingStartPhasePreparing', stillWorking: slow } as const
}

/** Names the step that the start is at. */
export function useStartPhaseLine(waiting: boolean): string {
  const { t } = useT(liveWords)
  const step = useMeetingStore((meeting) => meeting.startPhase)
  const since = useMeetingStore((meeting) => (waiting ? meeting.startPhaseSinceMs : null))
  const [slowSince, setSlowSince] = useState<Milliseconds | null>(null)

  useEffect(() => {
    if (since === null) return
    const timer = setTimeout(() => setSlowSince(since), since + START_PHASE_SLOW_MS - Date.now())
    return () => clearTimeout(timer)
  }, [since])

  const { key, stillWorking } = startPhaseLineKeys(step, since !== null && since === slowSince)
  return joinSentences(t(key), stillWorking && t('meetingStartPhaseStillWorking'))
}
