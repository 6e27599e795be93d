/*
 * Checks four sound checks on made-up levels and times, with no audio and no timers. The silence
 * detector, the missing-sound check and the macOS guard run through one helper that feeds each
 * tick's state into the next. The stop reminder is called directly at chosen moments. Most tables
 * compute their states while the tests are being collected, so an exception there shows up before
 * any row runs.
 */
import { MAX_TICK_CREDIT_MS } from '@renderer/lib/audio/health/tick-credit'
import { describe, expect, test } from 'vitest'
import * as mac from './mac-system-audio-guard'
import * as silence from './silence-detector'
import { createStopReminder, STOP_REMINDER_QUIET_MS, tickStopReminder } from './stop-reminder'
import * as missing from './system-audio-missing'

/** Ticks four times a second, through stretches of so many seconds with the same input. */
function play<State, Input>(
  state: State,
  step: (state: State, input: Input, now: number) => State,
  stretches: [seconds: number, input: Input][],
): State {
  // Fractions work in quarters of a second: 0.5 gives two ticks and 0.25 gives one.
  const inputs = stretches.flatMap(([seconds, input]) => Array.from({ length: seconds * 4 }, () => input))
  // The clock starts at 0 on each call, also for a state that has been played before. The last
  // tick comes 250 ms before the stretches end, so 60 seconds end at 59,750 ms.
  return inputs.reduce((current, input, index) => step(current, input, index * 250), state)
}

describe('the silence detector', () => {
  // The microphone sits exactly on its floor, which counts as silence because only a level above
  // the floor is sound.
  const QUIET = { micLevel: 0.005, systemLevel: 0, expectMic: true, expectSystem: true, paused: false }
  const SOUND = { ...QUIET, systemLevel: 0.02 }
  const WINDOW = silence.SYSTEM_SILENCE_MS / 1000
  const stateAfter = (...stretches: [number, silence.SilenceInput][]) =>
    play(silence.createInitialState(), silence.tick, stretches)

  // With a window of 60 s, the first row ends at 59,750 ms and stays quiet, while 61 s get past
  // it. The half-second blip is too short to confirm the source, so a second episode can rise; 1.5
  // s of sound is enough to rule out warnings for good. The pause restarts the window, so two
  // stretches of 60 s don't add up.
  test.each([
    ['a second short of the window', stateAfter([WINDOW, QUIET]), false, 0],
    ['the whole window', stateAfter([WINDOW + 1, QUIET]), true, 1],
    ['sound returns', stateAfter([WINDOW + 9, QUIET], [1, SOUND]), false, 1],
    ['a blip, then silence again', stateAfter([WINDOW + 1, QUIET], [0.5, SOUND], [WINDOW + 1, QUIET]), true, 2],
    ['a hello, then an hour of silence', stateAfter([1.5, SOUND], [3600, QUIET]), false, 0],
    ['it is not recorded', stateAfter([200, { ...QUIET, expectSystem: false }]), false, 0],
    ['a pause', stateAfter([WINDOW, QUIET], [1, { ...QUIET, paused: true }], [WINDOW, QUIET]), false, 0],
  ])('the computer’s sound: %s', (_, state, warning, episodes) => {
    expect(state.system).toMatchObject({ warning, episodes })
  })

  test('a dismissed warning stays away, and the other one stays', () => {
    // The microphone's warning rose at 45 s of the first stretch and stays up because nothing is
    // heard afterwards.
    const state = play(silence.dismiss(stateAfter([WINDOW + 1, QUIET]), 'system'), silence.tick, [[200, QUIET]])
    expect([state.mic.warning, state.system.warning]).toEqual([true, false])
  })

  test('a long sleep counts little, and a clock that jumps back nothing', () => {
    // The first tick has no earlier one to measure from, the hour's gap is cut to the maximum, and
    // the step back to 0 adds nothing, so exactly one maximum remains.
    const woken = silence.tick(stateAfter([0.25, SOUND]), SOUND, 3_600_000)
    expect(silence.tick(woken, SOUND, 0).system.heardMs).toBe(MAX_TICK_CREDIT_MS)
  })
})

