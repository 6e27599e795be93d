/** A worker that fails. What a good one hears is tested with real voices, where the letters are used. */
import { Emitter } from '@shared/events'
import type { LiveSpeakerHop } from '@shared/live-speakers/types'
import { SECOND, type Seconds } from '@shared/time/durations'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { ConversationVoices } from './conversation'

const MODELS = { vadModel: '', embeddingModel: '', embeddingId: 'any' }
const BYTES_PER_SECOND = 32_000
const LINE = { startMs: 0, endMs: 900, canWait: true }

class ScriptedWorker extends Emitter<{ hop: [hop: LiveSpeakerHop]; exit: [] }> {
  readonly load = vi.fn(async () => true)
  readonly post = vi.fn()
  readonly kill = vi.fn(() => this.emit('exit'))
}

beforeEach(() => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
})

async function start() {
  const worker = new ScriptedWorker()
  const voices = new ConversationVoices(worker, MODELS)
  onTestFinished(() => voices.end())
  await voices.start()
  return {
    worker,
    voices,
    hear: (endMs: number, voice = Float32Array.of(1, 0)) => worker.emit('hop', { endMs, speech: 1, vector: voice }),
    async speak(seconds: Seconds) {
      for (let second = 0; second < seconds; second++) {
        voices.push(new Uint8Array(BYTES_PER_SECOND))
        await vi.advanceTimersByTimeAsync(SECOND)
      }
    },
  }
}

test('a worker that hangs is replaced once, and then no line waits any more', async () => {
  const { worker, voices, speak } = await start()
  await speak(15)
  expect(worker.kill).not.toHaveBeenCalled()
  await speak(2)
  expect(worker.kill).toHaveBeenCalledOnce()
  await speak(5)
  expect(worker.load).toHaveBeenCalledTimes(2)
  expect(worker.post).toHaveBeenCalledWith({ type: 'reset', atSamples: expect.any(Number) })

  await speak(17)
  expect(voices.isOff).toBe(true)
  const send = vi.fn()
  voices.add(LINE, send)
  expect(send).toHaveBeenCalledExactlyOnceWith(null)
})

test('a pause is no hang, and a minute of sound at once is no slow worker', async () => {
  const { worker, voices, hear, speak } = await start()
  await speak(1)
  await vi.advanceTimersByTimeAsync(60 * SECOND)
  for (let second = 0; second < 60; second++) voices.push(new Uint8Array(BYTES_PER_SECOND))
  hear(500)
  expect([voices.isOff, worker.kill.mock.calls.length]).toEqual([false, 0])
})

test('letters end when the voices are heard slower than they speak', async () => {
  const { voices, hear, speak } = await start()
  for (let hop = 1; hop <= 9; hop++) {
    await speak(10)
    hear(500 * hop)
  }
  expect(voices.isOff).toBe(false)
  await speak(10)
  hear(5000)
  expect(voices.isOff).toBe(true)
})

test('what is still heard of the conversation before is ignored', async () => {
  const { voices, hear } = await start()
  hear(3_600_000)
  expect(voices.tracker.decidedMs).toBe(0)
  for (let endMs = 500; endMs <= 5000; endMs += 500) hear(endMs)
  expect(voices.letterOf(0, 3000)).toEqual({ label: 'A', decided: true })
})
