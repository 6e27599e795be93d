/*
 * Drives the watchdog with fake timers and collects the messages of its timeout errors, which
 * shows when it fired and that it did so once. The prompt of 100 characters is so short that the
 * limit for the first output rests on its floor of 4 minutes.
 */
import { HOUR, MINUTE } from '@shared/time/durations'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createGenerationWatchdog, LlmGenerationTimeoutError, resolveGenerationWatchdog } from './watchdog'

function startWatchdog() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const messages: string[] = []
  const watchdog = createGenerationWatchdog(resolveGenerationWatchdog(100), (...fired) => {
    messages.push(new LlmGenerationTimeoutError(...fired, 'source=test').message)
  })
  watchdog.start()
  return { watchdog, messages }
}

// Five beats end at 300 s, and 180 s of silence lead to 480 s. With 40 beats the ceiling at 1800 s
// is reached inside the loop, and the later beats change nothing.
test.each([
  { beats: 0, message: 'local LLM produced no output for 240s (240s into the request)' },
  { beats: 5, message: 'local LLM produced no output for 180s (480s into the request)' },
  { beats: 40, message: 'local LLM ran past its 30 minute ceiling (1800s elapsed)' },
])('fires once after $beats heartbeats a minute apart', ({ beats, message }) => {
  const { watchdog, messages } = startWatchdog()
  for (let beat = 0; beat < beats; beat++) {
    vi.advanceTimersByTime(MINUTE)
    watchdog.beat()
  }
  vi.advanceTimersByTime(HOUR)
  expect(messages).toEqual([expect.stringContaining(message)])
  expect(messages[0]).not.toMatch(/abort|cancel/i)
})

test('a computer that slept does not wake to a stall, and a stop leaves no timer', () => {
  const { watchdog, messages } = startWatchdog()
  // Moves the clock without running a timer, as sleep does. The first tick then counts 5 s instead
  // of 8 hours, so about 64 s have passed at the stop, well below 240 s.
  vi.setSystemTime(Date.now() + 8 * HOUR)
  vi.advanceTimersByTime(MINUTE)
  watchdog.stop()
  expect([messages, vi.getTimerCount()]).toEqual([[], 0])
})
