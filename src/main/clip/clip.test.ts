/*
 * Cuts and saves recordings through the desktop calls, with ffmpeg doing the work, and measures
 * the files that come out. The generated media change at known times: the tone sounds from 20 to
 * 25 s and the picture turns white at 20 s, so where a change falls in a clip tells where the cut
 * was made. `setUp` puts one such recording on disk as Ada's staged recording `talk`, and its
 * `save` answers the save dialog before it asks for the clip. Some tests put a script in ffmpeg's
 * place to force a full disk or a scan that hangs.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, renameSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type ClipRequest, clip as clipSpace } from '@bridge/namespaces/clip'
import type { MediaReference } from '@bridge/namespaces/offline/media'
import { setCloudLocation } from '@main/cloud/addresses'
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { setCurrentAccessToken, setCurrentUserId } from '@main/session'
import { startUserFiles } from '@main/user-files/serve'
import { setMainWindow } from '@main/window/main-window'
import { asStagingId } from '@shared/ids'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { recordWebm } from '@test/fixtures/recorded-webm'
import { installFfmpeg } from '@test/fixtures/scripted-ffmpeg'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startWebServer } from '@test/fixtures/web-server'
import { expect, onTestFinished, test } from 'vitest'
import { readKeepRange, validateClipRange } from './arguments'
import { safeRecordingFileName } from './save-recording'
import { startClips } from './start'

/**
 * A sine of about 1000 Hz, as 6283 is about 2π times 1000, and silence for the rest of the 40 s.
 * The commas are escaped because a bare one would end the filter.
 */
const TONE_FROM_20_TO_25 = 'aevalsrc=between(t\\,20\\,25)*sin(6283*t):d=40:s=48000'
/** Black until 20 s, white after it, and a new picture only once a second. */
const WHITE_FROM_20 = "color=black:size=321x181:rate=1:duration=40,drawbox=color=white:t=fill:enable='gte(t,20)'"

const sound = recordWebm([TONE_FROM_20_TO_25], ['-c:a', 'libopus'])
const film = recordWebm([WHITE_FROM_20, TONE_FROM_20_TO_25], ['-c:v', 'libvpx', '-c:a', 'libopus'])
const silentFilm = recordWebm([WHITE_FROM_20], ['-c:v', 'libvpx'])

async function setUp(media: Buffer, extension = '.webm') {
  const { db, desktop, page, shell, userDataDir } = setUpStoredData()
  startUserFiles()
  setMainWindow(shell.openWindow())
  const service = startClips()
  // Registered at once, so that the service is stopped even if the test fails halfway.
  onTestFinished(async () => service.stop?.())
  const { audioPath } = addLocalRecording(db, userDataDir, ADA, { clientStagingId: 'talk' })
  const mediaPath = audioPath.replace(/\.wav$/, extension)
  // The fixture makes a .wav. The file is renamed to the extension under test and filled with the
  // media, and the database row must then be pointed to the new path.
  renameSync(audioPath, mediaPath)
  writeFileSync(mediaPath, media)
  db.prepare('UPDATE offline_pending_sync SET staging_audio_path = ?').run(mediaPath)

  const folder = temporaryFolder()
  // The path has to come out of the save dialog: one that was never chosen there is refused.
  const choose = async (name: string) => {
    shell.dialogs.answerSaveDialog(join(folder, name))
    return (await desktop.file.showSaveDialog()).filePath ?? ''
  }
  const save = async (clip: Partial<ClipRequest> & { name: string }) => {
    const { name, ...request } = clip
    const source = { kind: 'staging', id: asStagingId('talk') } as const
    // The default clip is 3 s long and starts half a second before the change at 20 s, so tone and
    // white are expected at 0.5 s.
    const defaults = { jobId: 'clip-1', source, startSec: 19.5, endSec: 22.5, mode: 'audio' as const }
    // `request` is spread last, so a test can replace any default, even the path just chosen.
    return desktop.clip.save({ ...defaults, outputPath: await choose(name), ...request })
  }
  const progress = () => page.pushed(clipSpace.onProgress.channel).flat()
  return { db, desktop, page, shell, folder, mediaPath, userDataDir, choose, save, progress }
}

