/*
 * Checks where a command goes with and without a live page, and how long one may wait for the
 * page. Handler, fallback and page write to one list, so the tests see the order too. Time is
 * passed in: commands are given at 0.
 */
import { expect, onTestFinished, test } from 'vitest'
import {
  dropPendingCommand,
  type LiveCommand,
  PENDING_COMMAND_MS,
  runLiveCommand,
  setLiveCommandHandler,
} from './live-commands'

function setUp() {
  const calls: string[] = []
  const fallback = { openMeetingPage: () => calls.push('opened'), addBookmark: () => calls.push('bookmarked') }
  return {
    calls,
    run: (command: LiveCommand) => runLiveCommand(command, fallback, 0),
    showPage(now = 0) {
      const remove = setLiveCommandHandler((command) => calls.push(command), now)
      // The handler lives in the module, so one left behind would take the next test's commands.
      onTestFinished(remove)
      return remove
    },
  }
}

test('the page on screen gets the commands in order, and is not opened again', () => {
  const { calls, run, showPage } = setUp()
  const removeEarlierPage = showPage()
  showPage()
  // The earlier page leaves after the later one came, and must not remove the later one's handler.
  removeEarlierPage()
  for (const command of ['stop', 'open', 'mark', 'ask'] as const) run(command)
  expect(calls).toEqual(['stop', 'mark', 'ask'])
})

// The limit itself still counts: Stop runs after 30,000 ms and is dropped after 30,001.
test.each<[LiveCommand, number, string[]]>([
  ['stop', PENDING_COMMAND_MS, ['opened', 'stop']],
  ['stop', PENDING_COMMAND_MS + 1, ['opened']],
  ['open', 0, ['opened']],
  ['mark', 0, ['bookmarked']],
])('%s on another page, with the live page there after %i ms', (command, delay, expected) => {
  const { calls, run, showPage } = setUp()
  run(command)
  // This page leaves at once. The second one must get nothing, as a command runs only once.
  showPage(delay)()
  showPage(delay)
  expect(calls).toEqual(expected)
})

test('a second Stop, which comes while the recording ends, does not end the next one', () => {
  const { calls, run, showPage } = setUp()
  run('stop')
  dropPendingCommand()
  showPage()
  expect(calls).toEqual(['opened'])
})
