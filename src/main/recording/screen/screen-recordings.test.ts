/*
 * Drives the screen recorder through the calls that a page makes and judges it by the files and
 * rows that result. Each test calls setUp for a fresh recorder, then either records media in
 * chunks or plants the files and row of a crash with leaveBehind. The media is made once by ffmpeg
 * when the module loads, and ffprobe and ffmpeg measure the finished films. Sending a chunk gives
 * nothing to wait for, so tests poll, or await a later call, before they rely on what was written.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmdirSync, statSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { insertTranscribeJob, recordStagingIdOnJob, setJobStatus } from '@main/database/local/transcribe-queue'
import type { Db } from '@main/database/statements'
import { createSession, getSession, updateSession } from '@main/database/uploads/recording-sessions'
import { enqueueUpload, removeUploadItem } from '@main/database/uploads/upload-queue'
import { setQuitting } from '@main/lifecycle'
import { startNotifications } from '@main/notifications'
import { findActiveJobUsingDir, findRecordingMadeInDir } from '@main/offline/jobs/queue/find-jobs'
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { mediaAddress } from '@shared/recordings/media-address'
import type { UploadedMediaIds } from '@shared/recordings/screen-session'
import { ADA, BEN } from '@test/fixtures/database'
import { limitFileSize } from '@test/fixtures/full-disk'
import { addSyncRow } from '@test/fixtures/local-recording'
import { OPUS, recordWebm, VP8 } from '@test/fixtures/recorded-webm'
import { inBursts, soundSteps } from '@test/fixtures/sound-timing'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test } from 'vitest'
import { startScreenshots } from '../screenshots/start'
import { startScreenRecordings } from './start'

/** It gets brighter, so that its brightness tells the time. There is a key frame every two seconds. */
const PICTURE = 'nullsrc=size=320x180:rate=10:duration=12,geq=lum=16+15*T:cb=128:cr=128'
/**
 * At ten pictures a second, 20 pictures between key frames are two seconds. The trim test relies
 * on this: its cut at 5 falls between the key frames at 4 and 6.
 */
const KEY_FRAMES = ['-g', '20']
const TONE = 'sine=sample_rate=48000:duration=12'

/**
 * Picture and sound in one file, twelve seconds each. The buffers from here on are shared by the
 * tests, so no test may change their bytes.
 */
const film = recordWebm([PICTURE, TONE], [...VP8, ...KEY_FRAMES, ...OPUS])
const silentFilm = recordWebm([PICTURE], [...VP8, ...KEY_FRAMES])
const sound = recordWebm([TONE], OPUS)
/**
 * Ends after three seconds and stands for sound that broke off, beside a picture of twelve.
 */
const shortSound = recordWebm(['sine=duration=3'], OPUS)
const shortPicture = recordWebm([PICTURE.replace('duration=12', 'duration=3')], VP8)
const PNG = `data:image/png;base64,${execFileSync('ffmpeg', [
  ...['-v', 'error', '-f', 'lavfi', '-i', 'color=size=8x6', '-frames:v', '1', '-f', 'image2pipe', '-c:v', 'png', '-'],
]).toString('base64')}`

/**
 * Builds a recorder with the real job lookups but a made-up disk. The disk object is handed out
 * and read anew at each query, so a test that sets disk.low changes what the recorder sees next.
 */
function setUp() {
  const { db, desktop, page, shell, userDataDir } = setUpStoredData()
  startNotifications()
  const disk = { freeBytes: 10e9, freeGB: 10, low: false }
  const jobs = { findReader: findActiveJobUsingDir, findTranscript: findRecordingMadeInDir }
  const screenRecordings = startScreenRecordings(jobs, async () => disk)
  startScreenshots({ screenRecordings })
  onTestFinished(async () => screenRecordings.stop?.())
  const { recorder } = desktop

  const start = async () =>
    recorder.startRecording({ mimeType: 'video/webm;codecs=vp8,opus', nativeVideo: false, canvasVideo: false })
  // Picture and sound go through separate calls, all of the picture first. A track that is left
  // out sends no chunk at all, so its file need not appear.
  const send = (sessionId: string, { video, audio }: { video?: Buffer; audio?: Buffer }) => {
    for (const chunk of chunksOf(video)) recorder.sendChunk(sessionId, chunk)
    for (const chunk of chunksOf(audio)) recorder.sendAudioChunk(sessionId, chunk)
  }
  /** As a page does it: nothing is awaited between the last chunk and the stop. */
  const record = async (media: Parameters<typeof send>[1] = { video: film }) => {
    const { sessionId } = await start()
    send(sessionId, media)
    await recorder.stopRecording(sessionId)
    return recorder.convertToMp4(sessionId)
  }
  // Asks the recorder, not the database. That is more than a read: opening a recording can first
  // make its film, so tests that want the untouched row use getSession instead.
  const row = async (sessionId: string) => (await recorder.getSession(sessionId)) ?? expect.unreachable()
  /** What a crash leaves: files without an end, and a row that still records. */
  const leaveBehind = (sessionId: string, files: Record<string, Buffer>) => {
    const folder = join(userDataDir, 'recordings', 'temp', sessionId)
    mkdirSync(folder, { recursive: true })
    for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content)
    const [video, audio] = [join(folder, 'recording.webm'), join(folder, 'recording-audio.webm')]
    const paths = { temp_dir: folder, temp_video_path: video, temp_audio_path: audio }
    // Both paths are put in the row even when a test supplies only one of the files, or none.
    createSession(db, ADA, { session_id: sessionId, status: 'recording', recording_type: 'screen', ...paths })
    return folder
  }
  return { db, page, shell, disk, recorder, screenRecordings, start, send, record, row, leaveBehind }
}

