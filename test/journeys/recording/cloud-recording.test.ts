/*
 * Records spoken sentences through the real relay and compares every copy of the sound and text
 * that results. The helper starts a recording and returns ways to read the WAV and the page's
 * state. The first test pauses in the middle and stops normally, then holds the WAV, the relayed
 * sound and the saved file against each other. The second cuts the line, quits, and kills, and
 * looks after each launch at what was kept or discarded.
 */
import { linkSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import type { Media } from '@shared/cloud/uploads'
import { watchRelay } from '@test/fixtures/cloud/watch-relay'
import { sentence } from '@test/fixtures/sentence'
import { startSoundServer } from '@test/fixtures/sound-server'
import { decodeToPcm, lengthOfPcm, measureLag } from '@test/fixtures/sound-timing'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'

const TOLERANCE_MS = 150
/**
 * For steps that wait on live transcription, which need more time than a usual poll.
 */
const SLOWLY = { timeout: 60_000 }

/** A recording that runs through the real relay. */
async function startRecording(source: 'microphone' | 'both') {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const launched = await launchSignedIn({ controlled: true, env: sound.env })
  const { page, cloud } = launched
  const relay = watchRelay(cloud)

  await loadPageModules(page)
  await page.evaluate((source) => pageModules.recordingManager.start(source, { language: 'en' }), source)
  const sessionId = await page.evaluate(() => pageModules.recordingManager.getSessionId())
  const backup = await page.evaluate(() => desktopAPI.audio.getBackupStatus())
  if (!sessionId || !backup.isOpen) throw new Error('The recording has no session or no WAV backup')
  // The application deletes the WAV once the cloud has the recording.
  const wav = join(temporaryFolder(), 'backup.wav')
  // A second name for the same file: it shows what is written later, and keeps the data when the
  // first name is deleted.
  linkSync(backup.filePath, wav)

  return {
    ...launched,
    sound,
    relay,
    sessionId,
    // Reads the file anew each time, without its header, so it works during the recording and also
    // after the application has quit.
    readWavPcm: () => readFileSync(wav).subarray(WAV_HEADER_BYTES),
    // Bound to the page of the first launch, so it is of no use after a restart.
    readState: () => page.evaluate(() => pageModules.recordingManager.getState()),
  }
}

test('a recording with a pause is transcribed live and saved, and all copies of its sound agree', async () => {
  const { page, cloud, account, sound, relay, readState, readWavPcm } = await startRecording('both')
  expect(await page.evaluate(() => desktopAPI.recording.getState())).toMatchObject({ kind: 'live', isOwner: true })

  await sound.microphone.play(sentence('leader'))
  await expect.poll(async () => (await readState()).transcript, SLOWLY).toMatch(/leader/i)
  await page.evaluate(() => pageModules.recordingManager.pause())
  // Spoken during the pause, so “clubs” must turn up nowhere in the transcript.
  await sound.microphone.play(sentence('Ten of clubs'))
  await expect.poll(() => page.evaluate(() => desktopAPI.recording.getState())).toMatchObject({ paused: true })
  // The recorded length at the pause is the point on the recording's own clock where the second
  // part begins, as the paused time is not written.
  const pausedAtMs = lengthOfPcm(readWavPcm())
  await page.evaluate(() => pageModules.recordingManager.resume())
  await sound.speakers.play(sentence('folder'))
  await expect.poll(async () => (await readState()).transcript, SLOWLY).toMatch(/folder/i)
  const ids = await page.evaluate(() => pageModules.recordingManager.stop())

  const state = await readState()
  expect(state).toMatchObject({ status: 'complete', transcript: expect.not.stringMatching(/clubs/i) })
  await expect.poll(sound.countCaptures).toBe(0)
  expect(await page.evaluate(() => desktopAPI.recording.getState())).toMatchObject({ kind: 'none' })

  const wav = readWavPcm()
  const lengthMs = lengthOfPcm(wav)
  // The relay received the same bytes as the WAV holds, with nothing lost or doubled around the
  // pause.
  expect(relay.readPcm().equals(wav)).toBe(true)
  // A single connection, so the pause did not open another.
  expect(relay.connections).toMatchObject([{ commands: ['ForceEndpoint', 'ForceEndpoint', 'Terminate'] }])
  // Whole seconds, rounded down: 12,700 milliseconds count as 12.
  expect(state.duration).toBe(Math.floor(lengthMs / 1000))

  const media = await cloud.call<Media>(account, 'GET', `/media/${ids?.mediaId}`)
  const savedFile = join(temporaryFolder(), 'saved.webm')
  writeFileSync(savedFile, await (await fetch(media.body.downloadUrl ?? '')).bytes())
  const saved = decodeToPcm(savedFile)
  // Measured apart for the sound before and after the pause, so a shift that the pause brings in
  // cannot hide in an average.
  const lags = [measureLag(wav, saved, 0, pausedAtMs), measureLag(wav, saved, pausedAtMs, lengthMs)]
  // Early and late count alike.
  expect(Math.max(...lags.map(Math.abs))).toBeLessThanOrEqual(TOLERANCE_MS)

  const mine = state.segments.find(({ text }) => /leader/i.test(text))
  const theirs = state.segments.find(({ text }) => /folder/i.test(text))
  // Only the sentence heard by the microphone is marked as the owner's; the one from the speakers
  // has no mark.
  expect([mine?.ownerByMic, theirs?.ownerByMic]).toEqual([true, undefined])
  expect(theirs?.start).toBeGreaterThan(pausedAtMs - TOLERANCE_MS)
  const backups = await page.evaluate(() => pageModules.loadPendingUploads())
  // Entries with another status may remain; none may still be waiting for upload.
  expect(backups.filter(({ status }) => status === 'pending-upload')).toEqual([])
  expect(await page.evaluate(() => desktopAPI.audio.scanOrphans())).toEqual([])
  const transcript = await cloud.call(account, 'GET', `/transcripts/${ids?.transcriptId}`)
  // The saved text must hold both words in the order in which they were spoken.
  expect(JSON.stringify(transcript.body)).toMatch(/leader.*folder/i)
})

test('words spoken while the line is cut arrive after it; a quit keeps the recording, and a kill ends no discard', async () => {
  const { app, computer, cloud, account, sound, relay, sessionId, readState, readWavPcm } =
    await startRecording('microphone')
  // Makes sure that sound is flowing before the line is cut.
  await expect.poll(async () => (await readState()).duration).toBeGreaterThan(0)

  // Cutting returns the function that mends the line again.
  const mendLine = relay.cut()
  await expect.poll(readState).toMatchObject({ status: 'recording', isReconnecting: true })
  // Waits until the sentence has been played, so all of it falls into the cut.
  await sound.microphone.play(sentence('folder'))
  mendLine()
  await expect
    .poll(readState, SLOWLY)
    .toMatchObject({ isReconnecting: false, transcript: expect.stringMatching(/folder/i) })

  expect(await app.quit()).toBe(0)
  await expect.poll(sound.countCaptures).toBe(0)
  const { app: restarted, page } = await launchApp(computer)
  await page.locator('[data-user-menu]').waitFor()
  await loadPageModules(page)
  // The quit leaves the recording under its own session, ready to be uploaded.
  expect(await page.evaluate(() => pageModules.loadPendingUploads())).toMatchObject([
    { sessionId, status: 'pending-upload' },
  ])
  // The writer was closed in order, so the state is “completed”, and the size is the header plus
  // each byte of sound read through the link.
  expect(await page.evaluate(() => desktopAPI.audio.scanOrphans())).toMatchObject([
    { sessionId, state: 'completed', fileSizeBytes: WAV_HEADER_BYTES + readWavPcm().length },
  ])

  // A discard that a kill cuts short is finished at the next launch.
  await page.evaluate(() => pageModules.recordingManager.start('microphone', { language: 'en' }))
  const discarded = await page.evaluate(() => pageModules.recordingManager.getSessionId())
  // The discard must concern a recording that has really begun.
  await expect
    .poll(() => page.evaluate(() => pageModules.recordingManager.getState().duration), SLOWLY)
    .toBeGreaterThan(0)
  // Only the wish to discard is stored before the kill; the rest is left to the next launch.
  await page.evaluate((id) => desktopAPI.liveDiscard.record(id ?? ''), discarded)
  await restarted.kill()

  const again = await launchApp(computer)
  await again.page.locator('[data-user-menu]').waitFor()
  // Empty once the discard has been confirmed.
  await expect.poll(() => again.page.evaluate(() => desktopAPI.liveDiscard.unconfirmed())).toEqual([])
  // The discarded sound is gone, while the recording kept by the earlier quit is still there.
  expect(await again.page.evaluate(() => desktopAPI.audio.scanOrphans())).toMatchObject([{ sessionId }])
  const start = { fileType: 'audio', contentType: 'audio/webm', recordingName: 'late.webm' }
  // The status for something that is gone for good: the cloud refuses an upload that arrives after
  // the discard.
  expect((await cloud.call(account, 'POST', `/streaming/session/${discarded}/multipart/start`, start)).status).toBe(410)
})
