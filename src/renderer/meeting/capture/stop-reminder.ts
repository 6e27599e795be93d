/** Reminds of Stop once a calendar meeting is over and the room has gone quiet. */

import { MINUTE, type Milliseconds } from '@shared/time/durations'
import { MIC_SILENCE_FLOOR, SYSTEM_SILENCE_FLOOR } from './silence-detector'

export const STOP_REMINDER_QUIET_MS = 2 * MINUTE

interface StopReminderState {
  /**
   * Moves up to now at each tick that has sound or is paused, so the quiet must last without a
   * break.
   */
  lastHeardAt: Milliseconds
  reminded: boolean
}

interface StopReminderInput {
  now: Milliseconds
  micLevel: number
  systemLevel: number
  paused: boolean
  eventEndMs: Milliseconds
}

export function createStopReminder(now: Milliseconds): StopReminderState {
  return { lastHeardAt: now, reminded: false }
}

export function tickStopReminder(
  state: StopReminderState,
  { now, micLevel, systemLevel, paused, eventEndMs }: StopReminderInput,
): { state: StopReminderState; remind: boolean } {
  const isHeard = micLevel > MIC_SILENCE_FLOOR || systemLevel > SYSTEM_SILENCE_FLOOR
  // The new state also clears `reminded`, so sound after a reminder allows another one later.
  if (isHeard || paused) return { state: createStopReminder(now), remind: false }
  // With an end at 10:00, sound last heard at 9:59 reminds from 10:01 on, and sound last heard at
  // 9:50 reminds from 10:00 on.
  const remind = !state.reminded && now >= eventEndMs && now - state.lastHeardAt >= STOP_REMINDER_QUIET_MS
  return { state: remind ? { ...state, reminded: true } : state, remind }
}
