/*
 * Drives the discard list through the page's interface on a fake shell, with real files on disk.
 * Each launch builds a fresh store, so what the second one knows can only come from the copied
 * file.
 */
import { copyFileSync, mkdirSync, readdirSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DAY } from '@shared/time/durations'
import { desktopOf } from '@test/fixtures/desktop-of'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test, vi } from 'vitest'
import { serveLiveDiscards } from './live-discards'

function launch() {
  const shell = installFakeShell()
  serveLiveDiscards()
  const folder = shell.app.getFolder('userData')
  return { store: desktopOf(shell.openWindow().page).liveDiscard, folder, path: join(folder, 'live-discards.json') }
}

test('a discard can be undone until it is confirmed, outlives a restart, and is forgotten 30 days after that', async () => {
  vi.useFakeTimers({ now: 0, toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const first = launch()
  // Recorded at 0, 10, 20 and 30 ms. The repeated 'early' at 40 must not replace the first.
  for (const id of ['early', 'undone', 'confirmed', 'late', 'early']) {
    await first.store.record(id)
    vi.setSystemTime(Date.now() + 10)
  }
  await Promise.all(['confirmed', 'refused-by-the-cloud'].map((id) => first.store.markConfirmed(id)))
  await Promise.all(['undone', 'confirmed'].map((id) => first.store.cancel(id)))

  const { store, path } = launch()
  // In time even after the launch, since the store reads its file only at the first call.
  copyFileSync(first.path, path)
  const known = () =>
    Promise.all(['early', 'undone', 'confirmed', 'refused-by-the-cloud'].map((id) => store.isDiscarded(id)))
  // 'late' was recorded at exactly 30, and the limit is exclusive.
  expect([await store.unconfirmed(), await store.unconfirmed(30)]).toEqual([['early', 'late'], ['early']])
  expect(await known()).toEqual([true, false, true, true])
  vi.setSystemTime(31 * DAY)
  expect(await known()).toEqual([true, false, false, false])
})

test('a list that cannot be read is never taken for an empty one, and a damaged one is put aside', async () => {
  const { store, folder, path } = launch()
  // A directory in the file's place makes the read fail. That failure is not cached, so the same
  // store recovers below.
  mkdirSync(path)
  await expect(store.isDiscarded('s')).rejects.toThrow('EISDIR')

  rmdirSync(path)
  writeFileSync(path, '[{"sessi')
  await store.record('s')
  expect(await store.unconfirmed()).toEqual(['s'])
  expect(readdirSync(folder).filter((name) => name.startsWith('live-discards.json'))).toHaveLength(2)
})
