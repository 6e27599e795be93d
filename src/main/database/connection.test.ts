import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getShell, getUserDataDir } from '@main/shell'
import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test, vi } from 'vitest'
import {
  closeDatabase,
  DATABASE_FILE_NAME,
  getDatabase,
  isDatabaseClosed,
  isDatabaseUnavailable,
  markDatabaseUnavailable,
  stopDatabasePollingWorkers,
} from './connection'
import { getAllSettings, getSetting, setSetting } from './settings'

test('there is one connection; a late caller reopens it with one warning, and settings say when they were not stored', () => {
  installFakeShell()
  const warn = vi.spyOn(console, 'warn')
  const first = openTestDatabase()
  expect(getDatabase()).toBe(first)
  expect(setSetting('zoom_level', '1')).toBe(true)

  closeDatabase()
  expect(isDatabaseClosed()).toBe(true)
  expect([getSetting('zoom_level'), getAllSettings(), setSetting('zoom_level', '2')]).toEqual([null, {}, false])

  getDatabase()
  closeDatabase()
  getDatabase()
  expect(isDatabaseClosed()).toBe(false)
  expect(getAllSettings()).toMatchObject({ zoom_level: '1', default_language: 'auto' })
  expect(warn.mock.calls.filter(([line]) => String(line).includes('late access during quit'))).toHaveLength(1)
})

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
