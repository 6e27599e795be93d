/*
 * Starts real child processes from a sample worker and checks how waits settle when the worker
 * replies, dies, hangs or is stopped. Each test gets its own worker, which is killed when the test
 * finishes, whatever its outcome.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRunning } from '@test/fixtures/is-running'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { sampleWorker } from '@test/fixtures/workers/sample-protocol'
import { expect, onTestFinished, test } from 'vitest'
import { endChildren } from './children'
import { startWorker, type WorkerOptions } from './worker'

const NO_LIMIT = { timeoutMs: null }
const anyReply = <Reply>(reply: Reply) => reply

function start(options?: WorkerOptions) {
  const worker = startWorker(sampleWorker, options)
  onTestFinished(() => worker.kill())
  return worker
}

test('a request that is posted before the worker listens gets its reply', async () => {
  // Typed arrays arrive as such because the channel uses `advanced` serialization; JSON would turn
  // them into plain objects.
  const reply = await start().ask({ type: 'double', samples: Float32Array.of(1, 2) }, anyReply, NO_LIMIT)
  expect(reply).toEqual({ type: 'doubled', samples: Float32Array.of(2, 4) })
})

test.each([
  { type: 'crash', error: { code: 'WORKER_EXITED', exit: { exitCode: null, signal: 'SIGKILL' } } },
  { type: 'throw', error: { code: 'WORKER_EXITED', exit: { exitCode: 1, signal: null } } },
  { type: 'talk-nonsense', error: { code: 'WORKER_BAD_MESSAGE' } },
] as const)('after $type the worker is gone, and this wait and later ones reject', async ({ type, error }) => {
  const worker = start()
  await expect(worker.ask({ type }, anyReply, NO_LIMIT)).rejects.toMatchObject(error)
  // The first wait was pending when the worker ended; this one starts afterwards and rejects at
  // once from the stored exit.
  await expect(worker.ask({ type }, anyReply, NO_LIMIT)).rejects.toMatchObject(error)
})

test('a worker that never listens is killed at the start-up limit', async () => {
  const path = join(temporaryFolder(), 'silent.js')
  writeFileSync(path, 'setInterval(() => {}, 1000)')
  const waiting = start({ path, startupTimeoutMs: 50 }).waitFor(anyReply, NO_LIMIT)
  await expect(waiting).rejects.toMatchObject({ code: 'WORKER_START_FAILED' })
})

test('a wait for a blocked worker ends at its limit or its cancel, and a stop that is ignored becomes a kill', async () => {
  const worker = start()
  // Any reply will do here: it shows that the worker has received the request.
  await worker.ask({ type: 'block' }, anyReply, NO_LIMIT)
  await expect(worker.waitFor(anyReply, { timeoutMs: 10 })).rejects.toMatchObject({ code: 'TIMEOUT' })
  await expect(worker.waitFor(anyReply, { ...NO_LIMIT, signal: AbortSignal.timeout(10) })).rejects.toMatchObject({
    code: 'CANCELLED',
  })
  // SIGTERM comes first, and SIGKILL 10 ms later. The exit signal below tells which of them ended
  // it.
  await worker.stop(10)
  expect(await worker.exited).toEqual({ exitCode: null, signal: 'SIGKILL' })
})

test('a quit ends the worker and cancels who waits for it', async () => {
  const waiting = start().waitFor(anyReply, NO_LIMIT)
  // The expectation is attached before the quit starts, so the rejection already has a handler
  // when it comes.
  await Promise.all([expect(waiting).rejects.toMatchObject({ code: 'CANCELLED' }), endChildren()])
})

test('a blocked worker ends when its parent is killed', async () => {
  const parent = start()
  const pid = await parent.ask(
    { type: 'start-blocked-child' },
    (reply) => ('pid' in reply ? reply.pid : undefined),
    NO_LIMIT,
  )
  expect(isRunning(pid)).toBe(true)
  await parent.kill()
  // The grandchild's watching thread checks its parent's id only every 250 ms, so its end takes a
  // moment to show.
  await expect.poll(() => isRunning(pid)).toBe(false)
})
