/** Recordings on this computer are trimmed and redone by the real application, and killed while that goes on. */
import { copyFileSync, existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { RedoEvent } from '@bridge/namespaces/offline/redo'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { asStagingId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { speech, testModels } from '@test/fixtures/engines'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { launchReady } from '../support/transcription-steps'

const ID = asStagingId('talk')
const { duration } = speech.longMeeting.truth

function addTalk(userDataDir: string, userId: string, source = speech.longMeeting): void {
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  const { duration: durationSeconds, segments } = source.truth
  const talk = { clientStagingId: ID, title: 'Budget', durationSeconds, segments }
  const row = { sync_scope: 'local', duration_seconds: durationSeconds } as const
  copyFileSync(source.path, addLocalRecording(db, userDataDir, userId, talk, row).audioPath)
  db.close()
}

/** What the reader gets: the length of the transcript, and that of the sound which the player loads. */
async function lengthsOf(page: Page) {
  return page.evaluate(async (id) => {
    const detail = await desktopAPI.offline.queue.readStagingJson(id)
    const media = await desktopAPI.offline.queue.getAudioPath(id)
    if (!detail.ok || !media.ok) throw new Error('The recording is gone')
    const player = new Audio(media.fileUrl)
    await new Promise((resolve, reject) => {
      player.onloadedmetadata = resolve
      player.onerror = () => reject(new Error(player.error?.message))
    })
    return { transcript: detail.durationSeconds ?? 0, sound: player.duration }
  }, ID)
}

test('a trim that is killed at any moment leaves a recording that plays and fits its words, and Undo still works', async () => {
  const launched = await launchSignedIn({ prepare: ({ userDataDir, account }) => addTalk(userDataDir, account.id) })
  const { computer } = launched
  let { app, page } = launched
  const folder = join(app.userDataDir, 'offline-staging')
  const original = readFileSync(join(folder, 'talk.wav'))
  const outcomes = new Set<string>()

  for (const sign of ['talk.cut.wav.part', 'talk.trimming', 'talk.trim-undo']) {
    void page
      .evaluate((id) => desktopAPI.offline.trim.run({ clientStagingId: id, startSec: 30, endSec: 200 }), ID)
      .catch(() => {})
    while (!existsSync(join(folder, sign)) && !existsSync(join(folder, 'talk.trim-undo'))) {
      await new Promise(setImmediate)
    }
    await app.kill()
    ;({ app, page } = await launchApp(computer))
    await page.locator('[data-user-menu]').waitFor()
    const status = await waitUntil('the end of the recovery', async () => {
      const found = await page.evaluate((id) => desktopAPI.offline.trim.status(id), ID)
      return found?.blocked === null && !existsSync(join(folder, 'talk.trimming')) ? found : null
    })
    const isTrimmed = status.undo !== null
    const { transcript, sound } = await lengthsOf(page)
    expect(transcript).toBeCloseTo(isTrimmed ? 170 : duration, 1)
    expect(Math.abs(sound - transcript)).toBeLessThan(0.3)
    outcomes.add(isTrimmed ? 'trimmed' : 'whole')
    if (isTrimmed) {
      expect(await page.evaluate((id) => desktopAPI.offline.trim.undo(id), ID)).toEqual({ ok: true })
    }
    expect(readFileSync(join(folder, 'talk.wav')).equals(original)).toBe(true)
    await expect.poll(() => readdirSync(folder)).toEqual(['talk.json', 'talk.wav'])
  }
  expect(outcomes).toEqual(new Set(['whole', 'trimmed']))
})

test('the recording plays on through a trim, then its speakers and its words are found again', async () => {
  const { app, page } = await launchReady({
    models: { speech: testModels.whisperNotes, embedding: testModels.embeddingNotes, llm: null },
    prepare: ({ userDataDir, account }) => addTalk(userDataDir, account.id, speech.meeting),
  })
  const read = (): StagingTranscript =>
    JSON.parse(readFileSync(join(app.userDataDir, 'offline-staging/talk.json'), 'utf8'))
  const before = read()
  const seen = await page.evaluateHandle(async (id) => {
    const events: { percents: number[]; redos: RedoEvent[]; player: HTMLAudioElement } = {
      percents: [],
      redos: [],
      player: new Audio(),
    }
    desktopAPI.offline.trim.onProgress(({ percent }) => events.percents.push(percent))
    desktopAPI.offline.redo.onChanged((event) => events.redos.push(event))
    const media = await desktopAPI.offline.queue.getAudioPath(id)
    events.player.src = media.ok ? media.fileUrl : ''
    events.player.muted = true
    await events.player.play()
    return events
  }, ID)

  const trimmed = await page.evaluate(
    (id) => desktopAPI.offline.trim.run({ clientStagingId: id, startSec: 10, endSec: 40 }),
    ID,
  )
  expect(trimmed).toEqual({ ok: true })
  const playing = await seen.evaluate(async ({ player, percents }) => {
    player.currentTime = 50
    await new Promise((resolve) => player.addEventListener('timeupdate', resolve, { once: true }))
    return { error: player.error, length: player.duration, percent: percents.at(-1) }
  })
  expect(playing).toEqual({ error: null, length: expect.closeTo(speech.meeting.truth.duration, 1), percent: 100 })
  expect(await lengthsOf(page)).toEqual({ transcript: 30, sound: expect.closeTo(30, 0) })

  for (const kind of ['speakers', 'transcript'] as const) {
    expect(
      await page.evaluate(([kind, id]) => desktopAPI.offline.redo[kind]({ clientStagingId: id }), [kind, ID] as const),
    ).toEqual({ ok: true })
    const ending = () =>
      seen.evaluate(
        ({ redos }, kind) =>
          redos.find((event) => event.kind === kind && event.state !== 'queued' && event.state !== 'running'),
        kind,
      )
    expect(await waitUntil(`the ${kind}`, ending, 100_000)).toEqual({ clientStagingId: ID, kind, state: 'done' })
  }
  expect(
    read()
      .segments.map(({ text }) => text)
      .join(' '),
  ).toContain('budget')
  const silences = await page.evaluate((stagingId) => desktopAPI.offline.media.silenceMap({ stagingId }, 'scan'), ID)
  expect(silences).toMatchObject({ ok: true, silences: expect.any(Array) })

  expect(await page.evaluate((id) => desktopAPI.offline.trim.undo(id), ID)).toEqual({ ok: true })
  const after = read()
  expect([after.segments, after.durationSeconds]).toEqual([before.segments, before.durationSeconds])
})