/**
 * All ids are null unless given. A null set means that nothing has arrived at the other end, which
 * markUploaded must tell from a real upload.
 */
const ids = (some: Partial<UploadedMediaIds> = {}) => ({
  audioMediaId: null,
  videoMediaId: null,
  transcriptId: null,
  ...some,
})

function addJob(db: Db, jobId: string, path: string): void {
  const file = { audio_path: path, opts: '{}', source_panel: 'screen-recording', display_name: null } as const
  insertTranscribeJob(db, { job_id: jobId, user_id: ADA, ...file })
}

/**
 * The last chunk holds the rest: 25,000 bytes give chunks of 10,000, 10,000 and 5,000, and an
 * empty buffer gives none. With a fractional size there is still no gap or overlap, because
 * subarray rounds the end of one chunk and the start of the next alike.
 */
function chunksOf(media: Buffer = Buffer.alloc(0), size = 10_000): Buffer[] {
  return Array.from({ length: Math.ceil(media.length / size) }, (_, index) =>
    media.subarray(index * size, (index + 1) * size),
  )
}

function probe(path: string | null): { duration: number; streams: string[] } {
  const query = ['-v', 'error', '-show_entries', 'format=duration:stream=codec_type', '-of', 'json', path ?? '']
  const { format, streams } = JSON.parse(execFileSync('ffprobe', query).toString())
  const types = streams.map((stream: { codec_type: string }) => stream.codec_type)
  // Sorted, so that the order of the tracks inside the file does not matter to the expectations.
  return { duration: Number(format.duration), streams: types.sort() }
}

/**
 * Gives the times at which the first and last pictures begin, not where the last one ends: twelve
 * seconds at ten pictures a second end with 11.9. Packets may be stored out of display order,
 * hence the minimum and maximum. The filter removes the NaN of the empty last line.
 */
function pictureTimes(path: string): { first: number; last: number } {
  const query = ['-v', 'error', '-select_streams', 'v', '-show_entries', 'packet=pts_time', '-of', 'csv=p=0', path]
  const times = execFileSync('ffprobe', query).toString().split('\n').map(Number.parseFloat).filter(Number.isFinite)
  return { first: Math.min(...times), last: Math.max(...times) }
}

/**
 * Shrinks one picture to a single grey pixel, so the first byte of the output is its mean
 * brightness. No picture at that time gives 0.
 */
function brightnessAt(path: string | null, second: number): number {
  const picture = ['-frames:v', '1', '-vf', 'scale=1:1,format=gray', '-f', 'rawvideo', '-']
  return execFileSync('ffmpeg', ['-v', 'error', '-ss', `${second}`, '-i', path ?? '', ...picture])[0] ?? 0
}

test('what a page records becomes a film with its length, which only its owner can play', async () => {
  const { shell, record } = setUp()
  const { sessionId, mp4Path, duration } = await record({ video: film, audio: sound })
  expect(probe(mp4Path)).toEqual({ duration: expect.closeTo(12, 1), streams: ['audio', 'video'] })
  expect(duration).toBeCloseTo(12, 1)

  const address = mediaAddress({ kind: 'recording', sessionId }, 1)
  // Both ends of an HTTP range count, so bytes 4 to 9 are six bytes and match subarray(4, 10).
  const part = await shell.pages.fetch(address, { headers: { Range: 'bytes=4-9' } })
  expect([part.status, part.headers.get('Content-Type')]).toEqual([206, 'video/webm'])
  expect(Buffer.from(await part.arrayBuffer())).toEqual(readFileSync(mp4Path ?? '').subarray(4, 10))
  // The same address is asked for again. The lookup takes the current user, so another user gets
  // the answer for a missing file.
  setCurrentUserId(BEN)
  expect((await shell.pages.fetch(address)).status).toBe(404)
})

