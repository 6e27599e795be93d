/*
 * Plays steady tones into simulated devices and tells from the recorded frames which sources a
 * capture graph hears. Each tone stands for one device, so the set of frequencies in the latest
 * frame shows what is being mixed. The graph cannot leave the page, so openGraph parks it in a
 * global there, and the later steps reach it through that. Several tests also count the captures
 * and loopback devices on the sound server, to see that closing, failing, reloading or quitting
 * leaves none behind.
 */
import type { CaptureGraph, CaptureOptions } from '@renderer/lib/audio/capture-graph'
import { MICROPHONE_LABEL, type SoundServer, SPEAKERS_LABEL, startSoundServer } from '@test/fixtures/sound-server'
import { measureTone, writeTone } from '@test/fixtures/tones'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp, launchSignedIn } from '../support/launch-app'
import { loadPageModules } from '../support/load-page-modules'

/**
 * Lives in the page, not in the test process, and exists only after openGraph has run. Opening
 * another graph replaces it.
 */
declare const captured: { graph: CaptureGraph; lastFrame: number[] }

const VOICE_HZ = 300
const CALL_HZ = 1100
const OTHER_HZ = 2300

async function openGraph(page: Page, options: Omit<CaptureOptions, 'context'>) {
  await loadPageModules(page)
  return page.evaluate(async (options) => {
    const graph = await pageModules.openCaptureGraph(options)
    Object.assign(globalThis, { captured: { graph, lastFrame: [] } })
    // The handler is attached before the graph is unpaused. Samples are copied into a plain array,
    // which can be handed from the page to the test.
    graph.on('frame', ({ samples }) => {
      captured.lastFrame = [...samples]
    })
    graph.setPaused(false)
    const { echo, micLabel, micFellBack, systemFellBack } = graph
    return { echo, micLabel, micFellBack, systemFellBack }
  }, options)
}

/**
 * Takes the expected tones from low to high, the order in which the filter yields them. The match
 * is exact, so a tone that should be gone fails the check just as a missing one does. Polling
 * allows for the time a device change needs.
 */
async function expectToHear(page: Page, expected: number[]): Promise<void> {
  const heard = async () => {
    const frame = await page.evaluate(() => captured.lastFrame)
    return [VOICE_HZ, CALL_HZ, OTHER_HZ].filter((hertz) => measureTone(frame, hertz) > 0.05)
  }
  await expect.poll(heard).toEqual(expected)
}

/**
 * Tells the inputs made for capturing the computer's sound from real microphones by their name.
 */
const loopbackDevices = async (sound: SoundServer) =>
  (await sound.listInputs()).filter((name) => name.includes('loopback'))

