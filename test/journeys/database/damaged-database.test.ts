/*
 * Damages the database file of a fresh home folder in several ways, starts the real application on
 * it, and checks what the person is told and what survives. Most of the tests open the database
 * directly first, fill it, look up the place to damage while it is open, and close it before they
 * change the file's bytes. A second start on the same home then shows whether the notice or the
 * repair carried over. The last test puts a folder where the database belongs, so there is nothing
 * to repair.
 */
import { existsSync, mkdirSync, readdirSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { upsertAndPruneSessions } from '@main/database/cache/cached-sessions'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { insertSaveQueueItem } from '@main/database/meetings/save-queue'
import { openAndMigrate } from '@main/database/open'
import { writeSetting } from '@main/database/settings'
import { transaction } from '@main/database/statements'
import { flipBit, leafPagesOf, offsetInIndexRoot, overwritePages, PAGE_BYTES } from '@test/fixtures/damaged-database'
import { ADA } from '@test/fixtures/database'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { userDataDirOf } from '../support/running-app'

/**
 * Makes the data folder but no database, and returns the home that launchApp needs, so that the
 * application finds whatever a test puts at dbPath.
 */
function newComputer() {
  const home = temporaryFolder()
  const userDataDir = userDataDirOf(home)
  mkdirSync(userDataDir, { recursive: true })
  return { home, userDataDir, dbPath: join(userDataDir, DATABASE_FILE_NAME) }
}

test('a damaged database is rebuilt at start, and the person is told what was saved until they have read it', async () => {
  const { home, userDataDir, dbPath } = newComputer()
  const db = openAndMigrate(dbPath)
  writeSetting(db, 'default_language', 'de')
  transaction(db, () => {
    // With 3,000 characters a note, the 40 notes fill enough leaf pages for two to be picked from
    // the middle.
    for (let index = 0; index < 40; index++) saveMeetingNotes(db, `m${index}`, { rawContent: 'x'.repeat(3000) })
  })
  const twoNotes = leafPagesOf(db, 'meeting_notes').slice(10, 12)
  db.close()
  overwritePages(dbPath, twoNotes)
  // Reads the folder anew at each call, so the later count includes any copy that the second start
  // might have added.
  const keptFiles = () => readdirSync(userDataDir).filter((name) => /^quorvel\.corrupt-.*\.db$/.test(name))

  const first = await launchApp({ home })
  const told = await first.page.getByRole('dialog', { name: 'Your library was repaired' }).innerText()
  // The two overwritten pages cost one note each, 40 - 2 = 38, while the table of meetings stays
  // whole.
  expect(told).toMatch(/Meetings\s+40 saved\s+Notes\s+38 saved, some may be missing/)
  expect(told).toContain(keptFiles()[0])
  expect(await first.page.evaluate(() => desktopAPI.settings.getAll())).toMatchObject({ default_language: 'de' })
  // Stops the application before anybody has pressed Continue, so the second start has to show the
  // notice again.
  await first.app.kill()

  const second = await launchApp({ home })
  await second.page.getByRole('dialog').getByRole('button', { name: 'Continue' }).click()
  await expect.poll(() => second.page.evaluate(() => desktopAPI.app.getDbRecoveryNotice())).toBeNull()
  // Still one kept copy: the second start repeated the notice and not the rebuild.
  expect(keptFiles()).toHaveLength(1)
  expect(await second.app.quit()).toBe(0)
})

test('damage that is only found while the application runs is reported at once, and the next start repairs it', async () => {
  const { home, dbPath } = newComputer()
  const db = openAndMigrate(dbPath)
  upsertAndPruneSessions(db, [{ id: 's' }])
  const sessions = leafPagesOf(db, 'cached_sessions')
  db.close()
  // The overwritten pages hold the sessions, so the damage shows when those are read. truncateSync
  // then lengthens the file to 10,000 pages, filled up with zeros.
  overwritePages(dbPath, sessions)
  // Too large to be checked whole at start.
  truncateSync(dbPath, 10_000 * PAGE_BYTES)

  const first = await launchApp({ home })
  await first.page.evaluate(() => desktopAPI.cache.getSessions())
  const repair = first.page.getByRole('alert').getByRole('button', { name: 'Restart and repair' })
  await repair.waitFor()
  // The alert must come back after a reload, so it cannot live in the page's memory alone.
  await first.page.reload()
  await repair.waitFor()
  expect(await first.app.quit()).toBe(0)

  const second = await launchApp({ home })
  await second.page.getByRole('dialog').getByRole('button', { name: 'Continue' }).click()
  expect(await second.page.evaluate(() => desktopAPI.app.isDbDamaged())).toBe(false)
})

test('a damaged index in a large file, which no query reports, is found in the background and repaired', async () => {
  const { home, dbPath } = newComputer()
  const db = openAndMigrate(dbPath)
  transaction(db, () => {
    // 500 rows of 20,000 characters make about 10 million characters, which is what makes the file
    // large.
    const notes_markdown = 'x'.repeat(20_000)
    for (let index = 0; index < 500; index++) insertSaveQueueItem(db, ADA, { id: `m${index}`, notes_markdown })
  })
  const offset = offsetInIndexRoot(db, 'idx_meeting_save_queue_user', ADA)
  db.close()
  // One bit in the root of the index changes, and the rows themselves stay as they were.
  flipBit(dbPath, offset)

  const first = await launchApp({ home })
  await first.page.getByRole('alert').getByRole('button', { name: 'Restart and repair' }).waitFor()
  expect(await first.app.quit()).toBe(0)

  const second = await launchApp({ home })
  await second.page.getByRole('dialog', { name: 'Your library was repaired' }).waitFor()
  const notice = await second.page.evaluate(() => desktopAPI.app.getDbRecoveryNotice())
  // All 500 rows are copied, since a damaged index costs no data.
  expect(notice?.tables).toContainEqual({ table: 'meeting_save_queue', copied: 500 })
})

test('a database that cannot be opened is left alone behind the recovery screen', async () => {
  const { home, dbPath } = newComputer()
  // The recursive mkdir turns dbPath itself into a folder, which cannot be opened as a database.
  // That the inner folder outlives the run shows that nothing was moved or deleted.
  const inTheWay = join(dbPath, 'a folder in its place')
  mkdirSync(inTheWay, { recursive: true })

  const { app, page } = await launchApp({ home })
  await page.getByRole('heading', { name: 'Quorvel could not open your library' }).waitFor()
  await page.getByRole('button', { name: 'Restart now' }).waitFor()
  expect(await app.quit()).toBe(0)
  expect(existsSync(inTheWay)).toBe(true)
})
