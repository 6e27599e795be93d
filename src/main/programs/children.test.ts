/*
 * Checks that a quit ends running programs, whether or not they heed SIGTERM.
 */
import { endChildren } from '@node/processes/children'
import { runProgram } from '@node/processes/run'
import { expect, test } from 'vitest'

test.each([
  { name: 'ends when asked', setUp: '' },
  { name: 'ignores the request', setUp: `process.on('SIGTERM', () => {})` },
])('a program that $name is gone after the quit, and its caller is told', async ({ setUp }) => {
  let pid = 0
  // Turning the rejection into a value at once keeps it from being unhandled while the test awaits
  // `endChildren`.
  const outcome = runProgram(
    process.execPath,
    ['-e', `${setUp}; console.log('%d', process.pid); setInterval(() => {}, 1000)`],
    {
      timeoutMs: null,
      graceMs: 60_000,
      onOutput: (text) => {
        pid ||= Number(text)
      },
    },
  ).catch((error: unknown) => error)
  await expect.poll(() => pid).toBeGreaterThan(0)

  // These 50 ms have to win over the program's own grace of 60 seconds.
  await endChildren(50)
  expect(() => process.kill(pid, 0)).toThrow('ESRCH')
  expect(await outcome).toMatchObject({ code: 'CANCELLED' })
})
