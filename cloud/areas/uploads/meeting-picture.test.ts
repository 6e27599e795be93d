/*
 * Sends a meeting's sound and then a shorter screen video of it through the upload routes, and
 * checks with ffprobe what the cloud made of the two. The video starts four seconds into the
 * meeting, so its picture must move while the sound covers the full length.
 */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Media, StartedUpload } from '@shared/cloud/uploads'
import { startTestCloud } from '@test/fixtures/cloud'
import { putBytes, storedFiles } from '@test/fixtures/cloud/stored-files'
import { OPUS, recordWebm, VP8 } from '@test/fixtures/recorded-webm'
import { inBursts, soundSteps } from '@test/fixtures/sound-timing'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'

const PICTURE = 'testsrc=duration=3:size=320x180:rate=10'

/** When the first packet of a stream is shown, and the last one. */
function timesOf(film: string, stream: 'a' | 'v'): (number | undefined)[] {
  const args = ['-v', 'error', '-select_streams', stream, '-show_entries', 'packet=pts_time', '-of', 'csv=p=0', film]
  // The output has one time per line, and the empty last line is dropped. A stream without packets
  // gives two undefined values.
  const times = execFileSync('ffprobe', args, { encoding: 'utf8' }).split('\n').filter(Boolean).map(Number.parseFloat)
  return [times[0], times.at(-1)]
}

test('the video of a meeting gets the whole sound of it, and its picture at the right moment', async () => {
  const meeting = inBursts(recordWebm(['sine=duration=8'], OPUS))
  // This video has three seconds of sound of its own, which the meeting's eight seconds must
  // replace.
  const recorded = recordWebm([PICTURE, 'sine=duration=3'], [...VP8, ...OPUS])
  const cloud = await startTestCloud()
  const [mara] = await cloud.createTwoAccounts()
  const post = <Reply>(path: string, body: object) => cloud.call<Reply>(mara, 'POST', path, body)
  async function send(bytes: Buffer, contentType: string, start: object, completion: object = {}) {
    const request = { filename: 'Talk.webm', contentType, sizeBytes: bytes.length, ...start }
    const { mediaId, sessionId, uploadUrl } = (await post<StartedUpload>('/upload/start', request)).body
    await putBytes(uploadUrl, bytes, contentType)
    const complete = { mediaId, skipAutoTranscription: true, ...completion }
    expect((await post('/upload/complete', complete)).status).toBe(200)
    // Completing again must change nothing: the status is past 'uploading' by then, so the picture
    // is not joined and shifted a second time.
    expect((await post('/upload/complete', complete)).status).toBe(200)
    return { mediaId, sessionId }
  }
  const sound = await send(meeting, 'audio/webm', { sourceType: 'meeting' })
  // The shared session id is how the joiner finds the sound that belongs to this video.
  const video = { sourceType: 'desktop-screen-recording', sessionId: sound.sessionId }
  const readFilm = async () => {
    // The film is read through the sound's media, which offers the video of its session.
    const { originalVideoUrl = '' } = (await cloud.call<Media>(mara, 'GET', `/media/${sound.mediaId}`)).body
    const path = join(temporaryFolder(), 'film.webm')
    writeFileSync(path, Buffer.from(await (await fetch(originalVideoUrl)).arrayBuffer()))
    return path
  }

  await send(recorded, 'video/webm', video, { pictureStartsAtSec: 4 })
  const film = await readFilm()
  expect(timesOf(film, 'a')).toEqual([expect.closeTo(0, 1), expect.closeTo(8, 1)])
  // Ten pictures a second for three seconds put the last one at 2.9, and the start at 4 moves it
  // to 6.9.
  expect(timesOf(film, 'v')).toEqual([expect.closeTo(4, 1), expect.closeTo(6.9, 1)])
  expect(Math.max(...soundSteps(film))).toBeLessThanOrEqual(22)
  // The sound and the joined film remain. The video as it was sent has been removed.
  expect(storedFiles(cloud)).toHaveLength(2)
})