test('the microphone and the computer’s sound are recorded together, through changes of either device', async () => {
  const sound = await startSoundServer()
  const { page } = await launchSignedIn({ controlled: true, env: sound.env })
  // Not awaited, because the tones have to sound while the test goes on.
  void sound.microphone.play(writeTone(VOICE_HZ))
  void sound.speakers.play(writeTone(CALL_HZ))

  // No device has this id, so the graph takes the default microphone and reports that it did.
  expect(await openGraph(page, { source: 'both', checkMicrophone: true, micDeviceId: 'unplugged' })).toEqual({
    echo: 'on',
    micLabel: MICROPHONE_LABEL,
    micFellBack: true,
    systemFellBack: false,
  })
  // The other canceller's worker is bundled in a way of its own, which no page test runs.
  await page.evaluate(async () => (await pageModules.startAec3Engine({ timeoutMs: 60_000 })).terminate())
  await expectToHear(page, [VOICE_HZ, CALL_HZ])
  expect(await page.evaluate(() => pageModules.defaultOutputDeviceName())).toBe(SPEAKERS_LABEL)
  expect(await page.evaluate(() => pageModules.listAudioInputs())).toMatchObject([{ label: MICROPHONE_LABEL }])

  // From here the computer's sound comes from another output, with a tone of its own to prove that
  // this one is heard.
  const headset = await sound.addSpeakers('Headset')
  await headset.makeDefault()
  void headset.play(writeTone(OTHER_HZ))
  // The server moves the call to the new default output too.
  await expectToHear(page, [VOICE_HZ, CALL_HZ, OTHER_HZ])

  await sound.addMicrophone('Muted')
  // The list held one input before, so the new one is second. It is undefined until the page has
  // noticed the device, hence the poll.
  const findMuted = () => page.evaluate(async () => (await pageModules.listAudioInputs())[1]?.deviceId)
  await expect.poll(findMuted).toBeDefined()
  const switched = await page.evaluate((id) => captured.graph.switchMicDevice(id), await findMuted())
  expect(switched).toEqual({ ok: true, label: 'Muted' })
  // Nothing is played into the new microphone, so the voice disappears while both tones of the
  // computer stay.
  await expectToHear(page, [CALL_HZ, OTHER_HZ])

  await page.evaluate(() => captured.graph.close())
  await expect.poll(sound.countCaptures).toBe(0)
  await expect.poll(() => loopbackDevices(sound)).toEqual([])

  // The same silent microphone is accepted by a switch but refused at the opening, where the check
  // is asked for.
  await expect(openGraph(page, { source: 'both', checkMicrophone: true, micDeviceId: await findMuted() })) //
    .rejects.toThrow('The microphone sends only silence')
  // An opening that fails must also let go of what it had already taken.
  await expect.poll(sound.countCaptures).toBe(0)
  await expect.poll(() => loopbackDevices(sound)).toEqual([])
})

test('the computer’s sound never takes the place of an unplugged microphone, nor a new microphone its place', async () => {
  const sound = await startSoundServer()
  const { page } = await launchSignedIn({ controlled: true, env: sound.env })
  // Without an id the switch goes to the default input.
  const switchToDefault = () => page.evaluate(() => captured.graph.switchMicDevice())
  const readInputs = () =>
    page.evaluate(() => {
      const { tracks } = captured.graph
      return { microphone: tracks.microphone?.readyState, system: tracks.system?.label }
    })
  void sound.speakers.play(writeTone(CALL_HZ))
  await openGraph(page, { source: 'both' })
  const before = await readInputs()

  await sound.microphone.unplug()
  // Losing the microphone ends its track only; the computer's sound keeps its source.
  await expect.poll(readInputs).toEqual({ ...before, microphone: 'ended' })
  // The loopback input may be all that is left now, and it must not be taken for a microphone.
  expect(await switchToDefault()).toMatchObject({ ok: false })

  const headset = await sound.addMicrophone('Headset')
  await headset.makeDefault()
  void headset.play(writeTone(VOICE_HZ))
  // Repeats the switch itself until the new device can be opened.
  await expect.poll(switchToDefault).toEqual({ ok: true, label: 'Headset' })
  await expectToHear(page, [VOICE_HZ, CALL_HZ])

  // The server moves the stream along with the default input, so nothing is missing and only the name is new.
  const readMicrophone = () =>
    page.evaluate(() => ({ label: captured.graph.micLabel, track: captured.graph.tracks.microphone?.id }))
  // Kept to show below that the recording goes on with the very same track.
  const { track } = await readMicrophone()
  const desk = await sound.addMicrophone('Desk')
  await desk.makeDefault()
  void desk.play(writeTone(OTHER_HZ))
  // No switch was called: the third tone arrives and the voice goes although the graph was left
  // alone.
  await expectToHear(page, [CALL_HZ, OTHER_HZ])
  await headset.unplug()
  await expect.poll(readMicrophone).toEqual({ label: 'Desk', track })
  expect(await readInputs()).toMatchObject({ microphone: 'live' })

  // Another one that was chosen gives way to it only for as long as it is unplugged.
  const plugIn = () =>
    sound.pactl(
      'load-module',
      'module-remap-source',
      'source_name=chosen',
      `source_properties='device.description="Chosen"'`,
    )
  // The answer of the load is what the unload below needs to remove this device again.
  const plug = await plugIn()
  const findChosen = () =>
    page.evaluate(async () => (await pageModules.listAudioInputs()).find(({ label }) => label === 'Chosen')?.deviceId)
  await expect.poll(findChosen).toBeDefined()
  await page.evaluate((id) => captured.graph.switchMicDevice(id), await findChosen())
  expect(await readMicrophone()).toMatchObject({ label: 'Chosen' })
  await sound.pactl('unload-module', plug)
  await expect.poll(readInputs).toMatchObject({ microphone: 'ended' })
  // Standing in for the unplugged microphone must not overwrite the choice, or the return below
  // would have nowhere to go.
  expect(await switchToDefault()).toEqual({ ok: true, label: 'Desk' })
  await plugIn()
  const returnToChosen = async () => {
    await page.evaluate(() => captured.graph.returnToOwnMic())
    return readMicrophone()
  }
  await expect.poll(returnToChosen).toMatchObject({ label: 'Chosen' })
})

