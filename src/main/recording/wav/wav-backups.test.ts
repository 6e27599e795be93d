/*
 * Exercises the backups end to end, from the calls that a page makes down to the bytes on a real
 * disk. `setUp` gives two windows on one `WavBackups`, and the tests play them against each other:
 * one writes, crashes or finalises while the other scans, reads or discards. Files are laid out
 * beforehand with `put` and compared whole afterwards, header included. Time-dependent tests
 * switch to a fake clock before the writer starts, since a watchdog takes its interval at
 * creation.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createMeetingSession, getMeetingSession } from '@main/database/meetings/meeting-sessions'
import { insertSaveQueueItem } from '@main/database/meetings/save-queue'
import { setCurrentUserId } from '@main/session'
import { assessWavHeader, WAV_HEADER_BYTES } from '@shared/audio/wav'
import { SECOND } from '@shared/time/durations'
import { ADA, BEN, openTestDatabase } from '@test/fixtures/database'
import { desktopOf } from '@test/fixtures/desktop-of'
import { limitFileSize } from '@test/fixtures/full-disk'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test, vi } from 'vitest'
import { setRecordingState } from '../state'
import { hasUnsavedSound } from '../unsaved-sound'
import { FLUSH_INTERVAL_MS, Flusher } from './flusher'
import { backupHeader } from './header'
import { PART_BYTES } from './reading'
import { startWavBackups } from './start'

const STALLED = 'recording:wav-writer-stalled'

/**
 * The user and the recording state outlive a single test, so both are set anew here. The shell and
 * the database must be in place before the backups start.
 */
function setUp() {
  const shell = installFakeShell()
  const db = openTestDatabase()
  const [page, otherPage] = [shell.openWindow().page, shell.openWindow().page]
  setCurrentUserId(ADA)
  setRecordingState({ kind: 'none' })
  const backups = startWavBackups()
  onTestFinished(async () => {
    await backups.stop()
    // A crash makes a page give up its unsaved sound, which would otherwise still count in the
    // next test.
    for (const each of [page, otherPage]) each.emit('crashed')
  })
  const pathOf = (name: string) => join(backups.folder, name)
  const put = (name: string, content: string | Buffer) => {
    // The folder need not exist yet when a test puts its first file there.
    mkdirSync(backups.folder, { recursive: true })
    writeFileSync(pathOf(name), content)
    return pathOf(name)
  }
  const files = () => readdirSync(backups.folder).sort()
  return {
    db,
    backups,
    page,
    otherPage,
    audio: desktopOf(page).audio,
    other: desktopOf(otherPage).audio,
    pathOf,
    put,
    files,
  }
}

function useFakeClock() {
  // `performance` is in the list because the watchdog measures ages with it; without it the ticks
  // would run while no time passed. `Date` stays real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
}

/**
 * Each ASCII character is one byte, so two of them make one 16-bit sample.
 */
const pcm = (text: string) => Buffer.from(text)
/**
 * A finalised file, with its true data size in the header.
 */
const wav = (text: string, rate = 16_000) => Buffer.concat([backupHeader(rate, text.length), pcm(text)])
/**
 * What a lost writer leaves behind: the sound is there, but the header still gives 0 data bytes.
 */
const crashedWav = (text: string, rate = 16_000) => Buffer.concat([backupHeader(rate, 0), pcm(text)])

// None of the nine calls waits for the one before, so the order within each window has to come
// from the main process. The first chunk has no writer and is dropped without an error, and
// starting 'c' finalises 'b'.
test('two windows write their own files, in order, without waiting for replies', async () => {
  const { audio, other, pathOf, files } = setUp()
  await Promise.all([
    audio.writeChunk(pcm('no writer')),
    audio.startWriter('a', 16_000),
    other.startWriter('b', 48_000),
    audio.writeChunk(pcm('a1')),
    other.writeChunk(pcm('b1')),
    audio.writeChunk(pcm('a2')),
    audio.finalizeWriter(),
    other.writeChunk(pcm('b2')),
    other.startWriter('c', 16_000),
  ])
  expect(files()).toEqual(['active-c.wav', 'completed-a.wav', 'completed-b.wav'])
  expect(readFileSync(pathOf('completed-a.wav'))).toEqual(wav('a1a2'))
  expect(readFileSync(pathOf('completed-b.wav'))).toEqual(wav('b1b2', 48_000))
  // Session 'c' is still open in the other window.
  await expect(audio.startWriter('c', 16_000)).rejects.toThrow('Another window')
})

