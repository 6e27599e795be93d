import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { listLocalCollectionMembers } from '@main/database/local/collection-members'
import { claimNextTranscribeJob, insertTranscribeJob, listStoringJobs } from '@main/database/local/transcribe-queue'
import { listAllForUser } from '@main/database/sync/pending-sync'
import { createTemporaryFolder } from '@main/files/temporary'
import { BusyRecordings } from '@main/offline/recordings/busy'
import { removeLeftDrafts } from '@main/offline/recordings/staging-file'
import { ADA } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test, vi } from 'vitest'
import { createJobFile } from '../queue/job-files'
import { OfflineTranscribeQueue } from '../queue/queue'
import { recoverInterruptedRecordings } from './interrupted'
import type { WorkerNeeds } from './needs'
import type { JobOptions } from './options'
import { statSource } from './store-media'
import { storeRecording, type TranscribedFile } from './store-recording'

// A kill is played by a rename after which, or before which, the job never goes on.
const kill = vi.hoisted(() => ({ next: null as { when: string; target: string; done(): void } | null }))

vi.mock('node:fs/promises', async (importOriginal) => {
  const real = await importOriginal<typeof import('node:fs/promises')>()
  async function rename(from: string, to: string) {
    const { next } = kill
    if (!next || !to.endsWith(next.target)) return real.rename(from, to)
    kill.next = null
    if (next.when === 'after') await real.rename(from, to)
    next.done()
    return new Promise(() => {})
  }
  return { ...real, rename }
})

const SOUND = 'the sound'
const completeRecording = async () => {}
const options: JobOptions = {
  surface: 'pick-file',
  sttModelId: 'small',
  cloudSyncOptedOut: true,
  collectionIds: ['p1'],
}
const result = { language: 'en', duration_seconds: 2, segments: [{ start: 0, end: 2, text: 'Good morning.' }] }

async function killWhileStoring(source: 'picked' | 'downloaded', when: string, target: string) {
  const stored = setUpStoredData()
  const { db, recordings, userDataDir } = stored
  mkdirSync(join(userDataDir, 'offline-staging'), { recursive: true })
  const audioPath =
    source === 'picked'
      ? join(temporaryFolder(), 'talk.mts')
      : await createJobFile('talk.mts', (path) => writeFile(path, ''))
  writeFileSync(audioPath, SOUND)
  const row = { job_id: 'job', user_id: ADA, audio_path: audioPath, opts: JSON.stringify(options), display_name: null }
  insertTranscribeJob(db, { ...row, source_panel: 'upload' })
  claimNextTranscribeJob(db)
  const job = { jobId: 'job', userId: ADA, audioPath }
  const file = { job, options, result, source: await statSource(audioPath), folder: await createTemporaryFolder() }
  await new Promise<void>((done, fail) => {
    kill.next = { when, target, done }
    const needs: Partial<WorkerNeeds> = { db, recordings, completeRecording }
    storeRecording(needs as WorkerNeeds, { ...file, workingAudioPath: null } as TranscribedFile).catch(fail)
  })

  async function restart() {
    const needs = { db, recordings: { ...recordings, busy: new BusyRecordings() }, completeRecording }
    const finish = recoverInterruptedRecordings(needs)
    const queue = new OfflineTranscribeQueue(db, async () => ({}))
    await Promise.all([removeLeftDrafts(), finish()])
    expect(listStoringJobs(db)).toEqual([])
    return { status: queue.list(ADA)[0]?.status, rows: listAllForUser(db, ADA) }
  }
  return { ...stored, audioPath, restart }
}

// The locks of the process that was killed are gone with it.
vi.mock('@main/offline/recordings/staging-lock', () => ({
  withStagingLock: (_id: string, work: () => unknown) => work(),
}))

test.each([
  { source: 'picked', when: 'after', target: '.json' },
  { source: 'picked', when: 'before', target: '.mts' },
  { source: 'picked', when: 'after', target: '.mts' },
  { source: 'downloaded', when: 'after', target: '.json' },
  { source: 'downloaded', when: 'before', target: '.mts' },
  { source: 'downloaded', when: 'after', target: '.mts' },
] as const)('a kill $when the $target file of a $source source is in place costs nothing', async (each) => {
  const { db, audioPath, restart } = await killWhileStoring(each.source, each.when, each.target)
  const { status, rows } = await restart()
  expect(status).toBe('completed')
  expect(rows).toMatchObject([{ sync_scope: 'local', duration_seconds: 2 }])
  expect(readFileSync(rows[0]?.staging_audio_path ?? '', 'utf8')).toBe(SOUND)
  expect(listLocalCollectionMembers(db, ADA)).toHaveLength(1)
  expect(existsSync(audioPath)).toBe(each.source === 'picked')
})

test('a kill before the transcript is whole fails the job and keeps its copy for another try', async () => {
  const { audioPath, userDataDir, restart } = await killWhileStoring('downloaded', 'before', '.json')
  expect(await restart()).toEqual({ status: 'failed', rows: [] })
  expect([readdirSync(join(userDataDir, 'offline-staging')), existsSync(audioPath)]).toEqual([[], true])
})

test('another file that has taken the name of the source is not taken for its sound', async () => {
  const { audioPath, restart } = await killWhileStoring('picked', 'before', '.mts')
  writeFileSync(audioPath, 'another recording')
  expect(await restart()).toMatchObject({ status: 'completed', rows: [{ staging_audio_path: null }] })
})