function probe(path: string) {
  const query = ['-v', 'error', '-show_entries', 'stream=codec_type,duration,width,height', '-of', 'json', path]
  const { streams } = JSON.parse(execFileSync('ffprobe', query).toString()) as {
    streams: { codec_type: string; duration: string; width?: number; height?: number }[]
  }
  // Keyed by kind, so the keys tell which streams a file has. Two streams of one kind would show
  // as one.
  return Object.fromEntries(
    streams.map(({ codec_type, duration, width, height }) => [
      codec_type,
      { duration: Number(duration), width, height },
    ]),
  )
}

/** When the tone begins and the picture turns white, in seconds. */
function findChanges(path: string) {
  const filters = ['-af', 'silencedetect=n=-30dB:d=0.2', '-vf', 'blackdetect=d=0.05']
  // Both filters report in ffmpeg's log, which goes to stderr, so the shell joins it to stdout.
  // The second `sh` fills `$0`; what follows becomes `"$@"`.
  const log = execFileSync('sh', [
    '-c',
    'ffmpeg -hide_banner "$@" -f null - 2>&1',
    'sh',
    '-i',
    path,
    ...filters,
  ]).toString()
  // Takes the first match, the end of the first silence or black stretch. Without a match the
  // result is NaN, which fails the comparison.
  const at = (name: string) => Number(log.match(new RegExp(`${name}: ?([\\d.]+)`))?.[1])
  return { tone: at('silence_end'), white: at('black_end') }
}

test("a clip of a recorder's sound is exact, reports its progress, and replaces the file that was chosen", async () => {
  const { folder, save, progress } = await setUp(sound)
  // The upper-case extension must be accepted too, and the older file must give way to the new
  // one.
  writeFileSync(join(folder, 'clip.M4A'), 'an older clip')
  expect(await save({ name: 'clip.M4A' })).toEqual({ ok: true })
  const path = join(folder, 'clip.M4A')
  expect(probe(path).audio?.duration).toBeCloseTo(3, 1)
  expect(findChanges(path).tone).toBeCloseTo(0.5, 1)
  expect(progress().at(-1)).toEqual({ jobId: 'clip-1', phase: 'cut', percent: 100 })
  // The clip is written under a `.part` name first; nothing of that may remain.
  expect(readdirSync(folder)).toEqual(['clip.M4A'])
})

test('a clip of an odd-sized film begins with the picture that was on the screen', async () => {
  const { folder, save } = await setUp(film)
  expect(await save({ name: 'a.mp4', mode: 'video' })).toEqual({ ok: true })
  // 321 by 181 is rounded down to even numbers: trunc(321 / 2) * 2 is 320, and 181 becomes 180.
  expect(probe(join(folder, 'a.mp4'))).toMatchObject({ video: { width: 320, height: 180 }, audio: {} })
  expect(probe(join(folder, 'a.mp4')).video?.duration).toBeCloseTo(3, 1)
  // With one picture a second, the one on the screen at 19.5 s dates from 19 s and is black. A
  // clip that began with the next picture would be white from its start and show no black end at
  // 0.5 s.
  const { tone, white } = findChanges(join(folder, 'a.mp4'))
  expect([tone, white]).toEqual([expect.closeTo(0.5, 1), expect.closeTo(0.5, 1)])

  expect(await save({ name: 'sound of the film.m4a' })).toEqual({ ok: true })
  expect(Object.keys(probe(join(folder, 'sound of the film.m4a')))).toEqual(['audio'])
})

test('a film without sound gives a silent clip, and no clip of its sound', async () => {
  const { folder, save } = await setUp(silentFilm)
  expect(await save({ name: 'a.mp4', mode: 'video' })).toEqual({ ok: true })
  expect(Object.keys(probe(join(folder, 'a.mp4')))).toEqual(['video'])
  // The sound is optional in the arguments for a video clip (`0:a:0?`) but required for an audio
  // clip, so only the latter fails.
  expect(await save({ name: 'a.m4a' })).toMatchObject({ ok: false, code: 'no_audio' })
  expect(readdirSync(folder)).toEqual(['a.mp4'])
})