test('a second start of a session never empties or replaces a file', async () => {
  const { audio, put } = setUp()
  // 'old.?' is two whole samples and half of a third.
  const [active, completed] = [put('active-s.wav', crashedWav('old.?')), put('completed-s.wav', wav('done'))]
  // The header on disk says 16,000, so 8,000 cannot continue this file.
  await expect(audio.startWriter('s', 8_000)).rejects.toThrow('another format')
  await audio.startWriter('s', 16_000)
  await audio.writeChunk(pcm('new.'))
  await audio.finalizeWriter()
  // The odd fifth byte is gone, so 'new.' begins on a whole sample. The finalised file keeps its
  // active name, because the completed one is taken and must not be replaced.
  expect([readFileSync(active), readFileSync(completed)]).toEqual([wav('old.new.'), wav('done')])
})

test('the file of a lost page can be recovered at once, and not before', async () => {
  const { audio, other, page, otherPage } = setUp()
  useFakeClock()
  const { filePath } = await audio.startWriter('s', 8_000)
  // 8,000 bytes at 8,000 samples of 2 bytes a second are the 0.5 seconds expected below. The usual
  // rate of 16,000 would give 0.25, so this also shows that the rate is read from the header.
  await audio.writeChunk(Buffer.alloc(8_000))
  expect(await other.scanOrphans()).toEqual([])
  expect(await other.repairOrphanWav(filePath)).toEqual({ ok: false, reason: 'recording' })
  // Neither by path nor by session can another window delete a file that is being written.
  expect([await other.discardOrphan(filePath), await other.discardBySession('s')]).toEqual([null, { deleted: 0 }])

  page.emit('crashed')
  expect(await other.scanOrphans()).toMatchObject([
    { sessionId: 's', filePath, state: 'active', estimatedDurationSec: 0.5 },
  ])
  expect(await other.repairOrphanWav(filePath)).toMatchObject({ ok: true, dataBytes: 8_000 })
  // Four times the stall threshold: the watchdog of the lost page must have been stopped.
  vi.advanceTimersByTime(60 * SECOND)
  expect(otherPage.pushed(STALLED)).toEqual([])
})

test('a long recording is read whole while it grows and is finalised', async () => {
  const { audio, other } = setUp()
  // With its header the file is 50 bytes longer than two parts, so reading it takes at least
  // three. The seven-byte pattern does not divide a part evenly, so a part taken from the wrong
  // place would not match.
  const sound = Buffer.alloc(2 * PART_BYTES + 6, 'seven..')
  await audio.startWriter('s', 16_000)
  expect(await other.recoverForSession('s'), 'a header alone').toBeNull()
  await audio.writeChunk(sound)

  // The read runs against an append and the renaming at the end, which is the case that
  // `readOfSession` retries.
  const [read] = await Promise.all([
    other.recoverForSession('s'),
    audio.writeChunk(pcm('more')),
    audio.finalizeWriter(),
  ])
  const bytes = Buffer.from(read ?? [])
  expect(assessWavHeader(bytes, bytes.length)).toEqual({ trustworthy: true })
  // The size in the header came with the first part, yet it has to fit everything that was read
  // after it.
  expect(bytes.readUInt32LE(40)).toBe(bytes.length - WAV_HEADER_BYTES)
  // Whether 'more' was caught is a matter of timing, so only the earlier sound is compared.
  expect(bytes.subarray(WAV_HEADER_BYTES, WAV_HEADER_BYTES + sound.length).equals(sound)).toBe(true)
})