test.each([
  { name: 'with sound', media: { video: film, audio: sound } },
  { name: 'without any sound', media: { video: silentFilm } },
])('at the end of a recording $name its seekable film is there already', async ({ media }) => {
  const { recorder, start, send } = setUp()
  // The delay must be known before the first chunk, since that chunk begins the seekable copy, and
  // becomeSeekable takes the copy only if its delay equals the one asked for.
  const { sessionId, tempWebmPath } = await start()
  // The picture waits for sound that an echo canceller delays.
  expect(await recorder.setAudioLatency(sessionId, 0.25)).toBe(true)
  send(sessionId, media)
  await recorder.stopRecording(sessionId)
  // Read between the stop and the conversion, because the conversion moves this file to its final
  // place. Equal bytes afterwards prove that the copy was used and no film was made anew.
  const copy = readFileSync(`${tempWebmPath}.part`)
  const { mp4Path, duration } = await recorder.convertToMp4(sessionId)
  expect(readFileSync(mp4Path ?? '').equals(copy)).toBe(true)
  // Precision 0 allows half a second, which leaves room for the quarter second by which the
  // picture is moved.
  expect([duration, probe(mp4Path).duration]).toEqual([expect.closeTo(12, 0), expect.closeTo(12, 0)])
  expect(pictureTimes(mp4Path ?? '').first).toBeCloseTo(0.25, 1)
})

test('the seekable film gives up its room before the recording would have to stop', async () => {
  const { disk, recorder, start, send } = setUp()
  const { sessionId, tempWebmPath } = await start()
  const hasCopy = () => existsSync(`${tempWebmPath}.part`)
  send(sessionId, { video: film.subarray(0, film.length / 2) })
  // Chunks are written in the background, so the copy appears some time after the send.
  await expect.poll(hasCopy).toBe(true)
  // With enough room the same query leaves the copy alone, which shows that the low disk is what
  // removes it below.
  await recorder.getDiskSpace()
  expect(hasCopy()).toBe(true)
  disk.low = true
  await recorder.getDiskSpace()
  expect(hasCopy()).toBe(false)
  send(sessionId, { video: film.subarray(film.length / 2) })
  await recorder.stopRecording(sessionId)
  const { mp4Path } = await recorder.convertToMp4(sessionId)
  // The second half went only to the recording, so the full length shows that the film was made
  // from that file.
  expect(probe(mp4Path)).toEqual({ duration: expect.closeTo(12, 1), streams: ['audio', 'video'] })
})

test('sound that came in bursts plays evenly, and a real gap in it stays', async () => {
  const { record } = setUp()
  // The expression is 0 up to packet 299 and 2000 from packet 300 on, which makes one real gap on
  // top of the bursts.
  const { mp4Path } = await record({ video: inBursts(film, '2000*gte(N\\,300)') })
  const steps = soundSteps(mp4Path ?? '')
  // Exactly one step may be that long. The others must lie between 18 and 22, so the bursts are
  // evened out without the gap being closed.
  expect(steps.filter((step) => step > 1900)).toHaveLength(1)
  expect(Math.max(...steps.filter((step) => step < 1900))).toBeLessThanOrEqual(22)
  expect(Math.min(...steps)).toBeGreaterThanOrEqual(18)
})

test('a late chunk or call for one recording does not touch the next', async () => {
  const { recorder, start, send, record, row } = setUp()
  const first = await record()
  const second = await start()
  // Sound is sent under the old id on both tracks. If it reached the running recording, its file
  // would differ from the film, or a sound file would appear; both are checked after the stop.
  send(first.sessionId, { video: sound, audio: sound })
  send(second.sessionId, { video: film })
  await expect(recorder.convertToMp4(first.sessionId)).rejects.toThrow(/^SESSION_MISMATCH/)
  await expect(recorder.stopRecording('')).rejects.toThrow(/^SESSION_ID_REQUIRED/)
  for (const refused of [recorder.trimVideo(second.sessionId, 0, 1), recorder.markUploaded(second.sessionId, ids())]) {
    await expect(refused).rejects.toThrow(/^SESSION_ACTIVE/)
  }
  // Deleting answers with a result instead of rejecting, unlike the calls above.
  expect(await recorder.deleteSession(second.sessionId)).toMatchObject({ success: false })

  expect(await recorder.discardRecording(first.sessionId)).toEqual({ discarded: 'stored' })
  expect([existsSync(first.mp4Path ?? ''), (await row(second.sessionId)).status]).toEqual([false, 'recording'])
  await recorder.stopRecording(second.sessionId)
  expect(readFileSync(second.tempWebmPath).equals(film)).toBe(true)
  expect(existsSync(second.audioPath)).toBe(false)

  // A stopped recording still counts as the active one until it is converted, so discarding it
  // here answers differently from the stored one above.
  expect(await recorder.discardRecording(second.sessionId)).toEqual({ discarded: 'active' })
  expect(existsSync(dirname(second.tempWebmPath))).toBe(false)
  await expect(recorder.discardRecording(second.sessionId)).rejects.toThrow(/^SESSION_NOT_FOUND/)
})

