/** The two sounds that call attention to a meeting's window. */

import { desktop } from '@renderer/lib/desktop'
import type { Milliseconds, Seconds } from '@shared/time/durations'

interface Beep {
  hertz: number
  start: Seconds
  end: Seconds
  gain: number
}

const NOTIFICATION: Beep[] = [
  { hertz: 880, start: 0, end: 0.5, gain: 0.3 },
  { hertz: 660, start: 0.15, end: 0.6, gain: 0.25 },
]
const URGENT: Beep[] = [
  { hertz: 880, start: 0, end: 0.15, gain: 0.3 },
  { hertz: 880, start: 0.2, end: 0.35, gain: 0.3 },
  { hertz: 1100, start: 0.4, end: 0.7, gain: 0.3 },
]
const END_GAIN = 0.01

export function playNotificationTone(): Promise<void> {
  return play(NOTIFICATION, 1000)
}

export function playUrgentTone(): Promise<void> {
  return play(URGENT, 1500)
}

async function isSoundEnabled(): Promise<boolean> {
  return (await desktop.notifications.getPrefs()).soundEnabled
}

async function play(beeps: Beep[], closeAfterMs: Milliseconds): Promise<void> {
  try {
    if (!(await isSoundEnabled())) return
    const context = new AudioContext()
    setTimeout(() => context.close().catch(() => {}), closeAfterMs)
    for (const beep of beeps) schedule(context, beep)
  } catch {
    // What the tone announces is on screen too.
  }
}

function schedule(context: AudioContext, { hertz, start, end, gain }: Beep): void {
  const now = context.currentTime
  const oscillator = new OscillatorNode(context, { frequency: hertz })
  const volume = new GainNode(context)
  volume.gain.setValueAtTime(gain, now + start).exponentialRampToValueAtTime(END_GAIN, now + end)
  oscillator.connect(volume).connect(context.destination)
  oscillator.start(now + start)
  oscillator.stop(now + end)
}