test('a full disk is reported once, keeps what was written, and leaves later sound at its time', async () => {
  const { audio, backups, page, otherPage, pathOf } = setUp()
  useFakeClock()
  await audio.startWriter('s', 16_000)
  await audio.writeChunk(pcm('kept'))
  expect([backups.hasGaps('s'), hasUnsavedSound()]).toEqual([false, false])
  // The file holds 44 + 4 bytes by now, so only two more fit: 'ha' of 'half' is written and the
  // rest fails.
  limitFileSize(WAV_HEADER_BYTES + 6)
  for (const chunk of ['half', 'lost']) await expect(audio.writeChunk(pcm(chunk))).rejects.toThrow('EFBIG')
  limitFileSize('unlimited')
  // Room on the disk does not undo the loss; both marks stay.
  expect([backups.hasGaps('s'), hasUnsavedSound()]).toEqual([true, true])

  // One second short of the threshold.
  vi.advanceTimersByTime(14 * SECOND)
  expect(otherPage.pushed(STALLED)).toEqual([])
  // 40 seconds in all since the last write. The stall is reported at 15 and not again in the 25
  // that follow.
  vi.advanceTimersByTime(26 * SECOND)
  // Of 12 bytes received, the 4 of 'kept' count as written. The two bytes of 'half' that reached
  // the disk do not, which leaves 8 pending.
  const report = {
    sessionId: 's',
    lastWriteAgeMs: 15_000,
    chunksReceived: 3,
    chunksWritten: 1,
    appendErrorCount: 2,
    pendingBytes: 8,
  }
  expect(otherPage.pushed(STALLED)).toMatchObject([
    [{ ...report, firstAppendError: 'EFBIG: file too large, write', driveRoot: '/' }],
  ])

  await audio.writeChunk(pcm('on'))
  await audio.writeChunk(pcm('!!'))
  // Two writes but one message, as only the first of them ends the stall.
  expect(otherPage.pushed('recording:wav-writer-recovered')).toEqual([[{ sessionId: 's', stalledForMs: 40_000 }]])
  vi.advanceTimersByTime(16 * SECOND)
  // A recovered writer can stall again and is then reported anew.
  expect(otherPage.pushed(STALLED)).toHaveLength(2)
  await audio.finalizeWriter()
  // 'half' and 'lost' take up 8 bytes: the 'ha' that was written and six zeros. 'on' therefore
  // starts at data byte 12, where it would be without the fault.
  expect(readFileSync(pathOf('completed-s.wav'))).toEqual(wav('keptha\0\0\0\0\0\0on!!'))
  page.emit('crashed')
  expect(hasUnsavedSound()).toBe(false)
})

test('a start on a full disk fails and leaves no file, and its sound counts as unsaved until the page gives it up', async () => {
  const { audio, files } = setUp()
  // Less than the 44 bytes of a header, so not even that can be written.
  limitFileSize(10)
  await expect(audio.startWriter('s', 16_000)).rejects.toThrow('EFBIG')
  expect([files(), await audio.getBackupStatus(), hasUnsavedSound()]).toEqual([[], { isOpen: false }, true])
  // There is no file to delete, but the call still releases the unsaved sound.
  await audio.cleanupCompletedWav('s')
  expect(hasUnsavedSound()).toBe(false)
})

test('a pause is no stall, and the count starts again at its end', async () => {
  const { audio, page } = setUp()
  useFakeClock()
  await audio.startWriter('s', 16_000)
  setRecordingState({ kind: 'live', paused: true })
  // Long enough for four stalls, had the pause not moved the count along at each tick.
  vi.advanceTimersByTime(60 * SECOND)
  setRecordingState({ paused: false })
  // The 60 paused seconds do not count, so the age is 14 seconds here and reaches 15 with the next
  // step.
  vi.advanceTimersByTime(14 * SECOND)
  expect(page.pushed(STALLED)).toEqual([])
  vi.advanceTimersByTime(SECOND)
  // -1, because no chunk was received at all.
  expect(page.pushed(STALLED)).toMatchObject([[{ lastChunkAgeMs: -1 }]])
})