test('a recording whose page is lost, or that another one replaces, is finished', async () => {
  const { page, recorder, start, send, row } = setUp()
  const replaced = await start()
  send(replaced.sessionId, { video: film })
  // Starting again without a stop is what replaces the first recording.
  const lost = await start()
  send(lost.sessionId, { video: film })
  // Comes after the chunks and is awaited, so that they are taken in before the page crashes.
  await recorder.getDiskSpace()
  page.emit('crashed')
  // No call asks for the films here. They are finished in the background, so the list is polled
  // until both have a status and a length.
  for (const { sessionId } of [replaced, lost]) {
    await expect
      .poll(async () => (await recorder.getSessions()).find((each) => each.session_id === sessionId))
      .toMatchObject({
        status: 'stopped',
        duration_sec: expect.closeTo(12, 1),
      })
    expect(probe((await row(sessionId)).mp4_path).duration).toBeCloseTo(12, 1)
  }
})

test.each([
  { left: 'the seekable film', hasRoom: true },
  { left: 'what was recorded, from which the film is made when it is opened', hasRoom: false },
])('a quit leaves $left', async ({ hasRoom }) => {
  const { db, disk, recorder, screenRecordings, start, send } = setUp()
  const { sessionId, tempWebmPath } = await start()
  send(sessionId, { video: film })
  // The copy must exist first, or the case without room would pass with nothing to drop.
  await expect.poll(() => existsSync(`${tempWebmPath}.part`)).toBe(true)
  disk.low = !hasRoom
  await recorder.getDiskSpace()
  // This flag is shared by the whole process, so it is reset even if the test fails.
  setQuitting(true)
  onTestFinished(() => setQuitting(false))
  await screenRecordings.stop?.()
  // Read straight from the database, since opening the recording through the recorder would make
  // the missing film and hide what the quit left.
  const { status, mp4_path: filmPath } = getSession(db, ADA, sessionId) ?? expect.unreachable()
  expect([status, filmPath]).toEqual(['stopped', hasRoom ? tempWebmPath : null])
  // With room the seekable copy has taken the place of the recording under the same path, so the
  // bytes differ. Without room the raw recording is untouched and the row names no film yet.
  expect(readFileSync(tempWebmPath).equals(film)).toBe(!hasRoom)
  expect(readdirSync(dirname(tempWebmPath))).toEqual([basename(tempWebmPath)])
})

test('a recording that a crash cut short is finished when it is first opened or sent', async () => {
  const { recorder, screenRecordings, leaveBehind } = setUp()
  // The unfinished copy is longer than the recording here, and must still go: only the recording
  // itself is kept after a crash.
  const files = { 'recording.webm': film.subarray(0, film.length / 2), 'recording.webm.part': film }
  const folder = leaveBehind('opened', files)
  await screenRecordings.afterStartUp?.()
  expect(readdirSync(folder)).toEqual(['recording.webm'])
  leaveBehind('sent', { 'recording.webm': film })
  leaveBehind('empty', { 'recording.webm': Buffer.alloc(0) })
  const listed = (await recorder.getSessions()).map(({ session_id, status }) => [session_id, status])
  // A file without a byte cannot become a film, so its session fails while the others count as
  // stopped.
  expect(Object.fromEntries(listed)).toEqual({ opened: 'stopped', sent: 'stopped', empty: 'failed' })

  const opened = await recorder.getSession('opened')
  // Half of the bytes hold roughly six of the twelve seconds.
  expect(opened?.duration_sec).toBeGreaterThan(5)
  expect(probe(opened?.mp4_path ?? null).duration).toBeCloseTo(opened?.duration_sec ?? 0, 1)
  // A page that is reloaded asks once more.
  const [video, audio, audioAgain] = await Promise.all([
    recorder.openUploadFile('sent', 'video'),
    recorder.openUploadFile('sent', 'audio'),
    recorder.openUploadFile('sent', 'audio'),
  ])
  expect(video?.size).toBeGreaterThan(film.length / 2)
  expect(audio?.size).toBeGreaterThan(1000)
  expect(audioAgain?.size).toBe(audio?.size)
  expect(await recorder.openUploadFile('empty', 'video')).toBeNull()
})

