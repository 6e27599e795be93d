/*
 * Checks how the sound of a meeting and the screen recording made beside it become one film, with
 * the screenshots moved to the meeting's time. The offset rules get a table that needs no files.
 * The other tests start from addMeeting, which stores a recording and a screen session with real
 * media, then call the handlers as a page would and look at the rows, the staging folder and the
 * film itself. They run ffmpeg and ffprobe by name, so both must be on the PATH.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { insertTranscribeJob, recordStagingIdOnJob } from '@main/database/local/transcribe-queue'
import { updateRows } from '@main/database/rows'
import { getSyncRow } from '@main/database/sync/pending-sync'
import { markUploading } from '@main/database/sync/pending-sync-states'
import { getSession, updateSession } from '@main/database/uploads/recording-sessions'
import { measureDuration } from '@main/media/duration'
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { OPUS, recordWebm } from '@test/fixtures/recorded-webm'
import { addScreenRecording } from '@test/fixtures/screen-recording'
import { inBursts, soundSteps } from '@test/fixtures/sound-timing'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test } from 'vitest'
import { carryScreenshots } from './carry-screenshots'
import { resolveVideoStartOffset } from './offset'
import { serveMeetingVideo } from './serve'

/**
 * File and row names in the tests below follow from this id: `talk.wav`, `talk.screen.webm`,
 * `row-talk`.
 */
const ID = asStagingId('talk')
const VIDEO = { clientStagingId: ID, screenSessionId: 'screen-1' }

/** A meeting of 8 seconds, of which the last 6 have a picture. */
function addMeeting() {
  const stored = setUpStoredData()
  const { db, userDataDir, recordings } = stored
  // Registers the handlers that the tests reach through `desktop.offline.queue`; without it
  // attachMeetingVideo and the screenshot calls have nobody to answer them.
  serveMeetingVideo({ recordings })
  const { audioPath } = addLocalRecording(
    db,
    userDataDir,
    ADA,
    { clientStagingId: ID, title: 'Budget' },
    { sync_scope: 'local' },
  )
  // Real sound of 8 s replaces what lies at audioPath, hence `-y`: the offset is worked out from
  // measured lengths.
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', 'sine=duration=8', audioPath])
  // Both are taken to end together, so the picture begins at 8 - 6 = 2 s, and the shot at 1 s of
  // the video belongs at 3 s of the meeting.
  const screen = { sessionId: 'screen-1', userId: ADA, duration: 6, shotsAt: [1] }
  const { path: videoPath } = addScreenRecording(db, userDataDir, screen)
  // Sorted, so that two listings can be compared as a whole to show that nothing was added or left
  // behind.
  const filesOf = () => readdirSync(join(userDataDir, 'offline-staging')).sort()
  return { ...stored, ...stored.desktop.offline.queue, audioPath, videoPath, filesOf }
}

/**
 * Searches all folders below the given one, so the copy in the staging folder and the picture of
 * the screen recording both count.
 */
const picturesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((path) => path.endsWith('.png'))

// With 600 and 60 the gap of 540 s is over the limit of 60, so lengths alone give `unknown`.
// Clocks 540.5 s apart are within 3 s of the gap, so the gap wins as `ends`; clocks 100 s apart
// are not, so they count themselves. A noted 539.2 is also near enough to 540, and the clocks, at
// 799 s, are not asked. In the last row the gap of 3 is close to 2.1, but after a crash the ends
// prove nothing and the noted start stays.
test.each([
  [{ audioSec: 31.13, videoSec: 28.452 }, 2.678, 'lengths'],
  [{ audioSec: 30, videoSec: 31 }, 0, 'lengths'],
  [{ audioSec: 30, videoSec: null }, 0, 'unknown'],
  [{ audioSec: 600, videoSec: 60 }, 0, 'unknown'],
  [{ audioSec: 600, videoSec: 60, isAudioCutByCrash: true }, 540, 'ends'],
  [{ audioSec: 600, videoSec: 60, audioStartedAt: 1000, videoStartedAt: 541_500 }, 540, 'ends'],
  [{ audioSec: 600, videoSec: 60, audioStartedAt: 1000, videoStartedAt: 101_000 }, 100, 'wall-clock'],
  [{ audioSec: 600, videoSec: 60, startsAtSec: 539.2, audioStartedAt: 1000, videoStartedAt: 800_000 }, 540, 'ends'],
  [{ audioSec: 60, videoSec: 20, startsAtSec: 2.1 }, 2.1, 'noted'],
  [{ audioSec: 60, videoSec: 57, startsAtSec: 2.1, isAudioCutByCrash: true }, 2.1, 'noted'],
])('with %o the picture begins after %d s, by its %s', (timing, offsetSec, source) => {
  expect(resolveVideoStartOffset(timing)).toEqual({ offsetSec, source })
})