test('what cannot be cut is refused, and a file of that name stays as it was', async () => {
  const { db, desktop, folder, choose, save, mediaPath } = await setUp(sound)
  // Keeps the lookup of an unknown transcript on this machine, at a port where no server was
  // started.
  setCloudLocation({ apiUrl: 'http://127.0.0.1:1', webUrl: 'http://127.0.0.1:1' })
  writeFileSync(join(folder, 'a.m4a'), 'older')
  const talk = { kind: 'staging', id: asStagingId('talk') } as const
  const refused = async (clip: Partial<ClipRequest>, name = 'a.m4a') => {
    const reply = await save({ name, ...clip })
    return reply.ok ? 'ok' : `${reply.code}: ${reply.error}`
  }
  expect(await refused({ startSec: -1 })).toBe(
    'bad_input: The clip start and end must be numbers, and the start cannot be negative.',
  )
  expect(await refused({ startSec: Number.NaN })).toMatch('bad_input: The clip start and end must be numbers')
  // The name chosen is still `a.m4a`, which does not fit a video clip.
  expect(await refused({ mode: 'video' })).toBe('bad_input: The clip file name must end in .mp4.')
  expect(await refused({ outputPath: join(folder, 'never chosen.m4a') })).toMatch('bad_input')
  // A valid range, but the recording ends at 40 s, so this shows only after ffmpeg has run.
  expect(await refused({ startSec: 50, endSec: 60 })).toMatch('bad_input: The clip came out empty.')
  expect(await refused({ source: { kind: 'transcript', id: 'unknown' } })).toMatch('no_source')
  expect(await refused({ source: { kind: 'remote', url: 'https://example.com/a.webm' } })).toMatch('no_source')

  // The loop leaves the last argument, the output path, in `output`. Linking it to `/dev/full`
  // makes each write fail for lack of space, and then ffmpeg runs with the same arguments.
  const freeDisk = installFfmpeg('for output; do :; done; ln -s /dev/full "$output"; exec /usr/bin/env ffmpeg "$@"')
  expect(await refused({})).toMatch('disk_full')
  freeDisk()
  // The recording is Ada's, so for Ben the same id leads to no source.
  setCurrentUserId(BEN)
  expect(await refused({ source: talk })).toMatch('no_source')
  setCurrentUserId(ADA)
  // This path exists but lies outside the user's data. With the real file renamed as well, nothing
  // is left that may be cut.
  db.prepare('UPDATE offline_pending_sync SET staging_audio_path = ?').run('/etc/hostname')
  renameSync(mediaPath, `${mediaPath}.gone`)
  expect(await refused({ source: talk })).toMatch('no_source')
  // After all the refusals the folder holds the older file alone, with its old content.
  expect([readdirSync(folder), readFileSync(join(folder, 'a.m4a'), 'utf8')]).toEqual([['a.m4a'], 'older'])
  // `choose` falls back to an empty path, so this makes sure that it returned real ones above.
  expect(await choose('x')).toBe(join(folder, 'x'))
  expect(await desktop.clip.cancel('clip-1')).toBe(false)
})

test('a cancel leaves nothing behind', async () => {
  const { desktop, folder, save } = await setUp(film)
  // The whole film is asked for, so that the work lasts long enough to be cancelled.
  const saving = save({ name: 'a.mp4', mode: 'video', startSec: 0, endSec: 40 })
  // The partial file shows that ffmpeg has begun; a cancel before that would not test the clearing
  // up.
  await expect.poll(() => existsSync(join(folder, 'a.mp4.part'))).toBe(true)
  expect(await desktop.clip.cancel('clip-1')).toBe(true)
  expect(await saving).toMatchObject({ ok: false, code: 'cancelled' })
  expect(readdirSync(folder)).toEqual([])
})

test('a second clip of the same name does not write into the first', async () => {
  const { folder, save } = await setUp(film)
  const first = save({ name: 'a.mp4', mode: 'video', startSec: 0, endSec: 40 })
  await expect.poll(() => existsSync(join(folder, 'a.mp4.part'))).toBe(true)
  // The job id differs, so the refusal comes from the file name that both share. The full 40 s of
  // the first clip then show that it was not disturbed.
  expect(await save({ name: 'a.mp4', mode: 'video', jobId: 'clip-2' })).toMatchObject({ ok: false, code: 'failed' })
  expect(await first).toEqual({ ok: true })
  expect(probe(join(folder, 'a.mp4')).video?.duration).toBeCloseTo(40, 0)
})

