import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getShell, getUserDataDir } from '@main/shell'
import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test, vi } from 'vitest'
import {
  DATABASE_FILE_NAME,
  getDatabase,
  isDatabaseUnavailable,
  markDatabaseUnavailable,
  stopDatabasePollingWorkers,
} from './connection'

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
