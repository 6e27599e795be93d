import { copyFileSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { AUDIO_PROBLEMS } from '@main/offline/transcribe/audio/problems'
import { SAMPLE_CLIP, setUpTranscriptionJobs } from '@test/fixtures/transcription-jobs'
import { expect, test, vi } from 'vitest'

// A test cannot fill a real disk, so from the moment that it says, this many writes and copies fail.
const disk = vi.hoisted(() => ({ failing: { writeFile: 0, copyFile: 0 } }))

vi.mock('node:fs/promises', async (importOriginal) => {
  const real = await importOriginal<typeof import('node:fs/promises')>()
  const orFull =
    <Args extends unknown[]>(name: keyof typeof disk.failing, write: (...args: Args) => Promise<void>) =>
    (...args: Args) =>
      disk.failing[name]-- > 0 ? Promise.reject(Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' })) : write(...args)
  return { ...real, writeFile: orFull('writeFile', real.writeFile), copyFile: orFull('copyFile', real.copyFile) }
})

test.each([
  { room: 'for the words alone', writeFile: 0, ending: { type: 'completed' }, kept: 1 },
  { room: 'once the working copy is gone', writeFile: 1, ending: { type: 'completed' }, kept: 1 },
  { room: 'for nothing', writeFile: Infinity, ending: { errorMessage: AUDIO_PROBLEMS.DISK_FULL }, kept: 0 },
])('a disk that has room $room', async ({ writeFile, ending, kept }) => {
  disk.failing = { writeFile: 0, copyFile: 0 }
  const { transcribe, storedRecordings, leftovers, queue } = setUpTranscriptionJobs({ embedding: null })
  queue.on('job-update', (event) => {
    if (event.type === 'progress' && event.stage === 'finalizing') disk.failing = { writeFile, copyFile: Infinity }
  })
  expect(await transcribe(SAMPLE_CLIP)).toMatchObject(ending)
  const withoutMedia = { row: { state: 'synced', staging_audio_path: null }, file: { language: 'en' } }
  expect(storedRecordings()).toMatchObject(Array(kept).fill(withoutMedia))
  expect(leftovers()).toEqual([])
})

test.each([
  { recording: 'that a crash has left behind', name: 'active-lost.wav' },
  { recording: 'of the screen', name: 'temp/screen-1/recording.webm' },
])('a recording $recording keeps its media although the disk has no room for a copy', async ({ name }) => {
  disk.failing = { writeFile: 0, copyFile: 0 }
  const { transcribe, storedRecordings, userDataDir, queue } = setUpTranscriptionJobs({ embedding: null })
  const path = join(userDataDir, 'recordings', name)
  mkdirSync(dirname(path), { recursive: true })
  copyFileSync(SAMPLE_CLIP, path)
  queue.on('job-update', (event) => {
    if (event.type === 'progress' && event.stage === 'finalizing') disk.failing.copyFile = Infinity
  })
  await transcribe(path)
  rmSync(path)
  const [{ row } = expect.unreachable()] = storedRecordings()
  expect(readFileSync(row.staging_audio_path ?? '').equals(readFileSync(SAMPLE_CLIP))).toBe(true)
})