test('a film that is made only after a crash has its picture and sound in step', async () => {
  const { db, recorder, start, row, leaveBehind } = setUp()
  const { sessionId } = await start()
  await recorder.setPictureLag(sessionId, 3)
  // A delay of 0.9 is refused and 0.06 is accepted; the row then holds the accepted one.
  expect(await Promise.all([0.9, 0.06].map((delay) => recorder.setAudioLatency(sessionId, delay)))).toEqual([
    false,
    true,
  ])
  await recorder.setStartChoices(sessionId, 'local', 'de', 'Slides')
  const choices = { start_engine: 'local', start_language: 'de', friendly_name: 'Slides' }
  expect(await row(sessionId)).toMatchObject({ video_delay_sec: 0.06, video_lag_sec: 3, ...choices })

  const files = { 'recording.webm': silentFilm, 'recording-audio.webm': sound }
  leaveBehind('late', files)
  for (const id of ['delayed', 'noticed late']) leaveBehind(id, { ...files, 'recording.webm': shortPicture })
  // Delay and lag add up: 0.4 and 3 put the first picture at 3.4.
  updateSession(db, ADA, 'delayed', { video_delay_sec: 0.4, video_lag_sec: 3 })
  // A lag of 11 would push three seconds of picture past the end of twelve seconds of sound, so it
  // is limited to 12 - 3 = 9.
  updateSession(db, ADA, 'noticed late', { video_lag_sec: 11 })
  // Here the picture is longer than the sound, so fitting it to the end of the sound would leave
  // no room for a lag. The lag of 1 must hold all the same.
  leaveBehind('half the sound', { ...files, 'recording-audio.webm': sound.subarray(0, sound.length / 2) })
  updateSession(db, ADA, 'half the sound', { video_lag_sec: 1 })
  const nativePath = join((await row('late')).temp_dir ?? '', 'recording-native.mp4')
  execFileSync('ffmpeg', ['-v', 'error', '-i', '-', '-t', '8', '-c:v', 'libx264', nativePath], { input: silentFilm })
  // The row now names the eight-second film instead of recording.webm. The sound began four
  // seconds before it, so 12 - 4 = 8 seconds of sound belong to the picture.
  updateSession(db, ADA, 'late', { temp_video_path: nativePath, audio_lead_sec: 4 })
  // Listing the sessions comes first, as it turns rows that still record after a crash into
  // stopped ones.
  await recorder.getSessions()
  expect(pictureTimes((await row('delayed')).mp4_path ?? '').first).toBeCloseTo(3.4)
  // Three seconds of picture end with the twelve of the sound.
  expect(pictureTimes((await row('noticed late')).mp4_path ?? '').first).toBeCloseTo(9, 0)
  expect(pictureTimes((await row('half the sound')).mp4_path ?? '').first).toBeCloseTo(1)
  const late = await row('late')
  expect(probe(late.mp4_path).duration).toBeCloseTo(8, 0)
  // The words are heard in this file, and shown beside the film.
  await recorder.openUploadFile('late', 'audio')
  // The lead is cut from the sound file too. With its twelve seconds kept, each word would be
  // timed four seconds late against the film.
  expect(probe(late.temp_audio_path).duration).toBeCloseTo(8, 0)
})

test('what does not fit on a full disk is missing, and the person is told once; the rest is kept', async () => {
  const { shell, recorder, start } = setUp()
  const { sessionId, tempWebmPath } = await start()
  const chunks = chunksOf(film, film.length / 12)
  const sendAll = async (some: Buffer[]) => {
    for (const chunk of some) recorder.sendChunk(sessionId, chunk)
    await recorder.getDiskSpace()
  }
  await sendAll(chunks.slice(0, 4))
  // The four chunks must be on the disk before the limit is set, or it would hit one of them.
  await expect.poll(() => statSync(tempWebmPath).size).toBe(Buffer.concat(chunks.slice(0, 4)).length)
  // Leaves 100 bytes for the fifth chunk, so it is written in part and then fails. That part is
  // not counted in the size, and the next chunk that fits is written over it.
  limitFileSize(Buffer.concat(chunks.slice(0, 4)).length + 100)
  await sendAll(chunks.slice(4, 6))
  await expect.poll(() => shell.notifications.shown).toHaveLength(1)
  limitFileSize('unlimited')
  // Chunks five and six are lost. The later ones keep their own times, so the film is still about
  // twelve seconds long, with a gap inside.
  await sendAll(chunks.slice(6))
  await recorder.stopRecording(sessionId)
  const { mp4Path } = await recorder.convertToMp4(sessionId)
  expect(probe(mp4Path).duration).toBeCloseTo(12, 0)
  expect(shell.notifications.shown).toHaveLength(1)
})