describe('missing computer sound', () => {
  const [NOTHING, TALK, CALL] = [
    { mic: 0, system: 0 },
    { mic: 0.1, system: 0 },
    { mic: 0, system: 0.1 },
  ]
  // This check takes its levels as separate arguments, so the pair is unpacked here to fit the
  // helper.
  const stateAfter = (...stretches: [number, typeof TALK][]) =>
    play(
      missing.createInitialState(),
      (state, { mic, system }, now) => missing.tick(state, mic, system, now),
      stretches,
    )

  // The second and third rows end at 29,750 and 30,750 ms, on either side of the limit. Their
  // microphone is silent after the first second, so the time goes on counting when nobody talks.
  test.each([
    ['before anybody talks', stateAfter([100, NOTHING]), false],
    ['29 s', stateAfter([1, TALK], [29, NOTHING]), false],
    ['30 s', stateAfter([1, TALK], [30, NOTHING]), true],
    ['a blip at 20 s', stateAfter([20, TALK], [1, CALL], [30, TALK]), false],
    ['sound returns', stateAfter([40, TALK], [1, CALL]), false],
  ])('%s', (_, state, expected) => {
    expect(state.missing).toBe(expected)
  })
})

describe('the macOS guard', () => {
  const TALK: mac.MacSystemAudioInput = { systemTrack: 'live', micLevel: 0.1, systemLevel: 0, paused: false }
  const CALL = { ...TALK, systemLevel: 0.1 }

  // The helper returns just the final state, so the events are gathered on the side, each as its
  // kind and reason.
  function eventsOf(state: mac.MacSystemAudioGuard, ...stretches: [number, mac.MacSystemAudioInput][]): string[] {
    const events: string[] = []
    const step = (current: mac.MacSystemAudioGuard, input: mac.MacSystemAudioInput, now: number) => {
      const { state: next, event } = mac.tickMacSystemAudioGuard(current, input, now)
      if (event) events.push(`${event.kind} ${event.reason}`)
      return next
    }
    play(state, step, stretches)
    return events
  }

  const fresh = mac.createMacSystemAudioGuard()
  const dead = mac.tickMacSystemAudioGuard(fresh, { ...TALK, systemTrack: 'none' }, 0).state

  // Twelve ticks without a track give one event, since the verdict is raised once. After the sound
  // has been heard, another 100 s of silence raise nothing. The dismissed guard keeps its verdict
  // but no longer shows it, so neither a second alarm nor a restored event follows.
  test.each([
    ['no track', eventsOf(fresh, [3, { ...TALK, systemTrack: 'none' }]), ['dead missing']],
    ['an ended track', eventsOf(fresh, [1, { ...TALK, systemTrack: 'ended' }]), ['dead ended']],
    ['nobody talks', eventsOf(fresh, [100, { ...TALK, micLevel: 0 }]), []],
    ['paused', eventsOf(fresh, [100, { ...TALK, paused: true }], [5, TALK]), []],
    ['silent, then heard', eventsOf(fresh, [40, TALK], [1, CALL], [100, TALK]), ['dead silent', 'restored silent']],
    ['dismissed', eventsOf(mac.dismissMacSystemAudioGuard(dead), [40, TALK], [1, CALL]), []],
  ])('%s', (_, events, expected) => {
    expect(events).toEqual(expected)
  })
})

test('the stop reminder comes once for each silence after the event’s end', () => {
  const QUIET = STOP_REMINDER_QUIET_MS
  // Each call carries this state on, so the expectations below depend on their order.
  let state = createStopReminder(0)
  const remindsAt = (now: number, micLevel = 0) => {
    const step = tickStopReminder(state, { now, micLevel, systemLevel: 0, paused: false, eventEndMs: 2 * QUIET })
    state = step.state
    return step.remind
  }
  // A whole quiet window has passed, but the event lasts until twice that time.
  expect(remindsAt(QUIET)).toBe(false)
  // Sound at 2 windows restarts the silence, and the next call comes one millisecond too early.
  expect([remindsAt(2 * QUIET, 0.1), remindsAt(3 * QUIET - 1)]).toEqual([false, false])
  expect([remindsAt(3 * QUIET), remindsAt(4 * QUIET)]).toEqual([true, false])
  // New sound arms the reminder again, so the next full silence brings a second one.
  expect([remindsAt(5 * QUIET, 0.1), remindsAt(6 * QUIET)]).toEqual([false, true])
})