test('a cloud recording is downloaded as the user, whose token goes to our own service alone', async () => {
  const seen: (string | undefined)[] = []
  const storage = await startWebServer((request, reply) => {
    seen.push(request.headers.authorization)
    reply.end(sound)
  })
  const apiUrl = await startWebServer((request, reply) => {
    // Other requests to the service may carry the token too, so just those for the media are
    // noted.
    if (request.url?.includes('/media/')) seen.push(request.headers.authorization)
    // Sends the download on to the second server, which is another origin.
    reply.writeHead(302, { Location: `${storage}/object` }).end()
  })
  // The local recording is the film; the sound comes from the server alone.
  const { folder, save, progress, userDataDir, shell, desktop } = await setUp(film)
  setCloudLocation({ apiUrl, webUrl: apiUrl })
  setCurrentAccessToken('token')
  const remote = { url: `${apiUrl}/api/v1/protected/media/download`, authToken: 'of the page' }
  expect(await save({ name: 'a.m4a', source: { kind: 'remote', ...remote } })).toEqual({ ok: true })
  // The service gets the session's token, not the one the page sent along, and the storage behind
  // the redirect gets none.
  expect(seen).toEqual(['Bearer token', undefined])
  expect(progress()).toContainEqual({ jobId: 'clip-1', phase: 'download', percent: 100 })
  expect(findChanges(join(folder, 'a.m4a')).tone).toBeCloseTo(0.5, 1)

  shell.dialogs.answerSaveDialog(join(folder, 'Kept.m4a'))
  // 19 to 24 s leaves 5 s of the downloaded sound.
  const keepRange = { startSec: 19, endSec: 24 }
  const saved = await desktop.recording.save({ mode: 'audio', defaultName: 'Kept', source: { remote, keepRange } })
  expect(saved).toMatchObject({ ok: true, fileName: 'Kept.m4a' })
  expect(probe(join(folder, 'Kept.m4a')).audio?.duration).toBeCloseTo(5, 1)
  // Neither the clip nor the saved recording may leave its download behind.
  expect(readdirSync(join(userDataDir, 'temporary'))).toEqual([])
})

test('a whole recording is saved: its film as it is, its sound as M4A, and only its id can show the file', async () => {
  const { desktop, shell, folder } = await setUp(film, '.mkv')
  const source = { stagingId: asStagingId('talk'), durationSec: 40 }
  shell.dialogs.answerSaveDialog(join(folder, 'Q3 plan.mkv'))
  // The characters a file name cannot hold are dropped from the suggestion, and the extension is
  // that of the source, as a whole film is copied byte for byte.
  const reply = await desktop.recording.save({ mode: 'video', defaultName: 'Q3: plan?', source })
  expect(shell.dialogs.saveDialogs.at(-1)).toMatchObject({
    defaultPath: 'Q3 plan.mkv',
    filters: [{ extensions: ['mkv'] }],
  })
  expect(reply).toMatchObject({ ok: true, fileName: 'Q3 plan.mkv', sizeBytes: film.length })
  expect(readFileSync(join(folder, 'Q3 plan.mkv')).equals(film)).toBe(true)

  // A path is refused even though the file was just saved there; the id from the reply is what
  // counts.
  expect(await desktop.recording.showSaved(join(folder, 'Q3 plan.mkv'))).toBe(false)
  expect(await desktop.recording.showSaved(reply.ok ? reply.savedId : '')).toBe(true)
  expect(shell.outside.shownInFolder).toEqual([join(folder, 'Q3 plan.mkv')])

  shell.dialogs.answerSaveDialog(join(folder, 'sound.m4a'))
  expect(await desktop.recording.save({ mode: 'audio', defaultName: ' ', source })).toMatchObject({ ok: true })
  expect(probe(join(folder, 'sound.m4a')).audio?.duration).toBeCloseTo(40, 0)
  // Null is a dialog closed without a choice.
  shell.dialogs.answerSaveDialog(null)
  expect(await desktop.recording.save({ mode: 'audio', defaultName: '', source })).toMatchObject({ code: 'cancelled' })

  shell.dialogs.answerSaveDialog(join(folder, 'parts.mp4'))
  // The ranges are out of order on purpose; together they make 1 + 2 = 3 s.
  const parts = {
    media: { stagingId: asStagingId('talk') },
    ranges: [
      { start: 24, end: 25 },
      { start: 19, end: 21 },
    ],
  }
  expect(await desktop.recording.save({ mode: 'video', defaultName: '', source: parts })).toMatchObject({ ok: true })
  expect(probe(join(folder, 'parts.mp4')).video?.duration).toBeCloseTo(3, 0)
  expect(readdirSync(folder)).toEqual(['Q3 plan.mkv', 'parts.mp4', 'sound.m4a'])
})