test('a meeting gets its picture and screenshots at the right moment, once, and keeps its own sound', async () => {
  const { db, attachMeetingVideo, getScreenshots, deleteScreenshot, filesOf, shell, userDataDir } = addMeeting()
  expect(await attachMeetingVideo(VIDEO)).toMatchObject({ ok: true, alreadyAttached: false, screenshotCount: 1 })
  // The link is written by the handler in serve.ts once attaching has succeeded, not by the
  // attaching itself.
  expect(getSession(db, ADA, 'screen-1')?.transcript_id).toBe('local-staging:talk')

  const film = getSyncRow(db, `row-${ID}`)?.staging_audio_path ?? ''
  expect(film).toBe(join(userDataDir, 'offline-staging', 'talk.screen.webm'))
  // With 0 digits toBeCloseTo allows just under half a second either way, enough for the rounding
  // of packets by the encoder.
  expect(await measureDuration(film)).toBeCloseTo(8, 0)
  const packets = ['-v', 'error', '-select_streams', 'v:0', '-show_entries', 'packet=pts_time', '-of', 'csv=p=0']
  // ffprobe prints one time per video packet, and parseFloat stops after the first, which is where
  // the picture begins.
  expect(Number.parseFloat(execFileSync('ffprobe', [...packets, film], { encoding: 'utf8' }))).toBeCloseTo(2, 0)

  const reply = await getScreenshots(ID)
  const [shot] = reply.ok ? reply.screenshots : []
  expect(shot).toMatchObject({ timestamp: expect.closeTo(3, 0), width: 640, height: 360 })
  // Fetches by the address from the list, so the media handler has to find the row and the entry
  // anew for whoever is signed in at that moment.
  const fetchShot = () => shell.pages.fetch(shot?.url ?? '')
  expect((await fetchShot()).status).toBe(200)

  const files = filesOf()
  expect(files).toContain('talk.wav')
  // A second attach must find the film and the copied picture in place: the count is still 1 and
  // the folder is unchanged.
  expect(await attachMeetingVideo(VIDEO)).toMatchObject({ alreadyAttached: true, screenshotCount: 1 })
  expect(filesOf()).toEqual(files)

  // The same ids under another user: the lookup goes by user, so each call is refused and the
  // address known from before gives 404.
  setCurrentUserId(BEN)
  const refused = [
    await getScreenshots(ID),
    await attachMeetingVideo(VIDEO),
    await deleteScreenshot(ID, shot?.id ?? ''),
  ]
  expect(refused).toMatchObject([{ ok: false }, { ok: false }, { ok: false }])
  expect((await fetchShot()).status).toBe(404)

  setCurrentUserId(ADA)
  expect(await deleteScreenshot(ID, shot?.id ?? '')).toEqual({ ok: true })
  expect(await getScreenshots(ID)).toEqual({ ok: true, screenshots: [] })
  // The screen recording has its own.
  expect(picturesIn(userDataDir)).toEqual([expect.stringMatching(/^recordings/)])
})

test('a screen recording that was transcribed here has its screenshots', async () => {
  const { db, getScreenshots, videoPath } = addMeeting()
  // The job's sound is the screen recording itself, so no film is attached here and the shot keeps
  // its own id.
  const job = { job_id: 'job-1', user_id: ADA, audio_path: videoPath, source_panel: 'screen-recording' } as const
  insertTranscribeJob(db, { ...job, opts: '{}', display_name: null })
  // Must come before carryScreenshots, which is told only the user and the job and so has to learn
  // the recording from the job.
  recordStagingIdOnJob(db, job.job_id, ID)
  await carryScreenshots(ADA, job.job_id)
  expect(await getScreenshots(ID)).toMatchObject({ screenshots: [{ id: 'shot-screen-1-1' }] })
})

