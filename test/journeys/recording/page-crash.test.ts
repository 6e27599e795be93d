/** A recording ends with the page that makes it, and with nothing else. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { MainStatePayload } from '@bridge/namespaces/recording'
import { assessWavHeader } from '@shared/audio/wav'
import { startInhibitServices } from '@test/fixtures/desktop/services'
import { startDesktopSession } from '@test/fixtures/desktop/session'
import { startSoundServer } from '@test/fixtures/sound-server'
import { lengthOfPcm } from '@test/fixtures/sound-timing'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'

// The test goes through two crashes, a screen recording and a failed save, so five minutes are
// allowed.
vi.setConfig({ testTimeout: 300_000 })

const KEEPS_DISPLAY_ON = 'org.freedesktop.ScreenSaver'
const KEEPS_AWAKE = 'org.freedesktop.PowerManagement'

/**
 * Starts the pieces in the order of their needs: the session takes the display, the inhibit
 * services take the session, and the application gets the environment of both sound and session.
 * Where the two environments share a name, the session's value wins, as it is spread last.
 */
async function launchWithSound() {
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  const session = await startDesktopSession(display)
  const inhibitors = await startInhibitServices(session, [KEEPS_DISPLAY_ON, KEEPS_AWAKE])
  const launched = await launchSignedIn({ controlled: true, display, env: { ...sound.env, ...session.env } })
  return { ...launched, inhibitors }
}

async function startCloudRecording(page: Page): Promise<void> {
  await loadPageModules(page)
  await page.evaluate(() => pageModules.recordingManager.start('microphone', { language: 'en' }))
}

/**
 * Asks through desktopAPI, so a window that does not record can answer too; the seconds below come
 * from pageModules, which must be loaded in the page first.
 */
const readState = (page: Page) => page.evaluate(() => desktopAPI.recording.getState())
const recordedSec = (page: Page) => page.evaluate(() => pageModules.recordingManager.getState().duration)

async function crash(page: Page): Promise<void> {
  ;(await page.context().newCDPSession(page)).send('Page.crash').catch(() => {})
  // The command above is not awaited, as the page that should answer it dies. This wait therefore
  // begins in the same turn, before the crash can be reported.
  await page.waitForEvent('crash')
}

test('when a page crashes, every window learns it and its recordings are whole; a failed save ends none', async () => {
  const { app, page, inhibitors } = await launchWithSound()
  const other = await app.openWindow('/transcripts')
  await startCloudRecording(page)
  await expect.poll(() => recordedSec(page)).toBeGreaterThan(5)
  const recorded = await recordedSec(page)
  // Once this is answered, the main process has that sound too.
  const { sessionId } = await readState(page)
  await expect.poll(inhibitors.held).toContain(KEEPS_AWAKE)
  await crash(page)

  const interrupted = { kind: 'live', sessionId, reason: 'renderer-process-gone' }
  const expected: Partial<MainStatePayload> = { kind: 'none', interrupted: expect.objectContaining(interrupted) }
  await expect.poll(() => readState(other)).toMatchObject(expected)
  // The hold was seen before the crash, so an empty list here means that it was released, not that
  // it never existed.
  await expect.poll(inhibitors.held).toEqual([])
  const next = await app.reconnect()
  await expect.poll(() => readState(next)).toMatchObject(expected)
  const wav = readFileSync(join(app.userDataDir, 'recordings', `active-${sessionId}.wav`))
  expect(assessWavHeader(wav, wav.length)).toEqual({ trustworthy: true })
  // With 5.4 seconds counted in the page, the file must hold more than 5,100 milliseconds of
  // sound.
  expect(lengthOfPcm(wav)).toBeGreaterThan((recorded - 0.3) * 1000)

  await loadPageModules(next)
  await next.evaluate(async () => {
    const screen = pageModules.createScreenRecorder()
    // Kept on the global object so that a later evaluate call can read the elapsed seconds.
    Object.assign(globalThis, { screen })
    const sources = { microphone: true, systemAudio: false }
    await screen.start({ sourceId: 'screen:0:0', displayId: '', frameRate: 15, resolution: '480p', ...sources })
  })
  // Given as a string, because in typed code `screen` means the browser's own Screen object.
  const screenSec = () => next.evaluate('screen.getElapsedSeconds()')
  // A busy computer has some seconds still to encode.
  await expect.poll(screenSec).toBeGreaterThan(9)
  await crash(next)
  const last = await app.reconnect()
  const readSession = () => last.evaluate(async () => (await desktopAPI.recorder.getSessions(1))[0])
  await expect.poll(readSession).toMatchObject({ status: 'stopped', mp4_path: expect.any(String) })
  expect((await readSession())?.duration_sec).toBeGreaterThan(4)

  // A save that looks for its lost sound leaves the recording alone that runs meanwhile.
  await startCloudRecording(last)
  await expect.poll(() => recordedSec(last)).toBeGreaterThan(0)
  const before = await readState(last)
  const outcome = await last.evaluate(async () => {
    const { id } = await desktopAPI.meeting.start({ title: 'Last week', processingScope: 'cloud' })
    const { sessionId } = await pageModules.createStreamingSession({ language: 'en' })
    // The listener is in place before the pipeline starts, so an early event is not missed. The
    // first matching event settles the promise and later ones change nothing, so a pipeline event
    // before the demotion would show up as another outcome.
    const ended = new Promise<string>((resolve) => {
      pageModules.saveEvents.on('save-event', ({ type }) => /demoted|pipeline/.test(type) && resolve(type))
    })
    void pageModules.meetingSaveService.startPipeline({
      meetingSessionId: id,
      title: 'Last week',
      attendees: [],
      notes: '',
      transcriptTurns: [{ text: 'The zebra needs a budget.', startMs: 0, endMs: 2000 }],
      transcriptText: 'The zebra needs a budget.',
      speakerNames: {},
      templateId: null,
      modelId: null,
      projectId: null,
      skipEnhance: true,
      audioBlob: null,
      streamingSessionId: sessionId,
    })
    return ended
  })
  expect(outcome).toBe('audio-demoted')
  // The whole state must be unchanged, and below the seconds must still grow, as an equal state
  // alone would not show that sound is still coming in.
  expect(await readState(last)).toEqual(before)
  const secondsBefore = await recordedSec(last)
  await expect.poll(() => recordedSec(last)).toBeGreaterThan(secondsBefore + 1)
  expect(await last.evaluate(() => pageModules.recordingManager.getState().status)).toBe('recording')
})
