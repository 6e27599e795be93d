/*
 * Drives the recovery banners in a browser page against a faked desktop bridge. The object left
 * holds the WAVs and saves that a scan finds; a test changes it, or puts other handlers on
 * fakeDesktop, and then renders and presses buttons. endJob reports the end of a transcription,
 * and a focus event on the window brings on another scan. Results are judged by the words of the
 * banner and by the recorded calls, above all which files were deleted and which jobs were queued.
 */
import { audio } from '@bridge/namespaces/audio'
import { meeting, meetingRecovery } from '@bridge/namespaces/meeting'
import { offlineHub, type SavedJobMatch } from '@bridge/namespaces/offline/hub'
import { offlineStreaming } from '@bridge/namespaces/offline/streaming'
import { type SaveQueueRow, saveQueue } from '@bridge/namespaces/save-queue'
import { turnsBackup } from '@bridge/namespaces/transcript'
import { useRecoverableCount } from '@renderer/lib/recovery/count'
import { registerCurrentSession, unregisterCurrentSession } from '@renderer/lib/recovery/current-sessions'
import { useRecoveryStates } from '@renderer/lib/recovery/row-states'
import { listRecoverables } from '@renderer/meeting/recovery/recoverables'
import { type SaveEvent, saveEvents } from '@renderer/meeting/save/events'
import { contentOfInput } from '@renderer/meeting/save/row-input'
import { meetingSaveService } from '@renderer/meeting/save/service'
import { refusal } from '@shared/results'
import { MINUTE } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { FINALIZE, fakeMeetingSave, MEETING } from '@test/pages/fake-meeting-save'
import { endJob, fakeRecovery, finishWith, LOST_WAV_PATH, lostWav } from '@test/pages/fake-recovery'
import { render, renderHook } from '@test/pages/render'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HomeRecoveryBanner, RecoveryBanner } from './RecoveryBanner'

/**
 * Locators look the element up at each use, so this one can be shared by the tests and also serves
 * to check that the banner is gone.
 */
const banner = page.getByRole('region', { name: /to recover/ })
const button = (name: string) => page.getByRole('button', { name })
/**
 * What was asked to be deleted, by either call. A discard by hand shows up as a session id such as
 * w1, a WAV dropped after its recovery as its path. Calls of the first kind are listed before
 * those of the second, whatever their real order.
 */
const deletions = () =>
  [...fakeDesktop.callsOf(audio.discardOrphan), ...fakeDesktop.callsOf(audio.discardBySession)].flat()
/**
 * One entry for each request to transcribe, including those that were refused.
 */
const queued = () => fakeDesktop.callsOf(offlineHub.transcribeFile).flat()

/**
 * The button in the banner and the one in the dialog have the same name, so each is looked up
 * inside its own container.
 */