test.each([
  { name: 'sound that lasts', audio: sound },
  { name: 'sound that died early', audio: shortSound },
])('a picture is joined with $name, and is never cut by it', async ({ audio }) => {
  const { recorder, start, send } = setUp()
  const { sessionId } = await start()
  send(sessionId, { video: silentFilm, audio })
  // A refused delay changes nothing, and the next valid one is used for the film. Here it comes
  // after the chunks, which is early enough for a film that is joined after the stop.
  expect(await recorder.setAudioLatency(sessionId, 0.9)).toBe(false)
  expect(await recorder.setAudioLatency(sessionId, 0.25)).toBe(true)
  await recorder.stopRecording(sessionId)
  const { mp4Path } = await recorder.muxCanvasVideo(sessionId)
  expect(probe(mp4Path).streams).toEqual(['audio', 'video'])
  // An echo canceller has delayed the sound, so the picture comes later too.
  const { first, last } = pictureTimes(mp4Path)
  expect(first).toBeCloseTo(0.25, 2)
  // The last picture begins at 11.9 and is moved by 0.25 to about 12.15. Three seconds of sound
  // must not shorten that.
  expect(last).toBeGreaterThan(11.9)
})

test('sound that did not fit on the disk is joined when the recording is opened, and no trim loses it before', async () => {
  const { db, recorder, start, send, row, leaveBehind } = setUp()
  const { sessionId, tempWebmPath } = await start()
  send(sessionId, { video: silentFilm, audio: sound })
  await recorder.setAudioLatency(sessionId, 0.25)
  await recorder.stopRecording(sessionId)
  // The joined film would be written here.
  const partPath = join(dirname(tempWebmPath), 'recording-finished.webm.part')
  // A folder under this name makes writing the file fail, as a full disk would. The silent film is
  // then returned instead of an error.
  mkdirSync(partPath)
  const { mp4Path: silentPath } = await recorder.muxCanvasVideo(sessionId)
  expect(probe(silentPath).streams).toEqual(['video'])

  rmdirSync(partPath)
  // While the recording waits in the upload queue, opening it must not swap the file that is being
  // sent. Once the item is removed, the next opening joins the sound.
  enqueueUpload(db, ADA, { id: 'u', session_id: sessionId, friendly_name: 'Demo' })
  expect((await row(sessionId)).mp4_path, 'while it is sent').toBe(silentPath)
  removeUploadItem(db, ADA, 'u')
  const { mp4_path: filmPath } = await row(sessionId)
  expect(probe(filmPath).streams).toEqual(['audio', 'video'])
  expect(pictureTimes(filmPath ?? '').first).toBeCloseTo(0.25, 2)

  const folder = leaveBehind('trimmed', { 'recording.webm': silentFilm, 'recording-audio.webm': sound })
  // A stopped session whose film is still the silent picture, with the sound beside it. The join
  // fails again because of the folder, and a trim would then delete sound that is in no film yet.
  updateSession(db, ADA, 'trimmed', { status: 'stopped', mp4_path: join(folder, 'recording.webm') })
  mkdirSync(join(folder, 'recording-finished.webm.part'))
  await expect(recorder.trimVideo('trimmed', 2, 6)).rejects.toThrow('would be lost')
  expect(existsSync(join(folder, 'recording-audio.webm'))).toBe(true)
})

test('sound outlasts a picture that broke off', async () => {
  const { recorder, start, send } = setUp()
  const { sessionId } = await start()
  send(sessionId, { video: shortPicture, audio: sound })
  await recorder.stopRecording(sessionId)
  const { mp4Path } = await recorder.muxCanvasVideo(sessionId)
  // The film is as long as its longer track: three seconds of picture, twelve of sound.
  expect(probe(mp4Path)).toEqual({ duration: expect.closeTo(12, 1), streams: ['audio', 'video'] })
})

test('sound that broke off is taken from the film, and sound without a picture is still a recording', async () => {
  const { recorder, record, row } = setUp()
  // The film carries its own twelve seconds of sound, and the separate file only three. The longer
  // sound is the one to send.
  const { sessionId } = await record({ video: film, audio: shortSound })
  await recorder.openUploadFile(sessionId, 'audio')
  expect(probe((await row(sessionId)).temp_audio_path).duration).toBeCloseTo(12, 1)
  // These bytes are not a video, so the film is made from the sound alone.
  const { mp4Path, duration } = await record({ video: Buffer.from('no film'), audio: sound })
  expect([probe(mp4Path).streams, duration]).toEqual([['audio'], expect.closeTo(12, 1)])
})

test('without any sound file the film stays silent', async () => {
  const { record } = setUp()
  expect(probe((await record({ video: silentFilm })).mp4Path).streams).toEqual(['video'])
})

