/*
 * Checks the recorders' log through its files: which console lines of a page get in, how a full
 * log rolls, what a flood loses, and that failing writes bring a single warning. The tests flush
 * before they look, because a write merely queues its line. The table at the end runs the
 * redaction on single lines, without a log.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test, vi } from 'vitest'
import { logPageConsole } from '.'
import { createRecordingLog, RECORDING_LOG_MAX_LINE } from './recording-log'
import { redactSecrets } from './redact'

/**
 * Drops the time and the level, which are the first two words of a line.
 */
const messagesIn = (path: string) =>
  readFileSync(path, 'utf8')
    .trimEnd()
    .split('\n')
    .map((line) => line.split(' ').slice(2).join(' '))

test("of a page's lines only trouble and the recorders' reach the disk, each as one short line", async () => {
  const { page } = installFakeShell().openWindow()
  const log = createRecordingLog(temporaryFolder())
  logPageConsole(page, log)
  page.emit('console', 'info', 'and then Ben said the merger is off')
  page.emit('console', 'info', '[Recording] started for ada@example.com')
  page.emit('console', 'error', 'one\ntwo')
  page.emit('console', 'warning', 'x'.repeat(50_000))
  await log.flush()
  expect(messagesIn(log.path)).toEqual([
    '[Recording] started for [redacted]',
    'one ⏎ two',
    'x'.repeat(RECORDING_LOG_MAX_LINE),
  ])
  expect(statSync(log.path).mode & 0o777).toBe(0o600)
})

test('a full log is rolled, and only one rolled file is kept', async () => {
  const folder = temporaryFolder()
  // A line here takes 32 bytes, so two fit into 80 and a third rolls the file: `c` moves `a` and
  // `b` out, and `e` replaces them with `c` and `d`.
  const log = createRecordingLog(folder, 80)
  for (const message of 'abcde') {
    log.write('info', message)
    // Without a flush after each message all five would be appended in one piece, with no roll in
    // between.
    await log.flush()
  }
  expect([messagesIn(join(folder, 'logs', 'recording.1.log')), messagesIn(log.path)]).toEqual([['c', 'd'], ['e']])
})

test('a flood keeps its order, and says how much of it was dropped', async () => {
  const log = createRecordingLog(temporaryFolder())
  const numbers = Array.from({ length: 10_500 }, (_, index) => String(index))
  // The loop never yields, so no append can empty the queue meanwhile: 10,000 lines wait and 500
  // are counted.
  for (const number of numbers) log.write('info', number)
  await log.flush()
  expect(messagesIn(log.path)).toEqual([...numbers.slice(0, 10_000), '[recording-log] 500 lines were dropped'])
})

test('a log that cannot be written warns once and troubles nobody', async () => {
  const folder = temporaryFolder()
  // A file in place of the folder makes both appends fail.
  writeFileSync(join(folder, 'logs'), '')
  const warn = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  onTestFinished(() => warn.mockRestore())
  const log = createRecordingLog(folder)
  for (const message of ['first', 'second']) {
    log.write('info', message)
    await log.flush()
  }
  expect(warn).toHaveBeenCalledOnce()
})

// The address in the last row stays whole, because a fragment that starts with a slash is left
// alone.
test.each([
  ['Authorization: Bearer abc.def-123 refused', 'Authorization: Bearer [redacted] refused'],
  ['got eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxIn0.c2ln', 'got [redacted]'],
  ['{"refresh_token":"r1","accessToken": "a1"}', '{"refresh_token":"[redacted]","accessToken": "[redacted]"}'],
  ['PUT https://store.example/a.wav?X-Amz-Signature=0f&x=1 403', 'PUT https://store.example/a.wav?[redacted] 403'],
  ['no mail for jürgen+work@müller.example.', 'no mail for [redacted].'],
  ['at http://app.localhost/pages/index.html#/record', 'at http://app.localhost/pages/index.html#/record'],
])('%s', (line, redacted) => {
  expect(redactSecrets(line)).toBe(redacted)
})
