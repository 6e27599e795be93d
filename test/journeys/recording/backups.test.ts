/*
 * Writes recognisable sound through the desktop API, breaks the application in two ways, and
 * checks that each byte can be recovered. The first recording loses its page, the second its whole
 * process, and a compressed backup is stored beside them, which makes three things to recover.
 * After the relaunch the WAV files are read, repaired and compared with the expected bytes. Last,
 * a second account signs in on the same computer and must be offered none of it.
 */
import { readFileSync } from 'node:fs'
import { assessWavHeader, WAV_HEADER_BYTES } from '@shared/audio/wav'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn, signOut } from '../support/account-steps'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'

/**
 * A tenth of a second at 16,000 samples of two bytes. The 700 frames make 2,240,000 bytes, or the
 * 70 seconds expected below.
 */
const FRAME_BYTES = 3200
/** More than travels in one part on the way back. */
const FRAMES = 700

/** Each frame is filled with its own number. Resolves when the main process has taken the last one. */
function recordMeeting(page: Page, sessionId: string): Promise<void> {
  return page.evaluate(
    async ([sessionId, frames, frameBytes]) => {
      const { id } = await desktopAPI.meeting.start({ processingScope: 'local' })
      await desktopAPI.recording.setState({ kind: 'meeting', meetingSessionId: id, startedAt: Date.now() })
      // The writer is asked for first and the frames follow in order, without waiting for each
      // answer. A byte holds at most 255, so frame 256 is filled with 0 again, yet neighbouring
      // frames always differ.
      const calls: Promise<unknown>[] = [desktopAPI.audio.startWriter(sessionId, 16_000)]
      for (let frame = 0; frame < frames; frame++)
        calls.push(desktopAPI.audio.writeChunk(new Uint8Array(frameBytes).fill(frame)))
      await Promise.all(calls)
    },
    [sessionId, FRAMES, FRAME_BYTES] as const,
  )
}

const recoveryLine = (page: Page, count: number) => page.getByRole('button', { name: `${count} to recover` })

test('sound outlives a crash of the page and a kill of everything, and is offered to its owner alone', async () => {
  const { app, page, computer, cloud } = await launchSignedIn({ controlled: true })
  await expect.poll(() => page.evaluate(() => navigator.storage.persisted())).toBe(true)
  await recordMeeting(page, 'crashed')
  ;(await page.context().newCDPSession(page)).send('Page.crash').catch(() => {})
  // The answer to the command is ignored; this event is what shows that the page is gone.
  await page.waitForEvent('crash')

  const reloaded = await app.reconnect()
  await recoveryLine(reloaded, 1).waitFor()
  await recordMeeting(reloaded, 'killed')
  await loadPageModules(reloaded)
  await reloaded.evaluate(() => pageModules.saveLocalBackup(new Blob(['compressed']), 'unsent', []))
  await app.kill()

  const { page: next } = await launchApp(computer)
  // The recordings “crashed” and “killed”, and the backup “unsent”.
  await recoveryLine(next, 3).waitFor()
  // Buffer.alloc wraps numbers above 255 just as the page's array did, so both sides agree on all
  // 700 frames.
  const sound = Buffer.concat(Array.from({ length: FRAMES }, (_, frame) => Buffer.alloc(FRAME_BYTES, frame)))
  const orphans = await next.evaluate(() => desktopAPI.audio.scanOrphans())
  // The order counts: the later recording comes first. Both are still “active”, because no writer
  // was ever closed.
  expect(orphans).toMatchObject(
    ['killed', 'crashed'].map((sessionId) => ({ sessionId, state: 'active', estimatedDurationSec: 70 })),
  )
  for (const { filePath, sessionId } of orphans) {
    expect(await next.evaluate((id) => desktopAPI.meeting.getLocalModeHint(id), sessionId)).toBe('local')
    // Read before the repair, and it must already equal the length of the repaired file.
    const lengthRead = await next.evaluate(
      async (id) => (await desktopAPI.audio.recoverForSession(id))?.length,
      sessionId,
    )
    await next.evaluate((path) => desktopAPI.audio.repairOrphanWav(path), filePath)
    const file = readFileSync(filePath)
    expect([assessWavHeader(file, file.length), lengthRead]).toEqual([{ trustworthy: true }, file.length])
    expect(file.subarray(WAV_HEADER_BYTES).equals(sound)).toBe(true)
  }

  await signOut(next)
  const other = await cloud.createAccount({ email: 'next@example.com' })
  await signIn(next, other)
  await loadPageModules(next)
  expect(await next.evaluate(() => desktopAPI.audio.scanOrphans())).toEqual([])
  const readBackupAs = (userId?: string) =>
    next.evaluate(async (id) => (await pageModules.getBackupAudioBySessionId('unsent', id))?.blob.text(), userId)
  // The second read, without an owner, shows that the backup still exists, so the first finds
  // nothing because of whose it is.
  expect([await readBackupAs(other.id), await readBackupAs()]).toEqual([undefined, 'compressed'])
})