async function confirmDiscard(): Promise<void> {
  await banner.getByRole('button', { name: 'Discard' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()
}

/**
 * Tests assign to its fields after fakeRecovery has received the object. Its fields have to be
 * changed in place: another object would be unknown to the fake.
 */
const left: Parameters<typeof fakeRecovery>[0] = { wavs: [], saves: [] }

beforeEach(() => {
  left.wavs = [lostWav()]
  left.saves = []
  fakeRecovery(left)
})

// Age alone does not decide. A completed file five minutes old is held back if it was modified
// just now, one dated five minutes ahead is offered, and a running session stays hidden even at
// ten minutes. A discarded session is deleted by the listing itself, unless its discard is still
// pending.
test.each([
  // Stopped just now: an older one may be older than this page, which is loaded in less than two seconds.
  { file: { state: 'completed', age: 0 }, offered: 0 },
  { file: { state: 'completed', age: 5 * MINUTE }, offered: 1 },
  { file: { state: 'completed', age: 5 * MINUTE, modifiedAt: new Date().toISOString() }, offered: 0 },
  { file: { state: 'completed', age: -5 * MINUTE }, offered: 1 },
  { file: { state: 'completed', sessionId: 'given-up' }, offered: 1 },
  { file: { state: 'active' }, offered: 1 },
  { file: { sessionId: 'running', age: 10 * MINUTE }, offered: 0 },
  { file: { fileSizeBytes: 44 }, offered: 0 },
  { file: { sessionId: 'discarded' }, offered: 0, deleted: ['discarded'] },
  { file: { sessionId: 'discarded', isDiscardPending: true }, offered: 1 },
] as const)('the WAV $file is offered $offered times', async ({ file, offered, ...each }) => {
  // Both ids are registered and one is taken back, to show that a session counts as running only
  // while it is registered.
  for (const id of ['running', 'given-up']) registerCurrentSession(id)
  unregisterCurrentSession('given-up')
  left.wavs = [lostWav(file)]
  expect((await listRecoverables()).rows).toHaveLength(offered)
  // A case that names no deletions must cause none, so listing is also checked for leaving the
  // other files alone.
  expect(deletions()).toEqual('deleted' in each ? each.deleted : [])
})

test.each([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['a press outside', () => page.getByText('Elsewhere').click()],
  ['its button', () => button('Hide for now').click()],
])('a long list unfolds, and %s hides it without deleting', async (_, hide) => {
  // Each WAV needs a session id of its own to count as a recording of its own. Twelve are more
  // than the five rows shown before the list is unfolded.
  left.wavs = Array.from({ length: 12 }, (_, index) => lostWav({ sessionId: `w${index}` }))
  render(
    <>
      <p className="h-4">Elsewhere</p>
      <RecoveryBanner />
    </>,
  )
  await expect.element(banner).toHaveTextContent(/12 previous recordings were interrupted.*2 min 5 s/)
  expect(button('Recover').elements()).toHaveLength(5)
  await button('Show all 12').click()
  expect(button('Recover').elements()).toHaveLength(12)
  await hide()
  await expect.element(banner).not.toBeInTheDocument()
  // Hiding must not be mistaken for discarding: the files are all still there to be offered later.
  expect(deletions()).toEqual([])
})

test('on the page of a meeting that was not saved, the way to recover it stays', async () => {
  render(
    <>
      <p className="h-4">Elsewhere</p>
      <RecoveryBanner isStaying />
    </>,
  )
  await expect.element(banner).toBeVisible()
  // These are two of the ways that hide the banner without isStaying. Here the Recover button has
  // to outlast both.
  await page.getByText('Elsewhere').click()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Recover')).toBeVisible()
  await expect.element(banner).not.toHaveTextContent('interrupted')
})

test('on Home only its button puts a recording away, and a later one is offered again', async () => {
  // Rendered twice, with an unmount in between, to show that what was put away is remembered
  // outside the component.
  const home = (
    <>
      <p className="h-4">Elsewhere</p>
      <HomeRecoveryBanner />
    </>
  )
  const { unmount } = await render(home)
  await expect.element(banner).toBeVisible()
  // This press must leave the banner open, or the next line would find no button to click.
  await page.getByText('Elsewhere').click()
  await button('Hide for now').click()
  await expect.element(banner).not.toBeInTheDocument()
  await unmount()

  // Both recordings are on disk now, but the heading speaks of one: the first stays put away and
  // only the later one is offered.
  left.wavs = [lostWav(), lostWav({ sessionId: 'later' })]
  render(home)
  await expect.element(banner).toHaveTextContent('A previous recording was interrupted')
  expect(deletions()).toEqual([])
})

test('a press below the banner reaches what it was meant for', async () => {
  let presses = 0
  render(
    <>
      <RecoveryBanner />
      <button type="button" onClick={() => presses++}>
        Start
      </button>
    </>,
  )
  await expect.element(banner).toBeVisible()
  // The button is held down for 50 ms. If the banner vanished on the press and the page moved up,
  // the release would miss the button and presses would stay at 0.
  await button('Start').click({ delay: 50 })
  await expect.element(banner).not.toBeInTheDocument()
  expect(presses).toBe(1)
})

test.each([
  ['Enter', () => userEvent.keyboard('{Enter}')],
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['Cancel', () => button('Cancel').click()],
])('Discard asks first, and %s keeps the recording and the banner', async (_, decline) => {
  render(<RecoveryBanner />)
  await button('Discard').click()
  // With the focus on Cancel, a hasty Enter declines, which is what the first case relies on.
  await expect.element(button('Cancel')).toHaveFocus()
  await decline()
  await expect.element(banner).toHaveFocus()
  expect(deletions()).toEqual([])
  // Discarding for real afterwards shows that declining left the recording in place and the
  // question usable.
  await confirmDiscard()
  await expect.poll(deletions).toEqual(['w1'])
})

test('a file that another program keeps from being deleted stays on offer, with its meeting, and says so', async () => {
  // An answer of zero deleted files stands for the locked file: the call succeeds, yet nothing has
  // gone.
  fakeDesktop.handle(audio.discardBySession, () => ({ deleted: 0 }))
  fakeDesktop.handle(meetingRecovery.getRecoverContext, () => ({
    meetingSessionId: 'm1',
    title: 'Budget',
    attendees: [],
    speakerNames: {},
    autoNamedSpeakerLabels: {},
  }))
  render(<RecoveryBanner />)
  await confirmDiscard()
  await expect.element(banner).toHaveTextContent('It could not be discarded.')
  // The meeting may only go once its sound is gone. Otherwise the WAV still on offer would have
  // lost the meeting it belongs to.
  expect(fakeDesktop.callsOf(meeting.discard)).toEqual([])
})

test('a recording without its sound, which a full disk has left in the library, keeps its notes when the WAV is discarded', async () => {
  const names = { attendees: [], speakerNames: {}, autoNamedSpeakerLabels: {} }
  fakeDesktop.handle(meetingRecovery.getRecoverContext, () => ({ meetingSessionId: 'm1', title: 'Budget', ...names }))
  fakeDesktop.handle(saveQueue.get, () => null)
  fakeDesktop.handle(turnsBackup.discardTurns, () => ({ deleted: true }))
  // A completed job on this very file means that the library already has the recording, and
  // finishWith(false) adds that it came without its sound.
  fakeDesktop.handle(
    offlineHub.savedJobForRecording,
    () => ({ jobId: 'j0', status: 'completed', path: LOST_WAV_PATH }) as const,
  )
  finishWith(false)
  render(<RecoveryBanner />)
  await confirmDiscard()
  await expect.element(banner).not.toBeInTheDocument()
  // The WAV goes under its session id w1 and the backup of the turns under the meeting id m1,
  // while the meeting with its notes is left alone.
  expect([deletions(), fakeDesktop.callsOf(turnsBackup.discardTurns)]).toEqual([['w1'], [['m1']]])
  expect(fakeDesktop.callsOf(meeting.discard)).toEqual([])
})

test('Recover of a save that was cut short saves the whole notes, not the listed beginning', async () => {
  const { rows } = await fakeMeetingSave()
  const row = { ...contentOfInput(MEETING), id: 'ms-1', status: 'uploading', created_at: Date.now() } as SaveQueueRow
  rows.set(row.id, row)
  left.wavs = []
  fakeDesktop.handle(audio.recoverForSession, () => ({ bytes: new Uint8Array(100), totalBytes: 100 }))
  // The list gives a dash for the notes while the stored row has them in full. A recovery that
  // saved the listed row would end with the dash. Once the row is complete the list is empty,
  // which lets the banner go.
  fakeDesktop.handle(saveQueue.getAllNonComplete, () =>
    rows.get(row.id)?.status === 'complete' ? [] : [{ ...row, notes_markdown: '-' }],
  )
  render(<RecoveryBanner />)
  await button('Recover').click()
  await expect.poll(() => rows.get(row.id)).toMatchObject({ status: 'complete', notes_markdown: MEETING.notes })
  await expect.element(banner).not.toBeInTheDocument()
})

test('sound that turns up after its meeting was saved without it becomes a recording of its own', async () => {
  const { rows, cloud } = await fakeMeetingSave()
  // The meeting is complete but has no audio path, and the WAV w1 names it as its meeting. Writing
  // to this row again would touch a finished save, so the sound is expected under a new row called
  // w1.
  rows.set('ms-1', {
    id: 'ms-1',
    status: 'complete',
    transcript_id: 't1',
    media_id: 'm1',
    audio_path: null,
  } as SaveQueueRow)
  fakeDesktop.handle(meeting.getLocalModeHint, () => 'cloud' as const)
  fakeDesktop.handle(meetingRecovery.getRecoverContext, () => ({
    meetingSessionId: 'ms-1',
    title: 'Budget',
    attendees: [],
    speakerNames: {},
    autoNamedSpeakerLabels: {},
  }))
  fakeDesktop.handle(turnsBackup.loadTurns, () => null)
  fakeDesktop.handle(audio.recoverForSession, () => ({ bytes: new Uint8Array(100), totalBytes: 100 }))
  render(<RecoveryBanner />)
  await button('Recover').click()
  await expect.poll(() => rows.get('w1')).toMatchObject({ status: 'complete', title: 'Budget' })
  const sent = await cloud.requestsOf(FINALIZE)[0]?.formData()
  // No session id is sent, so the request does not point at the meeting already saved, but the
  // audio must be there. Had no request been made, both values would be undefined and the check
  // would fail.
  expect([sent?.has('sessionId'), sent?.has('audio')]).toEqual([false, true])
  await expect.element(banner).not.toBeInTheDocument()
})

test('a saved recording that is kept without its AI notes loses neither its row nor a backup', async () => {
  // The handlers below share this object: markCompleted changes its status, and the next listing
  // then leaves it out.
  const row = { id: 'm1', status: 'enhancing', streaming_session_id: 'w1', media_id: 'm', created_at: Date.now() }
  left.wavs = []
  fakeDesktop.handle(saveQueue.getAllNonComplete, () => (row.status === 'complete' ? [] : [row as SaveQueueRow]))
  fakeDesktop.handle(saveQueue.update, () => ({ success: true as const }))
  fakeDesktop.handle(saveQueue.markCompleted, () => {
    row.status = 'complete'
    return { success: true as const, status: 'completed' as const }
  })
  render(<RecoveryBanner />)
  await expect.element(banner).toHaveTextContent(/^A recording has no AI notes/)
  // No dialog follows, since this button deletes nothing.
  await button('Keep as it is').click()
  await expect.element(banner).not.toBeInTheDocument()
  expect([row.status, deletions(), fakeDesktop.callsOf(saveQueue.delete)]).toEqual(['complete', [], []])
})

test('after a full disk, Recover saves the whole recording that this window still holds, not the cut WAV', async () => {
  // With the insert refused, the meeting never reaches the queue, and the window is left holding
  // the only whole copy of its audio.
  fakeDesktop.handle(saveQueue.insert, () => Promise.reject(new Error('database or disk is full')))
  const local = { isOfflineMode: true, offlineSessionId: 'w1', streamingSessionId: 'w1', skipEnhance: true }
  await meetingSaveService.startPipeline({ ...MEETING, ...local, audioBlob: new Blob(['whole']) })

  // Saving is faked as working only now, after the start that had to fail.
  await fakeMeetingSave()
  fakeDesktop.handle(offlineStreaming.persist, () => ({ ok: true, enqueued: true, hasAudio: true }))
  // Cleaning up the WAV empties the list, so a later scan finds nothing to offer.
  fakeDesktop.handle(audio.cleanupCompletedWav, () => {
    left.wavs = []
    return { deleted: true as const }
  })
  // Once the WAV has gaps, the banner must claim neither that the recording is safe on this
  // computer nor how long it is.
  left.wavs = left.wavs.map((wav) => ({ ...wav, hasGaps: true }))
  render(<RecoveryBanner />)
  await expect.element(banner).not.toHaveTextContent(/safe on this computer|2 min/)
  await button('Recover').click()
  await expect.element(banner).not.toBeInTheDocument()
  const audioBytes = new TextEncoder().encode('whole')
  // The bytes passed on are those of the blob held by the window, and no transcription is queued,
  // so the WAV was not used.
  expect(fakeDesktop.callsOf(offlineStreaming.persist)).toMatchObject([[{ sessionId: 'w1', audioBytes }]])
  expect(queued()).toEqual([])
})

test('a meeting in which no words were heard is recovered from its WAV, not saved again as it was', async () => {
  await fakeMeetingSave()
  const noWords = { ok: true, enqueued: false, hasAudio: false, code: 'NO_SEGMENTS' } as const
  fakeDesktop.handle(offlineStreaming.persist, () => noWords)
  await meetingSaveService.startPipeline({ ...MEETING, isOfflineMode: true, offlineSessionId: 'w1' })
  // A meeting without words is not kept as unsaved, so a recovery of w1 has no copy in the window
  // to prefer and turns to the WAV.
  expect(meetingSaveService.findUnsavedMeeting('w1')).toBeUndefined()
})

test('the WAV outlives a refusal, a failed job and a recording without sound, and goes once that has it', async () => {
  render(<RecoveryBanner />)
  // Waits for one more request than before, so each press is known to have reached the
  // transcription before the test goes on. A refused request counts as well.
  const recover = async () => {
    const before = queued().length
    await button('Recover').click()
    await expect.poll(queued).toHaveLength(before + 1)
  }
  await recover()
  // The end of a job with another id must not settle this row; only j1 does.
  endJob('another', { type: 'completed' })
  endJob('j1', { type: 'failed', errorMessage: 'The engine stopped.' })
  await expect.element(banner).toHaveTextContent('The engine stopped.')

  fakeDesktop.handle(offlineHub.transcribeFile, () => refusal('LOCAL_ENGINE_UNAVAILABLE', 'No engine.'))
  await recover()
  await expect.element(banner).toHaveTextContent('could not be transcribed on this computer. No engine.')

  fakeDesktop.handle(offlineHub.transcribeFile, () => ({ ok: true, queued: true, jobId: 'j2', position: 0 }) as const)
  finishWith(false)
  await recover()
  const saved = { jobId: 'j2', status: 'completed', path: LOST_WAV_PATH } as const
  // Has to be in place before the job ends, because the saved job is looked up in answer to that.
  fakeDesktop.handle(offlineHub.savedJobForRecording, () => saved)
  endJob('j2', { type: 'completed' })
  await expect.element(banner).toHaveTextContent('the sound did not fit')
  // Pressed directly, not through recover(), because no new request is expected: the saved job is
  // taken up again, and its sound is still missing.
  await button('Recover').click()
  await expect.element(banner).toHaveTextContent('the sound did not fit')
  expect(deletions()).toEqual([])

  finishWith(true)
  // No button is pressed this time. The scan that the focus brings on finds that the recording now
  // has its sound, and only then is the WAV deleted.
  window.dispatchEvent(new Event('focus'))
  await expect.element(banner).not.toBeInTheDocument()
  // Two scans at once may both delete it.
  expect([new Set(deletions()), queued().length]).toEqual([new Set([LOST_WAV_PATH]), 3])
  expect(queued()[0]).toMatchObject({ audioPath: LOST_WAV_PATH, sttModelId: 'whisper-small', cloudSyncOptedOut: false })
})

// The path decides whether an earlier job belongs to the WAV. In the first case it is written out
// by hand and still has to match; in the last it names w2, so the WAV of w1 stays and is offered.
test.each<[string, SavedJobMatch, string[]]>([
  ['completed on this file', { jobId: 'j0', status: 'completed', path: 'c:/data/active-w1.wav' }, [LOST_WAV_PATH]],
  ['running on this file', { jobId: 'j0', status: 'running', path: LOST_WAV_PATH }, [LOST_WAV_PATH]],
  ['completed on another file', { jobId: 'j0', status: 'completed', path: 'c:/data/active-w2.wav' }, []],
])('an earlier job that is %s is taken up without being asked', async (_, job, deleted) => {
  fakeDesktop.handle(offlineHub.savedJobForRecording, () => job)
  render(<RecoveryBanner />)
  // A second scan overlaps with the first.
  window.dispatchEvent(new Event('focus'))
  if (job.status === 'running') await expect.element(banner).toHaveTextContent('Recovering')
  if (deleted.length === 0) await expect.element(button('Recover')).toBeVisible()
  endJob('j0', { type: 'completed' })
  await expect.poll(deletions).toEqual(deleted)
  // The recovery is finished once where the file matches and not at all where it does not, even
  // though two scans overlap. Nothing is transcribed a second time.
  expect([fakeDesktop.callsOf(meetingRecovery.finishRecover).length, queued()]).toEqual([deleted.length, []])
})

test('a recording does not wait to be recovered while that is under way', async () => {
  const { result: count } = renderHook(useRecoverableCount)
  render(<RecoveryBanner />)
  await expect.poll(() => count.current).toBe(1)
  await button('Recover').click()
  await expect.poll(() => count.current).toBe(0)
  // A scan during the recovery still finds the WAV on disk, and must not turn the row back into
  // one that waits.
  window.dispatchEvent(new Event('focus'))
  await expect.element(banner).toHaveTextContent('Recovering')
  endJob('j1', { type: 'failed', errorMessage: 'The engine stopped.' })
  await expect.poll(() => count.current).toBe(1)
})

test('a recording that was put away and comes back is offered and counted again', async () => {
  // The row is marked as gone while its WAV is still on disk. The count believes the mark until
  // the banner is shown, after which the recording is offered and counted again.
  useRecoveryStates.setState({ [lostWav().sessionId]: { type: 'gone' } })
  const { result: count } = renderHook(useRecoverableCount)
  await expect.poll(() => count.current).toBe(0)
  render(<RecoveryBanner />)
  await expect.element(banner).toBeVisible()
  await expect.poll(() => count.current).toBe(1)
})

test('a recording whose summary was cancelled is recovered all the same', async () => {
  render(<RecoveryBanner />)
  await button('Recover').click()
  await expect.poll(queued).toHaveLength(1)
  const saved = { jobId: 'j1', status: 'completed', path: LOST_WAV_PATH } as const
  // The cancelled job did leave a completed recording, and that is what counts: the recovery is
  // finished with j1 and the WAV can go.
  fakeDesktop.handle(offlineHub.savedJobForRecording, () => saved)
  endJob('j1', { type: 'cancelled' })
  await expect.element(banner).not.toBeInTheDocument()
  expect([deletions(), fakeDesktop.callsOf(meetingRecovery.finishRecover)]).toEqual([[LOST_WAV_PATH], [['j1']]])
})

test('a recording of unknown origin waits for the choice', async () => {
  // Without the hint it is not known where the meeting was recorded, so nothing may be queued
  // until a route is picked.
  fakeDesktop.handle(meeting.getLocalModeHint, () => Promise.reject(new Error('No database')))
  render(<RecoveryBanner />)
  await button('Recover').click()
  await expect.element(button('This computer')).toHaveFocus()
  expect(queued()).toEqual([])
  await userEvent.keyboard('{Enter}')
  await expect.poll(queued).toHaveLength(1)
  // Here no saved recording stands behind the cancelled job, so the row goes back to its Recover
  // button.
  endJob('j1', { type: 'cancelled' })
  await expect.element(button('Recover')).toBeVisible()
})

test('a cloud meeting whose discard was cut short can only be kept here', async () => {
  left.wavs = [lostWav({ isDiscardPending: true })]
  fakeDesktop.handle(meeting.getLocalModeHint, () => 'cloud' as const)
  render(<RecoveryBanner />)
  await button('Recover').click()
  // The route is not asked for: the WAV goes straight to the transcription on this computer, opted
  // out of cloud sync, where an ordinary recovery sends false.
  await expect.poll(queued).toMatchObject([{ cloudSyncOptedOut: true }])
  endJob('j1', { type: 'cancelled' })
  await expect.element(button('Recover')).toBeVisible()
})

test('a stuck save stands for its WAV, stays when it cannot be deleted, and takes the WAV with it', async () => {
  // offline_json ties the save m1 to the WAV w1, so the two are offered as one recording and not
  // as two.
  const row = {
    id: 'm1',
    title: 'Budget',
    status: 'failed',
    created_at: Date.now(),
    offline_json: '{"offlineSessionId":"w1"}',
  }
  let rows = [row as SaveQueueRow]
  fakeDesktop.handle(saveQueue.getAllNonComplete, () => rows)
  fakeDesktop.handle(saveQueue.delete, () => ({ success: false, error: 'Locked' }))
  const events: SaveEvent[] = []
  // What on() returns is handed to onTestFinished, so the listener does not stay for later tests.
  onTestFinished(saveEvents.on('save-event', (event) => events.push(event)))
  render(<RecoveryBanner />)
  await expect.element(banner).toHaveTextContent(/A previous recording was interrupted.*Budget/)
  await confirmDiscard()
  await expect.element(banner).toHaveTextContent('It could not be discarded.')
  // The row has to go first: while it is locked, the sound is not touched.
  expect(deletions()).toEqual([])

  fakeDesktop.handle(saveQueue.delete, () => {
    rows = []
    return { success: true as const }
  })
  await confirmDiscard()
  await expect.element(banner).not.toBeInTheDocument()
  // The single event comes from the second try, as the failed one must not report an end. The
  // sound is then asked to be deleted under the id of the save and under that of its recording.
  expect(events).toEqual([{ type: 'recovery-complete', sessionId: 'm1' }])
  expect(deletions()).toEqual(['m1', 'w1'])
})