test('the pauses of a recording are looked for once until its sound changes, and only for its owner', async () => {
  const { db, desktop, mediaPath, folder, progress } = await setUp(sound)
  const map = (media: MediaReference) => desktop.offline.media.silenceMap(media, 'scan')
  const talk = { stagingId: asStagingId('talk') }
  // A second reference to the same file, to show that the result belongs to the file and not to
  // the id that asked.
  upsertLocalAudioPath(db, ADA, 'in-cloud', mediaPath)
  // A fixed time of change, which can be set again after the file is rewritten.
  utimesSync(mediaPath, 1, 1)

  const begun = join(folder, 'begun')
  // Leaves a mark once it has begun, then hangs, so the cancel surely meets a running scan. `exec`
  // lets the sleep take over the script's own process.
  const removeFfmpeg = installFfmpeg(`touch '${begun}'; exec sleep 60`)
  const cancelled = map(talk)
  await expect.poll(() => existsSync(begun)).toBe(true)
  expect(await desktop.clip.cancel('scan')).toBe(true)
  expect(await cancelled).toMatchObject({ ok: false, code: 'cancelled' })
  removeFfmpeg()

  const near = (time: number) => expect.closeTo(time, 1)
  const silences = [
    { start: near(0), end: near(20) },
    { start: near(25), end: near(40) },
  ]
  expect(await map(talk)).toEqual({ ok: true, silences })
  expect(progress().at(-1)).toEqual({ jobId: 'scan', phase: 'scan', percent: 100 })
  // Zeros of the same length and with the same time look like the old file but hold no sound to
  // scan, so the silences can only come from the first result.
  writeFileSync(mediaPath, Buffer.alloc(sound.length))
  utimesSync(mediaPath, 1, 1)
  expect(await map({ transcriptId: 'in-cloud' })).toEqual({ ok: true, silences })
  // With another time the file is scanned again, and now the zeros make it fail.
  utimesSync(mediaPath, 2, 2)
  expect(await map(talk)).toMatchObject({ code: 'failed' })

  // An unknown staging id is not made good by a transcript id that would be found.
  expect(await map({ stagingId: asStagingId('gone'), transcriptId: 'in-cloud' })).toMatchObject({ code: 'no_source' })
  setCurrentUserId(BEN)
  expect(await map(talk)).toMatchObject({ code: 'no_source' })
})

// 10.1 - 10 gives slightly less than 0.1 and passes only because it is rounded to milliseconds.
// 21,600 s is still allowed; a text in the last column is the error expected.
test.each([
  [10, 10.1, 0.1],
  [0, 21_600, 21_600],
  [1, 1.05, 'The clip end must be after its start.'],
  [0, 21_600.5, 'A clip can be at most 6 hours long.'],
])('a clip from %d to %d s', (startSec, endSec, expected) => {
  const validate = () => validateClipRange(startSec, endSec).durationSec
  if (typeof expected === 'string') expect(validate).toThrow(expected)
  else expect(validate()).toBe(expected)
})

// A negative start, an empty range, a start given as text and no range at all each give null
// instead of an error.
test.each([
  [
    { startSec: 30, endSec: 90 },
    { startSec: 30, durationSec: 60 },
  ],
  [{ startSec: -1, endSec: 90 }, null],
  [{ startSec: 10, endSec: 10 }, null],
  [{ startSec: '1', endSec: 90 }, null],
  [undefined, null],
])('the kept range %j', (range, expected) => expect(readKeepRange(range)).toEqual(expected))

// A tab becomes a space while a null character vanishes, and a blank title gets a name of its own.
// The last title is cut to 66 characters of 3 bytes each, 198 bytes in UTF-8.
test.each([
  ['Q3: plan / review?', 'Q3 plan review'],
  ['Notes...', 'Notes'],
  ['   ', 'Recording'],
  ['a\tb\u0000c', 'a bc'],
  ['会'.repeat(99), '会'.repeat(66)],
])('the title %j as a file name', (title, name) => expect(safeRecordingFileName(title)).toBe(name))
