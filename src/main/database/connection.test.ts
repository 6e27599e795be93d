import { cpSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getShell, getUserDataDir } from '@main/shell'
import { asStagingId } from '@shared/ids'
import { ADA, openTestDatabase } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test, vi } from 'vitest'
import {
  closeDatabase,
  DATABASE_FILE_NAME,
  getDatabase,
  isDatabaseUnavailable,
  markDatabaseUnavailable,
  stopDatabasePollingWorkers,
} from './connection'
import { getLocalAudioPath, upsertLocalAudioPath } from './local/audio-paths'
import { getTranscribeJob, insertTranscribeJob } from './local/transcribe-queue'
import { getSyncRowByStagingId } from './sync/pending-sync'
import { createSession, getSession } from './uploads/recording-sessions'

test('a file that cannot be opened is left alone and tried again', () => {
  installFakeShell()
  const path = join(getUserDataDir(), DATABASE_FILE_NAME)
  mkdirSync(path)
  expect(getDatabase).toThrow('unable to open')
  markDatabaseUnavailable()
  expect(isDatabaseUnavailable()).toBe(true)

  rmSync(path, { recursive: true })
  openTestDatabase()
  expect(isDatabaseUnavailable()).toBe(false)
})

test('a user-data folder that cannot be created is described in the log', () => {
  installFakeShell()
  const log = vi.spyOn(console, 'error')
  const file = join(getUserDataDir(), 'a-file')
  writeFileSync(file, '')
  getShell().app.setFolder('userData', join(file, 'profile'))
  expect(getDatabase).toThrow('ENOTDIR')
  expect(log.mock.lastCall?.[1]).toMatchObject({ parentLstat: 'ok', parentStat: 'not-dir', parentWritable: true })
})

test.each([
  { name: 'moved', move: renameSync, isElsewhere: true },
  { name: 'copied', move: (from: string, to: string) => cpSync(from, to, { recursive: true }), isElsewhere: true },
  { name: 'reached through a link', move: (from: string, to: string) => symlinkSync(from, to), isElsewhere: false },
])('when the data folder was $name, the rows lead to the files in it', ({ move, isElsewhere }) => {
  installFakeShell()
  const db = openTestDatabase()
  const before = getUserDataDir()
  const [talk, wordsOnly] = [asStagingId('talk'), join(before, 'offline-staging', 'words-only.wav')]
  addLocalRecording(db, before, ADA, { clientStagingId: talk })
  upsertLocalAudioPath(db, ADA, 'in-cloud', wordsOnly)
  const film = join(before, 'recordings', 'temp', 'screen')
  const shots = [{ id: 'a', filePath: join(film, 'screenshots', 'a.png') }]
  mkdirSync(join(film, 'screenshots'), { recursive: true })
  writeFileSync(join(film, 'film.wav'), 'RIFF')
  createSession(db, ADA, {
    session_id: 'screen',
    recording_type: 'screen',
    status: 'stopped',
    temp_dir: film,
    mp4_path: join(film, 'film.mp4'),
    screenshots: JSON.stringify(shots),
  })
  const ownFile = join(temporaryFolder(), 'recordings', 'talk.wav')
  const job = { job_id: 'job', user_id: ADA, opts: '{}', source_panel: 'screen-recording' as const, display_name: null }
  insertTranscribeJob(db, { ...job, audio_path: ownFile })
  insertTranscribeJob(db, { ...job, job_id: 'of-film', audio_path: join(film, 'film.wav') })
  const readPaths = () => {
    const row = getSyncRowByStagingId(getDatabase(), ADA, talk)
    const session = getSession(getDatabase(), ADA, 'screen')
    const paths = [row?.staging_json_path, row?.staging_audio_path, getLocalAudioPath(getDatabase(), ADA, 'in-cloud')]
    const job = getTranscribeJob(getDatabase(), ADA, 'of-film')
    return [...paths, job?.audio_path, session?.temp_dir, session?.mp4_path, session?.screenshots].map(String)
  }
  const paths = readPaths()
  closeDatabase()

  const after = join(temporaryFolder(), 'profile')
  move(before, after)
  getShell().app.setFolder('userData', after)
  expect(readPaths()).toEqual(isElsewhere ? paths.map((path) => path.replace(before, after)) : paths)
  expect(getTranscribeJob(getDatabase(), ADA, 'job')?.audio_path).toBe(ownFile)
})

test('pollers are stopped in order, past one that throws', () => {
  const stop = vi.fn()
  const scope = {
    __quorvelCloudSyncWorker: { stop },
    __quorvelSyncScheduler: { stop: () => JSON.parse('') },
    __quorvelOfflineSyncService: { stop },
  }
  expect(stopDatabasePollingWorkers(scope, [['tray timers', stop]])).toEqual([
    '__quorvelOfflineSyncService',
    '__quorvelCloudSyncWorker',
    'tray timers',
  ])
  expect(stop).toHaveBeenCalledTimes(3)
})
