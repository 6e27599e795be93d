/*
 * Checks when the backup of a running meeting sends its title, collections and turns, and when it
 * holds them back. The tests change the real meeting store, move fake time forward and read the
 * calls that the fake desktop has recorded. Each test begins with a started meeting and a running
 * backup, whose first send is already among the calls.
 */
import { meetingRecovery } from '@bridge/namespaces/meeting'
import { turnsBackup } from '@bridge/namespaces/transcript'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { startLiveStateBackup } from './live-state-backup'

const meeting = () => useMeetingStore.getState()
const sentTitles = () => fakeDesktop.callsOf(meetingRecovery.saveLiveState).map(([, patch]) => patch.title)
const sentTurnCounts = () => fakeDesktop.callsOf(turnsBackup.saveTurns).map(([, json]) => JSON.parse(json).length)
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

function say(turnOrder: number): void {
  meeting().appendTranscriptTurn({ text: `Line ${turnOrder}`, startMs: 0, endMs: 1, isFinal: true, turnOrder })
}

beforeEach(() => {
  vi.useFakeTimers()
  fakeDesktop.handle(meetingRecovery.saveLiveState, () => ({ saved: true as const }))
  fakeDesktop.handle(turnsBackup.saveTurns, () => ({ saved: true as const, path: '' }))
  meeting().startMeeting({ meetingSessionId: 'm1', title: 'First', detectionMethod: 'manual' })
  onTestFinished(startLiveStateBackup('m1'))
  return () => void vi.useRealTimers()
})

test('a title is sent a second after its last change, and again only when it differs or was not saved', async () => {
  meeting().setTitle('Bu')
  await pass(300)
  meeting().setTitle('Budget')
  await pass(999)
  // 1299 ms after the first change nothing new has gone out, because the second change started the
  // wait anew.
  expect(sentTitles()).toEqual(['First'])
  await pass(1)

  const typeAndReturnTo = async (title: string) => {
    // The detour makes the store change even when the title ends as it was, so a send is really
    // due.
    meeting().setTitle('…')
    meeting().setTitle(title)
    await pass(1000)
  }
  await typeAndReturnTo('Budget')
  expect(sentTitles()).toEqual(['First', 'Budget'])

  fakeDesktop.handle(meetingRecovery.saveLiveState, () => ({ saved: false, error: 'Disk full' }))
  await typeAndReturnTo('Plans')
  await typeAndReturnTo('Plans')
  // A failed save clears what counts as last sent, so the same title goes out again.
  expect(sentTitles()).toEqual(['First', 'Budget', 'Plans', 'Plans'])
})

test('a collection that is picked while the meeting runs is sent, too', async () => {
  useMeetingStore.setState({ startCollections: [{ id: 'c1', name: 'Client X', slug: 'client-x', color: 'sky' }] })
  await pass(1000)
  expect(fakeDesktop.callsOf(meetingRecovery.saveLiveState).map(([, { collectionIds }]) => collectionIds)).toEqual([
    [],
    ['c1'],
  ])
})

test('steady talk is sent every five seconds, and the end of the meeting sends what waits', async () => {
  for (let second = 0; second < 12; second++) {
    say(second)
    await pass(1000)
  }
  // The turn at 0 s starts a wait that ends at 5 s with five turns; the one at 5 s starts the
  // next. The last two still wait.
  expect(sentTurnCounts()).toEqual([5, 10])

  meeting().setTitle('Budget')
  meeting().setError('The microphone is gone')
  // Comes after the error has ended the backup, so the count below stays at 12.
  say(12)
  await pass(5000)
  expect([sentTurnCounts(), sentTitles()]).toEqual([
    [5, 10, 12],
    ['First', 'Budget'],
  ])
})

test('nothing of the next meeting is sent under the id of the last', async () => {
  say(0)
  meeting().setTitle('Budget')
  // The store now holds another id, so what waited for the first meeting reads as null and is
  // dropped.
  meeting().startMeeting({ meetingSessionId: 'm2', title: 'Second', detectionMethod: 'manual' })
  await pass(5000)
  expect([sentTurnCounts(), sentTitles()]).toEqual([[], ['First']])
})
