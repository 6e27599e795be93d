/** Notices a meeting that goes on recording after its call has ended. */

import { playNotificationTone } from '@renderer/lib/audio/tones'
import { desktop } from '@renderer/lib/desktop'
import { MIC_SILENCE_FLOOR } from '@renderer/meeting/capture/silence-detector'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { MINUTE, SECOND } from '@shared/time/durations'

const CHECK_EVERY_MS = 30 * SECOND
const MISSES_UNTIL_NOTICE = 10
const SNOOZE_MS = 10 * MINUTE

export interface AutoEndWatch {
  snooze(): void
  stop(): void
}

export function watchAutoEnd(onChange: (hasCallEnded: boolean) => void): AutoEndWatch {
  let misses = 0
  let snoozedUntil = 0
  let turnCount = useMeetingStore.getState().transcriptTurns.length

  async function check(): Promise<void> {
    if (Date.now() < snoozedUntil) return
    const isCallActive = await desktop.meeting.checkStillActive()
    const { transcriptTurns, micLevel } = useMeetingStore.getState()
    const isActive = isCallActive || transcriptTurns.length > turnCount || micLevel > MIC_SILENCE_FLOOR
    turnCount = transcriptTurns.length
    misses = isActive ? 0 : misses + 1
    onChange(misses >= MISSES_UNTIL_NOTICE)
    if (misses >= MISSES_UNTIL_NOTICE) void playNotificationTone()
  }

  function forgetMisses(): void {
    misses = 0
  }

  // A check that is broken must never end in the notice.
  const timer = setInterval(() => check().catch(forgetMisses), CHECK_EVERY_MS)
  return {
    snooze() {
      snoozedUntil = Date.now() + SNOOZE_MS
      forgetMisses()
      onChange(false)
    },
    stop: () => clearInterval(timer),
  }
}
