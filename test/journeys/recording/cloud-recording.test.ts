import { execFileSync } from 'node:child_process'
import { linkSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import type { Media } from '@shared/cloud/uploads'
import { speech } from '@test/fixtures/engines'
import { startNetworkLine } from '@test/fixtures/network-line'
import { startSoundServer } from '@test/fixtures/sound-server'
import { decodeToPcm, lengthOfPcm, measureLag } from '@test/fixtures/sound-timing'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'

const TOLERANCE_MS = 150
const SLOWLY = { timeout: 60_000 }

/** A file with one sentence of the test recording. */
function sentence(keyword: string): string {
  const { start, end } = speech.people.truth.segments.find(({ text }) => text.includes(keyword)) ?? { start: 0, end: 0 }
  const file = join(temporaryFolder(), 'sentence.wav')
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-ss',
    `${start - 0.2}`,
    '-to',
    `${end + 0.2}`,
    '-i',
    speech.people.path,
    file,
  ])
  return file
}

/** A recording that runs through the real relay, over a line that can be cut. */
async function startRecording(source: 'microphone' | 'both') {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const launched = await launchSignedIn({ controlled: true, env: sound.env })
  const { page, cloud } = launched
  const line = await startNetworkLine(cloud.url)
  const relay = { pcm: [] as Buffer[], texts: [] as string[] }
  page.on('websocket', (socket) => {
    socket.on('framesent', ({ payload }) =>
      typeof payload === 'string' ? relay.texts.push(payload) : relay.pcm.push(payload),
    )
    socket.on('framereceived', ({ payload }) => relay.texts.push(String(payload)))
  })

  await loadPageModules(page)
  const { sessionId, backup } = await page.evaluate(
    async ({ source, port }) => {
      const openSocket = (url: string) => new WebSocket(Object.assign(new URL(url), { port }))
      await pageModules.recordingManager.start(source, { language: 'en', openSocket })
      return {
        sessionId: pageModules.recordingManager.getSessionId(),
        backup: await desktopAPI.audio.getBackupStatus(),
      }
    },
    { source, port: line.port },
  )
  if (!sessionId || !backup.isOpen) throw new Error('The recording has no session or no WAV backup')
  // The application deletes the WAV once the cloud has the recording.
  const wav = join(temporaryFolder(), 'backup.wav')
  linkSync(backup.filePath, wav)

  return {
    ...launched,
    sound,
    line,
    relay,
    sessionId,
    readWavPcm: () => readFileSync(wav).subarray(WAV_HEADER_BYTES),
    readState: () => page.evaluate(() => pageModules.recordingManager.getState()),
    framesOfType: (type: string) => relay.texts.map((text) => JSON.parse(text)).filter((frame) => frame.type === type),
  }
}

test('a recording with a pause is transcribed live and saved, and all copies of its sound agree', async () => {
  const { page, cloud, account, sound, relay, readState, readWavPcm, framesOfType } = await startRecording('both')
  expect(await page.evaluate(() => desktopAPI.recording.getState())).toMatchObject({ kind: 'live', isOwner: true })

  await sound.microphone.play(sentence('leader'))
  await expect.poll(async () => (await readState()).transcript, SLOWLY).toMatch(/leader/i)
  await page.evaluate(() => pageModules.recordingManager.pause())
  await sound.microphone.play(sentence('Ten of clubs'))
  await expect.poll(() => page.evaluate(() => desktopAPI.recording.getState())).toMatchObject({ paused: true })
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
  expect(Buffer.concat(relay.pcm).equals(wav)).toBe(true)
  expect(framesOfType('Terminate')).toHaveLength(1)
  expect(framesOfType('Termination')).toMatchObject([{ audio_duration_seconds: expect.closeTo(lengthMs / 1000) }])
  expect(state.duration).toBe(Math.floor(lengthMs / 1000))

  const media = await cloud.call<Media>(account, 'GET', `/media/${ids?.mediaId}`)
  const savedFile = join(temporaryFolder(), 'saved.webm')
  writeFileSync(savedFile, await (await fetch(media.body.downloadUrl ?? '')).bytes())
  const saved = decodeToPcm(savedFile)
  const lags = [measureLag(wav, saved, 0, pausedAtMs), measureLag(wav, saved, pausedAtMs, lengthMs)]
  console.log('MEASURED', lags, lengthMs, lengthOfPcm(saved), pausedAtMs, state.segments)
  expect(Math.max(...lags.map(Math.abs))).toBeLessThanOrEqual(TOLERANCE_MS)

  const mine = state.segments.find(({ text }) => /leader/i.test(text))
  const theirs = state.segments.find(({ text }) => /folder/i.test(text))
  expect([mine?.ownerByMic, theirs?.ownerByMic]).toEqual([true, undefined])
  expect(theirs?.start).toBeGreaterThan(pausedAtMs - TOLERANCE_MS)
  expect(await page.evaluate(() => pageModules.loadPendingUploads())).toMatchObject([
    { status: 'pending-deletion', ...ids },
  ])
  const transcript = await cloud.call(account, 'GET', `/transcripts/${ids?.transcriptId}`)
  expect(JSON.stringify(transcript.body)).toMatch(/leader.*folder/i)
})

test('words spoken while the line is cut arrive after it, and a quit keeps the recording', async () => {
  const { app, computer, sound, line, sessionId, readState, readWavPcm, framesOfType } =
    await startRecording('microphone')
  await expect.poll(() => framesOfType('Begin')).toHaveLength(1)

  line.cut()
  await expect.poll(readState).toMatchObject({ status: 'recording', isReconnecting: true })
  await sound.microphone.play(sentence('folder'))
  line.mend()
  await expect
    .poll(readState, SLOWLY)
    .toMatchObject({ isReconnecting: false, transcript: expect.stringMatching(/folder/i) })
  expect(framesOfType('Begin')).toHaveLength(1)

  expect(await app.quit()).toBe(0)
  await expect.poll(sound.countCaptures).toBe(0)
  const { page } = await launchApp(computer)
  await page.locator('[data-user-menu]').waitFor()
  await loadPageModules(page)
  expect(await page.evaluate(() => pageModules.loadPendingUploads())).toMatchObject([
    { sessionId, status: 'pending-upload' },
  ])
  expect(await page.evaluate(() => desktopAPI.audio.scanOrphans())).toMatchObject([
    { sessionId, state: 'completed', fileSizeBytes: WAV_HEADER_BYTES + readWavPcm().length },
  ])
})

test('a discard that a kill cuts short is finished at the next launch', async () => {
  const { app, page, cloud, account, computer, sessionId, readState } = await startRecording('microphone')
  await expect.poll(async () => (await readState()).duration).toBeGreaterThan(0)
  await page.evaluate((id) => desktopAPI.liveDiscard.record(id), sessionId)
  await app.kill()

  const again = await launchApp(computer)
  await again.page.locator('[data-user-menu]').waitFor()
  await expect.poll(() => again.page.evaluate(() => desktopAPI.liveDiscard.unconfirmed())).toEqual([])
  expect(await again.page.evaluate(() => desktopAPI.audio.scanOrphans())).toEqual([])
  const start = { fileType: 'audio', contentType: 'audio/webm', recordingName: 'late.webm' }
  expect((await cloud.call(account, 'POST', `/streaming/session/${sessionId}/multipart/start`, start)).status).toBe(410)
})