test('a trim cuts the film, and its sound and screenshots with it', async () => {
  const { db, page, recorder, record, row } = setUp()
  const { sessionId, mp4Path: original } = await record({ video: film, audio: sound })
  const shots = []
  // Milliseconds from the start of the recording. The trim keeps 5 to 10 seconds, so the first and
  // last fall outside it.
  for (const timestamp of [1_000, 7_000, 8_000, 11_500]) {
    shots.push(await recorder.saveScreenshot(sessionId, { dataUrl: PNG, timestamp, width: 8, height: 6 }))
  }
  const brightness = brightnessAt(original, 5)
  // Between two key frames.
  const trimming = recorder.trimVideo(sessionId, 5, 10)
  // Deleted while the trim runs. The trim must not write back a list that it read earlier, or this
  // screenshot would return.
  await recorder.deleteScreenshot(sessionId, shots[2]?.id ?? '')
  // Whoever would send it now must not get what is being cut off.
  const opened = recorder.getSession(sessionId)
  const { mp4Path, duration } = await trimming
  expect(await opened).toMatchObject({ mp4_path: mp4Path, duration_sec: duration })
  expect(page.pushed('recorder:encoding-progress').at(-1)).toEqual([100, sessionId])
  expect([duration, probe(mp4Path).duration]).toEqual([expect.closeTo(5, 1), expect.closeTo(5, 1)])
  // Five seconds at ten pictures a second: the last picture begins at 4.9.
  expect(pictureTimes(mp4Path)).toEqual({ first: expect.closeTo(0, 1), last: expect.closeTo(4.9, 1) })
  // Precision -1 allows a difference below 5. Brightness rises by about 15 a second, so a film
  // that began at the key frame at 4 would fail.
  expect(brightnessAt(mp4Path, 0)).toBeCloseTo(brightness, -1)
  const { screenshots, cut_start_sec: cutStart, cut_end_sec: cutEnd } = await row(sessionId)
  // The screenshot at 7000 is left and moves by the five seconds cut off before it, to 2000.
  expect(JSON.parse(screenshots ?? '')).toMatchObject([{ timestamp: 2000 }])
  // Seconds removed at each end: 5 at the start, and 12 - 10 = 2 at the end.
  expect([cutStart, cutEnd]).toEqual([5, expect.closeTo(2, 0)])

  // The uncut film and its sound file are gone, so nothing that was cut off stays on the disk. The
  // sound is taken from the new film when it is next opened.
  expect(readdirSync(dirname(mp4Path)).sort()).toEqual([basename(mp4Path), 'screenshots'])
  await recorder.openUploadFile(sessionId, 'audio')
  expect(probe((await row(sessionId)).temp_audio_path)).toEqual({
    duration: expect.closeTo(duration, 1),
    streams: ['audio'],
  })
  await expect(recorder.trimVideo(sessionId, 3, 3)).rejects.toThrow('Invalid trim range')
  addJob(db, 'reader', mp4Path)
  await expect(recorder.trimVideo(sessionId, 0, 1)).rejects.toThrow('being transcribed')
  // The job has to end first, or the next trim would be refused because of it and not because of
  // the upload.
  setJobStatus(db, 'reader', 'completed')
  enqueueUpload(db, ADA, { id: 'u', session_id: sessionId, friendly_name: 'Demo' })
  await expect(recorder.trimVideo(sessionId, 0, 1)).rejects.toThrow('being sent')
})

test('what a crash has left of a trim is gone after the next start', async () => {
  const { db, recorder, screenRecordings, record } = setUp()
  const { sessionId } = await record({ video: film, audio: sound })
  const { mp4Path } = await recorder.trimVideo(sessionId, 4, 8)
  await recorder.openUploadFile(sessionId, 'audio')
  const listFiles = () => readdirSync(dirname(mp4Path)).sort()
  const files = listFiles()
  // The first is the name from before the trim, the second the name that a further trim would use.
  for (const name of ['recording.webm', 'recording-trimmed-trimmed.webm'])
    writeFileSync(join(dirname(mp4Path), name), film)
  addJob(db, 'reader', join(dirname(mp4Path), 'recording.webm'))
  await screenRecordings.afterStartUp?.()
  // The job reads only one of the two files, yet both stay: the clean-up waits until no job uses
  // the folder.
  expect(listFiles()).toHaveLength(files.length + 2)
  setJobStatus(db, 'reader', 'completed')
  await screenRecordings.afterStartUp?.()
  expect(listFiles()).toEqual(files)
})

