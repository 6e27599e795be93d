import type { Milliseconds } from '@shared/time/durations'

interface StallFollowUp {
  stallAtMs: Milliseconds
  nowMs: Milliseconds
  /** 0 when no frame ever came. */
  lastPcmFrameAtMs: Milliseconds
  framesAtStall: number
  framesNow: number
}

/** Whether the capture went on after its WAV backup stalled, which tells a slow disk from a dead capture. */
export function stallFollowUpVerdict({ stallAtMs, nowMs, lastPcmFrameAtMs, framesAtStall, framesNow }: StallFollowUp) {
  const hadFrame = lastPcmFrameAtMs > 0
  const framesSinceStall = Math.max(0, framesNow - framesAtStall)
  const flowing = framesSinceStall > 0 || (hadFrame && lastPcmFrameAtMs > stallAtMs)
  return {
    flowing,
    message: flowing ? 'capture still flows after the stall report' : 'capture stopped at the stall report',
    framesSinceStall,
    pcmFrameAgeMs: hadFrame ? Math.round(nowMs - lastPcmFrameAtMs) : -1,
  }
}
