/** What a page does when it opens while a recording runs elsewhere, or after one was cut off with its window. */

import type { InterruptedRecordingInfo, MainStatePayload, RecordingKind } from '@bridge/namespaces/recording'
import { desktop, logFailure } from '@renderer/lib/desktop'
import type { Translator } from '@renderer/lib/i18n/translator'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useEffect, useState } from 'react'
import { readLocalCaptureKind, readMainProcessRecording } from './active-meeting'
import type { interruptionWords } from './words'

/** `owner-store-empty`: the page found out by itself, before the main process did. */
export interface Interruption extends Omit<InterruptedRecordingInfo, 'reason'> {
  reason: InterruptedRecordingInfo['reason'] | 'owner-store-empty'
}

type MountReattach =
  | {
      action: 'none'
      reason:
        | 'local-matches-main'
        | 'other-window-owns-non-meeting'
        | 'local-capture-active'
        | 'stale-interruption-superseded'
        | 'no-recording'
    }
  | {
      action: 'focus-owner'
      reason: 'meeting-live-in-another-window'
      meetingSessionId: string | null
      title: string | null
    }
  | {
      action: 'report-interrupted'
      reason: 'owner-store-empty' | 'main-reported'
      interrupted: Interruption
      /** The main process still believes that the recording runs. */
      convertPhantom: boolean
    }

interface MountInput {
  main: MainStatePayload
  localKind: RecordingKind
  now: number
}

export function resolveMountReattach({ main, localKind, now }: MountInput): MountReattach {
  const { kind, isOwner, interrupted, sessionId, meetingSessionId, startedAt, title } = main
  if (kind === 'none') {
    if (!interrupted) return { action: 'none', reason: 'no-recording' }
    if (localKind !== 'none') return { action: 'none', reason: 'stale-interruption-superseded' }
    return { action: 'report-interrupted', reason: 'main-reported', interrupted, convertPhantom: false }
  }
  if (isOwner) {
    if (localKind === kind) return { action: 'none', reason: 'local-matches-main' }
    const reason = 'owner-store-empty'
    const lost = { kind, sessionId, meetingSessionId, startedAt, title, interruptedAt: now, reason } as const
    return { action: 'report-interrupted', reason, interrupted: lost, convertPhantom: true }
  }
  if (kind !== 'meeting') return { action: 'none', reason: 'other-window-owns-non-meeting' }
  if (localKind !== 'none') return { action: 'none', reason: 'local-capture-active' }
  return {
    action: 'focus-owner',
    reason: 'meeting-live-in-another-window',
    meetingSessionId: meetingSessionId ?? null,
    title: title ?? null,
  }
}

/** Acts once when the page mounts, and returns the interruption that the page should tell of. */
export function useMountReattach(): Interruption | null {
  const [interruption, setInterruption] = useState<Interruption | null>(null)
  useEffect(() => {
    let isMounted = true
    async function reattach(): Promise<void> {
      const main = await readMainProcessRecording()
      if (!main || !isMounted) return
      // A film that was just stopped still writes its last second, and the main process may not know of the Stop yet.
      if (main.kind === 'screen' && useScreenRecordingStore.getState().phase === 'processing') return
      const decision = resolveMountReattach({ main, localKind: readLocalCaptureKind(), now: Date.now() })
      if (decision.action === 'focus-owner') await desktop.recording.focusOwner()
      if (decision.action !== 'report-interrupted') return
      setInterruption(decision.interrupted)
      if (decision.convertPhantom) await desktop.recording.reportOwnerLost()
    }
    reattach().catch(logFailure('[Meeting] could not return to the recording:'))
    return () => {
      isMounted = false
    }
  }, [])
  return interruption
}

export function describeInterruptedRecording(
  { kind, title }: Pick<Interruption, 'kind' | 'title'>,
  t: Translator<typeof interruptionWords>['t'],
): string {
  if (kind === 'screen') return t('meetingRecoveryInterruptedBodyScreen')
  if (title) return t('meetingRecoveryInterruptedBodyTitled', { title })
  return t(kind === 'meeting' ? 'meetingRecoveryInterruptedBodyMeeting' : 'meetingRecoveryInterruptedBodyLive')
}
