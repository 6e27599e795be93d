/** With the real worker and a model that counts "one two three …" as speech sets in. */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { WorkerProcess } from '@node/processes/worker'
import type { WhisperStreamingErrorEvent, WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import { MINUTE } from '@shared/time/durations'
import { speech, testModels } from '@test/fixtures/engines'
import { isRunning } from '@test/fixtures/is-running'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type KrokoStreamingNeeds, KrokoStreamingService } from './service'

const modelPaths = testModels.transducer
const request = { sessionId: 'one', modelId: 'kroko-en-test', modelPaths, language: 'en' }
/**
 * The measure for all sound below: 3200 bytes are 0.1 seconds.
 */
const BYTES_PER_SECOND = 32_000

/**
 * Collects the events of a new service and spies on `ask`, through which the tests learn of the
 * worker processes. The stop timeout of a minute leaves a slow machine time to finish; a test can
 * override it.
 */
function setUp(options: Partial<KrokoStreamingNeeds> = {}) {
  const activity = new LocalTranscriptionActivity()
  const service = new KrokoStreamingService({ activity, stopTimeoutMs: MINUTE, ...options })
  const turns: WhisperStreamingTurnEvent[] = []
  const errors: WhisperStreamingErrorEvent[] = []
  service.on('turn', (turn) => turns.push(turn))
  service.on('error', (error) => errors.push(error))
  const asked = vi.spyOn(WorkerProcess.prototype, 'ask')
  // The contexts of the spied calls are the workers themselves. The set keeps each one once, in
  // the order of their first request, so the last pid belongs to the newest worker.
  const pids = () => [...new Set(asked.mock.contexts as WorkerProcess<never, never>[])].map(({ pid }) => pid ?? 0)
  onTestFinished(async () => {
    await service.dispose()
    asked.mockRestore()
  })
  return { service, activity, turns, errors, pids }
}

test('speech becomes partial and committed turns at its own times, the last of them at stop', async () => {
  const { service, activity, turns, errors, pids } = setUp()
  const { id } = await service.start(request)
  expect(activity.isLiveLocalTranscriptionActive()).toBe(true)
  // Skips the 44 bytes of the WAV header and takes two seconds of sound.
  const sentence = readFileSync(speech.meeting.path).subarray(44, 44 + 2 * BYTES_PER_SECOND)
  // 2 seconds of speech, 8 of silence and 2 of speech: the 12 seconds that the stop must report.
  const sound = Buffer.concat([sentence, Buffer.alloc(8 * BYTES_PER_SECOND), sentence])
  for (let at = 0; at < sound.length; at += 3200) service.pushPcm('one', sound.subarray(at, at + 3200))
  // Neither a lone byte nor sound for another session may count: the duration below stays at
  // exactly 12.
  service.pushPcm('one', new Uint8Array(1))
  service.pushPcm('another', sentence)

  expect(await service.stop('one')).toMatchObject({ audio_duration_seconds: 12, language: 'en' })
  const committed = turns.filter((turn) => turn.end_of_turn)
  // The numbers 0 and 2 belong to the committed turns. The partial turns beside them have 1 and 3.
  expect(committed).toMatchObject([
    { turn_order: 0, turn_id: `${id}-c0`, transcript: expect.stringMatching(/^one/) },
    { turn_order: 2, turn_id: `${id}-c2`, transcript: expect.stringMatching(/\w/) },
  ])
  // The first speech ends at 2 seconds and the second begins at 10, so both bounds leave half a
  // second of tolerance.
  expect(committed[0]?.end).toBeLessThan(2.5)
  expect(committed[1]?.start).toBeGreaterThan(9.5)
  expect(committed[1]?.end).toBeLessThanOrEqual(12)
  // Starts one event before the first committed turn and skips that turn itself.
  const [before, , after, next] = turns.slice(turns.findIndex((turn) => turn.end_of_turn) - 1)
  // The last partial before the commit has the same text as the committed turn. An empty partial
  // with the same number follows and clears the screen, and the next partial goes on under the
  // turn id of that empty one.
  expect([before, after, next]).toMatchObject([
    { turn_order: 1, is_partial: true, partial_unfinal_text: committed[0]?.transcript },
    { turn_order: 1, is_partial: true, transcript: '' },
    { turn_order: 3, is_partial: true, turn_id: after?.turn_id },
  ])
  expect(after?.turn_id).not.toBe(before?.turn_id)
  expect([errors, pids().filter(isRunning), activity.isLocalTranscriptionActive()]).toEqual([[], [], false])
})

test('a start takes the prewarmed worker, and the next start ends it', async () => {
  const { service, activity, pids } = setUp()
  expect(await service.prewarm(modelPaths, MINUTE)).toBe(true)
  await service.start(request)
  // One process in all, so the start used the prewarmed worker and launched none of its own.
  expect(pids()).toHaveLength(1)
  // With a session running, a prewarm is turned down.
  expect(await service.prewarm(modelPaths, MINUTE)).toBe(false)

  await service.start({ ...request, sessionId: 'two' })
  // The second start may return before the first worker has ended, so this waits for it.
  await waitUntil('the old worker to end', () => pids().filter(isRunning).length === 1)
  await expect(service.stop('one')).rejects.toThrow('no active Kroko session: one')
  expect(await service.releaseActive()).toBe('two')
  expect(activity.isLocalTranscriptionActive()).toBe(false)
})

