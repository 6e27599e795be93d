/*
 * Drives the screen recorder inside the page, without the record page, and measures the films it
 * makes. The recorder lives in a global of the page that startRecording fills, and later calls
 * reach it there until finish turns it into a film. A new start replaces that global, and a reload
 * loses it, so the recordings run one after another and the modules are loaded for each. Flashes
 * with beeps show whether picture and sound stay in step, and a steady tone shows that a new
 * microphone is heard.
 */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { ScreenRecorder } from '@renderer/lib/screen/recorder/types'
import type { Platform } from '@shared/launch-values'
import { SECOND } from '@shared/time/durations'
import { commandOf } from '@test/fixtures/child-processes'
import { startSoundServer } from '@test/fixtures/sound-server'
import { decodeToPcm } from '@test/fixtures/sound-timing'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { measureTone, writeTone } from '@test/fixtures/tones'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { expectInStep, flashAndBeep, untilFlashesAreRecorded, untilFlashIsOver } from '../support/flashes'
import { launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'

/**
 * Declared for the types alone. The value exists in the page and not in the test's own process, so
 * it can be used only inside functions given to evaluate.
 */
declare const recording: { screen: ScreenRecorder; problems: string[] }

const VOICE_HZ = 300

/**
 * The display's stop is registered before anything else can fail, so it is also stopped when the
 * launch does not succeed. The caller's variables are spread last and win over those of the sound
 * server.
 */
async function startApplication(env?: Record<string, string>) {
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const sound = await startSoundServer()
  return { sound, ...(await launchSignedIn({ controlled: true, display, env: { ...sound.env, ...env } })) }
}

async function startRecording(page: Page, sourceId: string, platform: Platform = 'linux'): Promise<void> {
  await loadPageModules(page)
  // The function is sent to the page as text and cannot see variables of the test. Source and
  // platform therefore travel as its single argument, a pair.
  const start = async ([sourceId, platform]: [string, Platform]) => {
    const screen = pageModules.createScreenRecorder(platform)
    const problems: string[] = []
    Object.assign(globalThis, { recording: { screen, problems } })
    // Errors can arrive long after start has returned, so they are collected for the test to read
    // later. Each recording begins with an empty list.
    screen.setCallbacks({ onError: ({ message }) => problems.push(message) })
    const sources = { microphone: true, systemAudio: true }
    await screen.start({ sourceId, displayId: '', frameRate: 15, resolution: '480p', ...sources })
  }
  await page.evaluate(start, [sourceId, platform] as [string, Platform])
}

/** The search path with an ffmpeg that records this display where it is asked for the one of Windows. */
function pathWithGdigrab(): string {
  const folder = temporaryFolder()
  // The quotes in the script are double, so the shell replaces $DISPLAY with the display of the
  // running application.
  const names = { gdigrab: 'x11grab', '-offset_x': '-grab_x', '-offset_y': '-grab_y', desktop: '$DISPLAY' }
  const cases = Object.entries(names).map(([name, here]) => `${name}) set -- "$@" "${here}" ;;`)
  // The real program is looked up as a full path. By its bare name the script would find itself
  // again, since its folder comes first in the search path.
  const ffmpeg = execFileSync('which', ['ffmpeg'], { encoding: 'utf8' }).trim()
  // The loop runs over the original arguments, dropping one at the front and adding its
  // translation at the back, so the order is kept. "-f gdigrab -i desktop" becomes "-f x11grab -i"
  // and the display. Through exec, ffmpeg takes over the shell's process, so the process that the
  // test finds by "x11grab" and kills is ffmpeg itself.
  const script = `#!/bin/sh
for each; do
  shift
  case "$each" in ${cases.join(' ')} *) set -- "$@" "$each" ;; esac
done
exec ${ffmpeg} "$@"
`
  writeFileSync(join(folder, 'ffmpeg'), script, { mode: 0o755 })
  return [folder, process.env.PATH].join(delimiter)
}

/**
 * The limit is the recorder's total so far, not a further stretch: after recordFor(page, 4), a
 * call with 10 waits for about six more seconds.
 */
const recordFor = (page: Page, seconds: number) =>
  expect.poll(() => page.evaluate(() => recording.screen.getElapsedSeconds())).toBeGreaterThan(seconds)

async function finish(page: Page): Promise<{ film: string; duration: number }> {
  const { mp4Path, duration } = await page.evaluate(() => pageModules.finalizeScreenRecording(recording.screen))
  return { film: mp4Path ?? '', duration }
}

/**
 * Each sample takes two bytes, hence half the length. A Buffer may be a window into a larger block
 * of memory, so the offset has to be passed on, or foreign bytes would be read as sound.
 */
function readSound(path: string): Int16Array {
  const pcm = decodeToPcm(path)
  return new Int16Array(pcm.buffer, pcm.byteOffset, pcm.length / 2)
}

test('picture and sound of a screen are in step, also after a pause, and outlast the microphone and the window', async () => {
  const { app, page, sound } = await startApplication()
  await flashAndBeep(page)
  await startRecording(page, 'screen:0:0')
  await recordFor(page, 4)
  await untilFlashIsOver(page)
  await page.evaluate(() => recording.screen.pause())
  // Two flashes pass during the pause. That makes it long enough to show up in the duration,
  // should it be counted by mistake.
  await untilFlashIsOver(page)
  await untilFlashIsOver(page)
  await page.evaluate(() => recording.screen.resume())
  await recordFor(page, 10)
  await untilFlashIsOver(page)
  const recorded = await page.evaluate(() => recording.screen.getElapsedSeconds())
  const finishedAt = Date.now()
  const { film, duration } = await finish(page)

  expect(duration).toBeGreaterThan(recorded - 1)
  // It goes on for as long as a busy computer takes to stop it, but the pause was longer.
  expect(duration).toBeLessThan(recorded + (Date.now() - finishedAt) / SECOND + 1)
  expectInStep(film)

  // A recording outlives its microphone, and can be finished after its window was closed.
  await page.reload()
  const listWindows = async () => {
    const ids = await page.evaluate(async () => (await desktopAPI.recorder.getSources()).map(({ id }) => id))
    return ids.filter((id) => id.startsWith('window:'))
  }
  // The only window's id is noted before a second one opens. The recorder's source is then
  // whichever id is not this one.
  await expect.poll(listWindows).toHaveLength(1)
  const [main] = await listWindows()
  const window = await app.openWindow('/transcripts')
  await expect.poll(listWindows).toHaveLength(2)
  const source = (await listWindows()).find((id) => id !== main)
  await startRecording(page, source ?? '')
  await recordFor(page, 2)

  await sound.microphone.unplug()
  const headset = await sound.addMicrophone('Headset')
  await headset.makeDefault()
  // Not awaited, as the tone has to go on sounding while the test records it.
  void headset.play(writeTone(VOICE_HZ))
  const hearsAgain = () => page.evaluate(() => recording.screen.getAudioLevel())
  await expect.poll(hearsAgain).toBeGreaterThan(0.02)
  const heardAt = await page.evaluate(() => recording.screen.getElapsedSeconds())
  // Two more seconds are recorded after the new microphone was first heard, so that the end of the
  // film, which is measured below, holds the tone.
  await recordFor(page, heardAt + 2)

  await window.close({ runBeforeUnload: true })
  // The list must hold this one problem and nothing else, so a complaint about the unplugged
  // microphone would fail the test too.
  await expect.poll(() => page.evaluate(() => recording.problems)).toEqual([expect.stringContaining('no longer there')])
  const last = await finish(page)
  expect(last.duration).toBeGreaterThan(heardAt + 1)
  expect(measureTone(readSound(last.film).slice(-16_000), VOICE_HZ)).toBeGreaterThan(0.02)
})

test('the picture that the main process records is in step too, returns when it breaks off, and outlasts the sound', async () => {
  const { page, app } = await startApplication({ PATH: pathWithGdigrab() })
  await app.control.playWindows()
  await flashAndBeep(page)
  await startRecording(page, 'screen:0:0', 'win32')
  await recordFor(page, 4)
  // The default is evaluated only if no capture process was found, and then fails the test at
  // once.
  const [capture = expect.unreachable()] = app.childPids(/x11grab/)
  // SIGKILL cannot be caught, so ffmpeg has no chance to complete its file.
  process.kill(capture, 'SIGKILL')
  // Exactly one capture must be running again, under another process id. The old one may not
  // linger beside it.
  await expect.poll(() => app.childPids(/x11grab/)).toEqual([expect.not.toSatisfy((pid) => pid === capture)])
  await recordFor(page, 8)
  await untilFlashIsOver(page)
  await page.evaluate(() => recording.screen.pause())
  // A pause ends the capture process, and resuming starts another.
  await expect.poll(() => app.childPids(/x11grab/)).toEqual([])
  await untilFlashIsOver(page)
  await page.evaluate(() => recording.screen.resume())
  const resumedAt = await page.evaluate(() => recording.screen.getElapsedSeconds())
  // It plays while it grows.
  const fileOfCapture = () => app.childPids(/x11grab/).map((pid) => /\S+\.mp4/.exec(commandOf(pid))?.[0])[0] ?? ''
  // The file is read from the command line of the capture that is running now. It is an empty
  // string as long as there is none.
  await untilFlashesAreRecorded(fileOfCapture)
  await untilFlashIsOver(page)
  const { film, duration } = await finish(page)
  expect(film).toMatch(/mp4$/)
  expect(duration).toBeGreaterThan(resumedAt + 3.5)
  expectInStep(film)

  await startRecording(page, 'screen:0:0', 'win32')
  await recordFor(page, 2)
  // The track is stopped and the time read in one call, so the two belong to the same moment. A
  // track stopped this way fires no "ended" event.
  const silentFrom = await page.evaluate(() => {
    recording.screen.getAudioStream()?.getTracks()[0]?.stop()
    return recording.screen.getElapsedSeconds()
  })
  await recordFor(page, silentFrom + 5)
  // Of the five seconds recorded without that track, more than three have to be in the film. A
  // film that ended with its sound would be too short.
  expect((await finish(page)).duration).toBeGreaterThan(silentFrom + 3)
})