test('steady writes do not put off a flush, and a slow disk gets one flush at a time', async () => {
  useFakeClock()
  const running: (() => void)[] = []
  // Each flush lasts until the test calls its `resolve`, which plays the slow disk.
  const flusher = new Flusher(() => new Promise((resolve) => running.push(resolve)))
  // Schedules every 50 ms over five intervals. If each call put the flush off, none would have
  // begun by the end; if flushes could overlap, there would be several.
  for (let elapsedMs = 0; elapsedMs < 5 * FLUSH_INTERVAL_MS; elapsedMs += 50) {
    flusher.schedule()
    await vi.advanceTimersByTimeAsync(50)
  }
  expect(running).toHaveLength(1)
  // Ending the first flush starts the one that was asked for meanwhile. Ending the second starts
  // nothing, as no write has come since, so the number is 2 both times.
  for (const index of [0, 1]) {
    running[index]?.()
    await vi.advanceTimersByTimeAsync(0)
    expect(running).toHaveLength(2)
  }
})

test.each([
  { content: crashedWav('abcd'), reply: { ok: true, dataBytes: 4, patched: true }, after: wav('abcd') },
  { content: wav('abcd'), reply: { ok: true, dataBytes: 4, patched: false } },
  { content: wav(''), reply: { ok: false, reason: 'empty' } },
  { content: pcm('RIFF'), reply: { ok: false, reason: 'not_wav' } },
  { content: Buffer.alloc(99, 'text'), reply: { ok: false, reason: 'not_wav' } },
])('repair: $reply', async ({ content, reply, after = content }) => {
  // Where a case names no `after`, the file must come out of the repair as it went in.
  const { audio, put, pathOf } = setUp()
  const path = put('active-s.wav', content)
  // Recovery corrects only headers with our tags, so the 99 bytes of text must come back
  // untouched. The four-byte file is left out of this check.
  if (reply.reason === 'not_wav' && content.length > WAV_HEADER_BYTES) {
    expect(Buffer.from((await audio.recoverForSession('s')) ?? []), 'read as it is').toEqual(content)
  }
  expect(await audio.repairOrphanWav(path)).toEqual(reply)
  // Read back through the call that does not correct headers, so this shows what the repair left
  // on the disk.
  expect(Buffer.from((await audio.getOrphanWav(path)) ?? [])).toEqual(after)
  expect(await audio.repairOrphanWav(pathOf('active-gone.wav'))).toEqual({ ok: false, reason: 'missing' })
})

test('no path or id leads to anything but a backup', async () => {
  const { audio, backups, put, pathOf } = setUp()
  // The outside file has a proper backup name and content, so only its place can be the reason for
  // refusing it.
  const [screenRecording, outside] = [put('screen.webm', 'video'), put('../active-x.wav', crashedWav('secret'))]
  // The reverse case: the name and place are right, but the link leads out of the folder.
  symlinkSync(outside, pathOf('active-link.wav'))
  // The last path is relative and names no folder at all.
  for (const path of [outside, screenRecording, backups.folder, pathOf('active-link.wav'), 'active-x.wav']) {
    expect([await audio.getOrphanWav(path), await audio.discardOrphan(path)]).toEqual([null, null])
    expect(await audio.repairOrphanWav(path)).toEqual({ ok: false, reason: 'path_escape' })
    expect(await audio.markDiscardPending(path)).toEqual({ success: false, error: 'Path escape' })
  }
  for (const id of ['', '.', 'a\\b', 'a\0', '/../../active-x']) {
    // A start rejects such an id, whereas reading and discarding answer as if there were nothing
    // to find.
    await expect(audio.startWriter(id, 16_000)).rejects.toMatchObject({ code: 'BAD_INPUT' })
    expect([await audio.recoverForSession(id), await audio.discardBySession(id)]).toEqual([null, { deleted: 0 }])
  }
  // The link is not reachable through its session id either, and the scan skips it because a link
  // is not a regular file.
  expect([await audio.recoverForSession('link'), await audio.scanOrphans()]).toEqual([null, []])
  expect([screenRecording, outside].map(existsSync)).toEqual([true, true])
})