test('a prewarm expires', async () => {
  const { service, pids } = setUp()
  // With no time to live the expiry fires while the model is still loading. The worker is killed,
  // and the prewarm answers false.
  expect(await service.prewarm(modelPaths, 0)).toBe(false)
  expect(pids().filter(isRunning)).toEqual([])
})

test('a model that is missing, damaged or too slow fails the start and leaves nothing', async () => {
  const { service, activity, pids } = setUp()
  const decoder = join(temporaryFolder(), 'decoder.onnx')
  const start = () => service.start({ ...request, modelPaths: { ...modelPaths, decoder } })
  await expect(start()).rejects.toThrow(`Kroko model decoder file not found on disk: ${decoder}`)
  // The missing file is found before a process is started.
  expect(pids()).toEqual([])
  writeFileSync(decoder, 'no model')
  // Either message will do: the worker may report the damaged file or die of it.
  await expect(start()).rejects.toThrow(/^Kroko (model failed to load|worker exited while loading)/)
  // The spy sits on the prototype, so `pids` also sees the worker of this second service.
  const hurried = new KrokoStreamingService({ activity, loadTimeoutMs: 1 })
  await expect(hurried.start(request)).rejects.toThrow('Kroko model did not load within 1 ms')
  expect([pids().filter(isRunning), service.isActive(), activity.isLocalTranscriptionActive()]).toEqual([
    [],
    false,
    false,
  ])
})

test('a stop during the start abandons it', async () => {
  const { service, pids } = setUp()
  const starting = service.start(request)
  // The stop has no transcript to give and rejects, while the start it interrupted resolves and
  // leaves no session behind.
  await expect(service.stop('one')).rejects.toThrow('Kroko session one was still starting')
  await starting
  expect([service.isActive(), pids().filter(isRunning)]).toEqual([false, []])
})

test('a worker that dies is replaced, and keeps its words; a death right after that is reported and frees the computer', async () => {
  const { service, activity, turns, errors, pids } = setUp()
  const sentence = readFileSync(speech.meeting.path).subarray(44, 44 + 2 * BYTES_PER_SECOND)
  const committed = () => turns.filter((turn) => turn.end_of_turn)
  const killWorker = () => process.kill(pids().at(-1) ?? 0, 'SIGKILL')
  await service.start(request)
  // Stands for a transcription elsewhere in the application. At the end it must still be active,
  // which shows that the service gives back only its own claim.
  activity.beginLocalTranscription()
  service.pushPcm('one', sentence.subarray(0, BYTES_PER_SECOND))
  // The words must be on screen and not yet committed, or the kill would not show that they are
  // kept.
  await waitUntil('its first words', () => turns.some((turn) => turn.transcript))
  expect(committed()).toEqual([])
  killWorker()
  await waitUntil('another worker', () => pids().length === 2)
  // The partial words of the dead worker became a committed turn.
  expect(committed()).toMatchObject([{ transcript: expect.stringMatching(/^one/) }])

  // The long silence makes the second worker commit its words without a stop.
  service.pushPcm('one', Buffer.concat([sentence, Buffer.alloc(8 * BYTES_PER_SECOND)]))
  await waitUntil('the words of the second', () => committed().length === 2)
  // The new worker's times go on after the one second that was already pushed, and don't begin at
  // 0 again.
  expect(committed()[1]?.start).toBeGreaterThanOrEqual(1)

  // Moves the clock on by a minute, so the next death doesn't count as right after the first. From
  // here on the clock stands still.
  const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + MINUTE)
  onTestFinished(() => now.mockRestore())
  killWorker()
  await waitUntil('a third worker', () => pids().length === 3)
  expect([errors, activity.isLiveLocalTranscriptionActive()]).toEqual([[], true])

  // On the frozen clock no time has passed since the last death, so this one is reported and no
  // fourth worker is started.
  killWorker()
  await waitUntil('the error', () => errors.length > 0)
  expect(activity.isLiveLocalTranscriptionActive()).toBe(false)
  // A stop still resolves after the failure.
  await service.stop('one')
  expect(errors).toMatchObject([{ sessionId: 'one', code: 'KROKO_WORKER_EXITED' }])
  // Three workers and two committed turns in all, and the transcription begun elsewhere is still
  // active.
  expect([pids().length, committed().length, activity.isLocalTranscriptionActive()]).toEqual([3, 2, true])
})

test('a stop does not wait for a worker that hangs, and keeps the words that are on screen', async () => {
  const { service, turns, errors, pids } = setUp({ stopTimeoutMs: 10 })
  await service.start(request)
  service.pushPcm('one', readFileSync(speech.meeting.path).subarray(44, 44 + BYTES_PER_SECOND))
  await waitUntil('its first words', () => turns.some((turn) => turn.transcript))
  // A process stopped this way neither answers nor exits, so the stop can end only by its timeout
  // of 10 ms.
  for (const pid of pids()) process.kill(pid, 'SIGSTOP')
  // These 0.1 seconds reach a frozen worker, yet they count: 1 second and 0.1 make the 1.1 below.
  // They also show that a plain `ArrayBuffer` is accepted.
  service.pushPcm('one', new ArrayBuffer(3200))
  expect(await service.stop('one')).toMatchObject({ audio_duration_seconds: 1.1 })
  // The worker can't finish the turn any more, so the partial words on screen are committed as
  // they are.
  expect(turns.filter((turn) => turn.end_of_turn)).toMatchObject([{ transcript: expect.stringMatching(/^one/) }])
  expect([errors, pids().filter(isRunning)]).toEqual([[], []])
})