test('an upload reads exact ranges, or learns why it cannot', async () => {
  const { recorder, record } = setUp()
  const { sessionId, mp4Path } = await record()
  const { size } = (await recorder.openUploadFile(sessionId, 'video')) ?? expect.unreachable()
  // The end does not count, as with subarray, so a read from 3 to size reaches the last byte.
  const read = (start: number, end: number) => recorder.readUploadRange(sessionId, 'video', start, end)
  expect(
    readFileSync(mp4Path ?? '')
      .subarray(3)
      .equals(await read(3, size)),
  ).toBe(true)
  // An empty range, a negative start, a fraction and a range far too long are refused for their
  // form alone.
  for (const [start, end] of [
    [0, 0],
    [-1, 5],
    [0, 1.5],
    [0, 1e9],
  ] as const) {
    await expect(read(start, end)).rejects.toThrow(/^UPLOAD_RANGE_INVALID/)
  }
  // The form is valid, but only one of the two bytes exists. Fewer bytes than asked for must be an
  // error, or the upload would send a damaged part.
  await expect(read(size - 1, size + 1)).rejects.toThrow(/^UPLOAD_RANGE_SHORT/)
  // The cast gets a wrong kind past the type checker, since the value comes from a page at run
  // time.
  await expect(recorder.openUploadFile(sessionId, 'picture' as 'video')).rejects.toThrow(/^UPLOAD_KIND_INVALID/)
  await recorder.discardRecording(sessionId)
  expect(await recorder.openUploadFile(sessionId, 'video')).toBeNull()
  await expect(read(0, 1)).rejects.toThrow(/^UPLOAD_FILE_GONE/)
})

test('the files of an uploaded recording go as soon as no transcription here reads them', async () => {
  const { db, recorder, screenRecordings, record, row } = setUp()
  const { sessionId, mp4Path } = await record()
  const isHere = () => existsSync(mp4Path ?? '')
  // Without a single id nothing was uploaded, so neither the status nor the files change.
  expect(await recorder.markUploaded(sessionId, ids())).toEqual({ released: false })
  expect([isHere(), (await row(sessionId)).status]).toEqual([true, 'stopped'])

  // This folder's path begins with the same text but is another folder. Its job stays open to the
  // end, so comparing bare prefixes would keep the files forever.
  addJob(db, 'neighbour', join(`${dirname(mp4Path ?? '')}-other`, 'recording.webm'))
  addJob(db, 'reader', mp4Path ?? '')
  expect(await recorder.markUploaded(sessionId, ids({ videoMediaId: 'm' }))).toEqual({ released: false })
  // The status changes at once, while the files wait for the reader. The next start releases them
  // and notes the time.
  expect([isHere(), (await row(sessionId)).status]).toEqual([true, 'uploaded'])
  setJobStatus(db, 'reader', 'completed')
  await screenRecordings.afterStartUp?.()
  expect([isHere(), (await row(sessionId)).files_released_at]).toEqual([false, expect.any(Number)])
})

test('a recording that was transcribed here opens its transcript', async () => {
  const { db, recorder, record } = setUp()
  const { mp4Path } = await record()
  addJob(db, 'job', mp4Path ?? '')
  recordStagingIdOnJob(db, 'job', asStagingId('talk'))
  setJobStatus(db, 'job', 'completed')
  // A finished job is not enough: the transcript is named only once its own row exists for this
  // user.
  expect((await recorder.getSessions())[0]?.transcript_id).toBeNull()
  addSyncRow(db, ADA, 'talk')
  expect((await recorder.getSessions())[0]?.transcript_id).toBe('local-staging:talk')
})

test('a folder outside our own is never deleted, whatever a row says', async () => {
  const { db, recorder, leaveBehind } = setUp()
  const outside = temporaryFolder()
  writeFileSync(join(outside, 'recording.webm'), film)
  for (const id of ['discarded', 'deleted', 'uploaded']) {
    leaveBehind(id, {})
    // Both the folder and the film point outside, so each of the three ways to remove files meets
    // a path that is not ours.
    updateSession(db, ADA, id, { status: 'stopped', temp_dir: outside, mp4_path: join(outside, 'recording.webm') })
  }
  await recorder.discardRecording('discarded')
  // Deleting still succeeds, because the session can go without its files.
  expect(await recorder.deleteSession('deleted')).toEqual({ success: true })
  expect(await recorder.markUploaded('uploaded', ids({ videoMediaId: 'm' }))).toEqual({ released: false })
  expect(existsSync(join(outside, 'recording.webm'))).toBe(true)
})

test('the film is saved where the person wants it, with the ending that it has', async () => {
  const { shell, recorder, record } = setUp()
  const { sessionId, mp4Path } = await record()
  const target = join(temporaryFolder(), 'demo.webm')
  shell.dialogs.answerSaveDialog(target)
  expect(await recorder.saveLocally(sessionId)).toEqual({ saved: true, filePath: target })
  expect(readFileSync(target).equals(readFileSync(mp4Path ?? ''))).toBe(true)
  // The suggested name has dots in its time, since a colon is not allowed in file names
  // everywhere, and ends like the film itself.
  expect(shell.dialogs.saveDialogs).toMatchObject([
    { defaultPath: expect.stringMatching(/^Screen recording \d{4}-\d\d-\d\d \d\d\.\d\d\.webm$/) },
  ])
  // Null is the answer of a person who cancels, and then the result names no path.
  shell.dialogs.answerSaveDialog(null)
  expect(await recorder.saveLocally(sessionId)).toEqual({ saved: false })
})