test('a video that was trimmed first keeps its place in the meeting', async () => {
  const { db, attachMeetingVideo } = addMeeting()
  // Of the 6 s, 2 were cut at the start and 1 at the end. The 6 s began at 2 s of the meeting, so
  // what is left begins at 2 + 2 = 4.
  updateSession(db, ADA, 'screen-1', { duration_sec: 3, cut_start_sec: 2, cut_end_sec: 1 })
  expect(await attachMeetingVideo(VIDEO)).toMatchObject({ ok: true, offsetSec: expect.closeTo(4, 1) })
})

test('the sound that a page has recorded plays evenly in the film', async () => {
  const { db, userDataDir, attachMeetingVideo } = addMeeting()
  const path = join(userDataDir, 'offline-staging', 'talk.webm')
  writeFileSync(path, inBursts(recordWebm(['sine=duration=8'], OPUS)))
  // Points the row at the new file, so that the film is made with this sound and not with the WAV
  // from addMeeting.
  updateRows(db, 'offline_pending_sync', { staging_audio_path: path }, 'client_staging_id = ?', ID)
  expect(await attachMeetingVideo(VIDEO)).toMatchObject({ ok: true })
  const steps = soundSteps(getSyncRow(db, `row-${ID}`)?.staging_audio_path ?? '')
  // Checks both extremes, since an average would hide a single burst.
  expect([Math.min(...steps) >= 18, Math.max(...steps) <= 22]).toEqual([true, true])
})

test('a refusal leaves the recording as it was', async () => {
  const { db, attachMeetingVideo, filesOf, audioPath } = addMeeting()
  const before = filesOf()
  const codeOf = async (video = VIDEO) => {
    const reply = await attachMeetingVideo(video)
    return reply.ok ? 'ok' : reply.code
  }
  // An id that could climb out of a folder is refused as input, before a session is looked for.
  expect(await codeOf({ ...VIDEO, screenSessionId: '../x' })).toBe('INVALID_INPUT')
  expect(await codeOf({ ...VIDEO, screenSessionId: 'screen-2' })).toBe('VIDEO_MISSING')

  // It starts on its way to the cloud while its film is being made.
  const attaching = codeOf()
  // Runs while codeOf is still waiting, as that call was not awaited; the row therefore changes
  // between the start of the work and its end.
  markUploading(db, `row-${ID}`)
  expect(await attaching).toBe('WRITE_FAILED')

  // A file that exists on many systems but lies outside the app's own folders must count as no
  // video.
  updateSession(db, ADA, 'screen-1', { mp4_path: '/etc/hosts' })
  expect(await codeOf()).toBe('VIDEO_MISSING')
  // After four refusals of different kinds no half-made film or copied picture may remain, and the
  // row must still name the first sound file.
  expect(filesOf()).toEqual(before)
  expect(getSyncRow(db, `row-${ID}`)?.staging_audio_path).toBe(audioPath)
})

test('a film that does not fit on the disk is not begun, and is made once there is room', async () => {
  const { attachMeetingVideo, filesOf, videoPath } = addMeeting()
  const before = filesOf()
  // Kept so that the video can be cut back to its true length; growing a file by truncateSync only
  // adds zeros at the end, and the real bytes survive.
  const { size } = statSync(videoPath)
  // Larger than the disk, of which it takes nothing.
  truncateSync(videoPath, 2 ** 43)
  expect(await attachMeetingVideo(VIDEO)).toMatchObject({
    ok: false,
    code: 'WRITE_FAILED',
    error: expect.stringContaining('no room'),
  })
  expect(filesOf()).toEqual(before)
  truncateSync(videoPath, size)
  expect(await attachMeetingVideo(VIDEO)).toMatchObject({ ok: true })
})
