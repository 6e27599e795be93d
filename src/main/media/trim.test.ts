/*
 * Short films are made with ffmpeg, cut by trimMedia in a temporary folder, and measured
 * afterwards from the written file. Key frames far apart, or a picture that begins late, decide
 * which way trimMedia takes: a plain copy, a new head before copied pictures, or encoding
 * everything.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { ProbeCache } from './probe'
import { trimMedia } from './trim'

test.each([
  { mayBeginEarlier: true, beginsAt: 10 / 3 },
  { mayBeginEarlier: false, beginsAt: 5 },
])('a film that cannot be joined to new pictures begins at $beginsAt', async ({ mayBeginEarlier, beginsAt }) => {
  installFakeShell()
  const folder = temporaryFolder()
  const [film, cut] = [join(folder, 'film.mp4'), join(folder, 'cut.mp4')]
  const sources = ['-f', 'lavfi', '-i', 'testsrc=size=64x36:rate=30:d=12', '-f', 'lavfi', '-i', 'sine=d=12']
  // At 30 pictures a second, `-g 100` puts key frames at 0, 3.33, 6.67 and 10 seconds, so a start
  // at 5 lies between two of them. The copy has to go back to 10 / 3; where that is not allowed,
  // encoding begins at exactly 5.
  execFileSync('ffmpeg', ['-v', 'error', ...sources, '-c:v', 'libx264', '-g', '100', film])
  const percents: number[] = []
  const onProgress = (percent: number) => percents.push(percent)
  const start = await trimMedia(film, cut, { start: 5, end: 9 }, { onProgress, mayBeginEarlier })
  expect(start).toBeCloseTo(beginsAt, 3)
  // A fresh cache has to read the cut itself. An unreadable cut counts as 0 seconds long and fails
  // the next check.
  const length = (await new ProbeCache().probe(cut))?.duration ?? 0
  expect(Math.abs(length - (9 - beginsAt))).toBeLessThan(0.2)
  expect([percents.at(-1), readdirSync(folder).sort()]).toEqual([100, ['cut.mp4', 'film.mp4']])
})

test.each(['webm', 'mp4'])('%s: a film whose picture begins late keeps the sound before it', async (format) => {
  installFakeShell()
  const folder = temporaryFolder()
  const [film, cut] = [join(folder, `film.${format}`), join(folder, `cut.${format}`)]
  const picture = ['-itsoffset', '3', '-f', 'lavfi', '-i', 'testsrc=size=64x36:rate=30:d=9']
  // The picture begins at 3 and the cut at 1, so sound is expected from 0 and the picture from 2.
  // With `vfr` the empty seconds are not filled with repeated pictures.
  execFileSync('ffmpeg', ['-v', 'error', ...picture, '-f', 'lavfi', '-i', 'sine=d=12', '-fps_mode', 'vfr', film])
  await trimMedia(film, cut, { start: 1, end: 10 }, { onProgress() {} })
  const firstTime = (stream: string) => {
    const query = ['-select_streams', stream, '-show_entries', 'packet=pts_time', '-of', 'csv=p=0']
    return Number.parseFloat(execFileSync('ffprobe', ['-v', 'error', ...query, cut], { encoding: 'utf8' }))
  }
  expect([firstTime('a'), firstTime('v')]).toEqual([expect.closeTo(0, 1), expect.closeTo(2, 1)])
})

// The rows take three ways. H.264 from 0 begins on a key frame and is copied; VP9 in MP4 has
// another time base than a WebM, so it is encoded; VP9 in WebM gets a new head from 1 to 3.33,
// which is 29 percent of the 8 seconds, before the rest is copied.
test.each([
  { name: 'film.mkv', codec: ['libx264'], start: 0 },
  { name: 'film.mp4', codec: ['libvpx-vp9', '-cpu-used', '8', '-deadline', 'realtime'], start: 1 },
  { name: 'film.webm', codec: ['libvpx-vp9', '-cpu-used', '8', '-deadline', 'realtime'], start: 1 },
])('$name: the cut has its picture from the start to the end, and the progress only rises', async (film) => {
  installFakeShell()
  const folder = temporaryFolder()
  const [path, cut] = [join(folder, film.name), join(folder, `cut-${film.name}`)]
  const sources = ['-f', 'lavfi', '-i', 'testsrc=size=64x36:rate=30:d=12', '-f', 'lavfi', '-i', 'sine=d=12']
  execFileSync('ffmpeg', ['-v', 'error', ...sources, '-c:v', ...film.codec, '-g', '100', path])
  const percents: number[] = []
  await trimMedia(path, cut, { start: film.start, end: 9 }, { onProgress: (percent) => percents.push(percent) })
  const query = ['-v', 'error', '-select_streams', 'v', '-show_entries', 'packet=pts_time', '-of', 'csv=p=0', cut]
  const times = execFileSync('ffprobe', query, { encoding: 'utf8' }).trim().split('\n').map(Number.parseFloat)
  // Packets may be stored in another order than they are shown, so the smallest and largest times
  // are compared, not the first and last.
  expect([Math.min(...times), Math.max(...times)]).toEqual([
    expect.closeTo(0, 0.5),
    expect.closeTo(9 - film.start, 0.5),
  ])
  expect(percents).toEqual(percents.toSorted((a, b) => a - b))
})
