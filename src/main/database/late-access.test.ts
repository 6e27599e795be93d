import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test, vi } from 'vitest'
import { closeDatabase, getDatabase, isDatabaseClosed } from './connection'
import { getAllSettings, getSetting, setSetting } from './settings'

// The warning comes once in a process, so this test has a file of its own.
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