test('the mark of a discard outlives finalising, and goes with the Undo or with the files', async () => {
  const { audio, put, files } = setUp()
  put('completed-keep.wav', wav('..'))
  const { filePath } = await audio.startWriter('s', 16_000)
  // Gives undefined when the session is not offered, so the checks for true and false also prove
  // that it was found.
  const isMarked = async () => (await audio.scanOrphans()).find(({ sessionId }) => sessionId === 's')?.isDiscardPending
  await audio.markDiscardPending(filePath)
  await audio.finalizeWriter()
  expect(await isMarked()).toBe(true)
  // `filePath` is still the active name, though the file has been renamed: the mark can be set and
  // cleared under either state.
  await audio.clearDiscardPending(filePath)
  expect(await isMarked()).toBe(false)

  // The earlier file is completed by now, so this start creates a second one for the same session.
  await audio.startWriter('s', 16_000)
  await audio.markDiscardPending(filePath)
  // Two files, the active and the completed one. The writer is the caller's own, so it is closed
  // and not a reason to refuse.
  expect(await audio.discardBySession('s')).toEqual({ deleted: 2 })
  // The listing shows the whole folder, so nothing else of session 's' may be left in it.
  expect([files(), await audio.getBackupStatus()]).toEqual([['completed-keep.wav'], { isOpen: false }])
  expect(await audio.cleanupCompletedWav('keep')).toEqual({ deleted: true })
  expect(await audio.cleanupCompletedWav('keep')).toEqual({ deleted: false, reason: 'not_found' })
})

test("the next account neither sees, hears nor deletes the last one's recordings", async () => {
  const { audio, db, put } = setUp()
  // Starting the writer while ADA is signed in is what records her as the owner of 'hers'.
  await Promise.all([audio.startWriter('hers', 16_000), audio.writeChunk(pcm('..')), audio.finalizeWriter()])
  // 'saved' has no such record; it is hers through the row in the save queue. 'unknown' has
  // neither.
  insertSaveQueueItem(db, ADA, { id: 'meeting', streaming_session_id: 'saved' })
  const paths = ['hers', 'saved', 'unknown'].map((id) => put(`completed-${id}.wav`, wav('..')))
  const offered = async () => (await audio.scanOrphans()).map(({ sessionId }) => sessionId).sort()

  // Null is nobody signed in, who must see as little as the other account.
  for (const userId of [BEN, null]) {
    setCurrentUserId(userId)
    expect(await offered()).toEqual(['unknown'])
    expect([await audio.recoverForSession('hers'), await audio.getOrphanWav(paths[0] ?? '')]).toEqual([null, null])
    // The replies are not looked at here. That all three did nothing shows at the end, when ADA
    // still finds every file.
    await Promise.all([
      audio.discardBySession('hers'),
      audio.cleanupCompletedWav('hers'),
      audio.discardOrphan(paths[1] ?? ''),
    ])
  }
  setCurrentUserId(ADA)
  expect(await offered()).toEqual(['hers', 'saved', 'unknown'])
})

test("a meeting's backup is linked to its row, and a second name outlives the backup", async () => {
  const { audio, backups, db, pathOf } = setUp()
  createMeetingSession(db, { id: 'm', title: 'Call', detectionMethod: 'manual' })
  // The link is made only for this kind of recording and only with a meeting id.
  setRecordingState({ kind: 'meeting', meetingSessionId: 'm' })
  await Promise.all([audio.startWriter('s', 16_000), audio.writeChunk(pcm('talk'))])
  expect(getMeetingSession(db, 'm')).toMatchObject({ recording_session_id: 's' })

  // The writer was not finalised by the page, yet the file outside the folder has its full header
  // and sound below.
  expect(await backups.linkFinished('s', pathOf('../kept.wav'))).toBe(true)
  expect(await audio.cleanupCompletedWav('s')).toEqual({ deleted: true })
  // Deleting the backup removes one name of the file; the sound remains under the other.
  expect(readFileSync(pathOf('../kept.wav'))).toEqual(wav('talk'))
  // With the backup gone there is nothing left to link, which is answered with false and not with
  // an error.
  expect(await backups.linkFinished('s', pathOf('../again.wav'))).toBe(false)
})