test('after a restart of the sound server both sources are recorded again, and the clock has not stopped', async () => {
  const sound = await startSoundServer()
  const { page } = await launchSignedIn({ controlled: true, env: sound.env })
  await openGraph(page, { source: 'both' })
  await sound.pactl('exit')
  const position = () => page.evaluate(() => captured.graph.positionMs)
  const before = await position()
  // No server is running, yet the position must move on by more than a second.
  await expect.poll(position).toBeGreaterThan(before + 1000)

  // The restart hands out new devices, and the tones have to be played into those.
  const { microphone, speakers } = await sound.restart()
  void microphone.play(writeTone(VOICE_HZ))
  void speakers.play(writeTone(CALL_HZ))
  // Only the microphone is switched from here, but both tones must come back.
  await expect.poll(() => page.evaluate(() => captured.graph.switchMicDevice())).toMatchObject({ ok: true })
  await expectToHear(page, [VOICE_HZ, CALL_HZ])
})

test('no device stays behind after a reload, a quit or a kill', async () => {
  const sound = await startSoundServer()
  // Reassigned after the relaunch. The helper below reads the variable at each call and so works
  // on the current page.
  let { app, page, computer } = await launchSignedIn({ controlled: true, env: sound.env })
  const holdDevice = async () => {
    await page.locator('[data-user-menu]').waitFor()
    await page.evaluate(() => desktopAPI.audio.acquireLoopbackDevice())
    expect(await loopbackDevices(sound)).toHaveLength(1)
  }

  await holdDevice()
  await page.reload()
  // After a reload or a kill the device may take a moment to go, so these checks poll.
  await expect.poll(() => loopbackDevices(sound)).toEqual([])

  await holdDevice()
  await app.kill()
  await expect.poll(() => loopbackDevices(sound)).toEqual([])

  // What is left when the shell that keeps the device is killed too.
  await sound.pactl('load-module', 'module-remap-source', `source_name=quorvel_loopback_${app.process.pid}_1`)
  ;({ app, page } = await launchApp(computer))
  // The new launch has to clear away a device named after the process that was killed.
  await expect.poll(() => loopbackDevices(sound), { timeout: 60_000 }).toEqual([])

  await holdDevice()
  await app.quit()
  // Checked once, without a poll: an orderly quit has removed the device by the time it resolves.
  expect(await loopbackDevices(sound)).toEqual([])
})

test('without a sound server the microphone is recorded alone, and the page can tell why', async () => {
  const { page } = await launchSignedIn({ controlled: true, args: [`--fake-microphone=${writeTone(VOICE_HZ)}`] })

  // With the computer's sound missing there is nothing to cancel, so echo handling is off as well.
  expect(await openGraph(page, { source: 'both' })).toMatchObject({ systemFellBack: true, echo: 'off' })
  await expectToHear(page, [VOICE_HZ])
  // Asked for alone, the computer's sound has no microphone to fall back on, and the opening
  // fails.
  await expect(openGraph(page, { source: 'system' })).rejects.toThrow('Computer audio could not be recorded')
  expect(await page.evaluate(() => desktopAPI.audio.getLoopbackInitState())).toMatchObject({
    attempted: true,
    ok: false,
    systemAudioAtRisk: true,
  })
})
