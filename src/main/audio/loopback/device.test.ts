/*
 * Checks against a running sound server which recordings a LoopbackDevice holds on to when a
 * microphone becomes the default input. The same scenario runs twice, with the recorder's process
 * first counted among the app's own and then not; the first kind must still read from the device
 * afterwards, the second must not.
 */
import { spawn } from 'node:child_process'
import { installFakeShell } from '@test/fixtures/shell'
import { startSoundServer } from '@test/fixtures/sound-server'
import { waitUntil } from '@test/fixtures/wait-until'
import { expect, onTestFinished, test } from 'vitest'
import { LoopbackDevice } from './device'
import { SoundServer } from './sound-server'

test('what a recording hears of the computer stays when a new microphone becomes the default, unlike a call', async () => {
  const { app } = installFakeShell()
  const sound = await startSoundServer()
  const server = new SoundServer({ ...process.env, ...sound.env })
  const device = new LoopbackDevice(server, (await server.readDefaults()).sink)
  onTestFinished(() => device.remove())
  await device.added
  const loopback = (await server.list('sources')).find(({ field }) => field('Description') === device.label)
  const name = loopback?.field('Name') ?? ''
  const headset = await sound.addMicrophone('Headset')

  // The others belong to modules of the server.
  const findStream = async () => (await server.list('source-outputs')).find(({ field }) => field('Client') !== 'n/a')
  /** The device may learn of a stream a little later than this test does, so each try opens one. */
  async function isKept(isOurs: boolean): Promise<boolean> {
    await server.pactl('set-default-source', name)
    const listener = spawn('parec', [], { env: server.env, stdio: 'ignore' })
    app.processMetrics = isOurs ? [{ pid: listener.pid ?? 0, type: 'Utility' }] : []
    try {
      await waitUntil('the stream', findStream)
      // Nothing in the answer is used. The round trip gives the device time to note the stream
      // before the default changes.
      await server.list('sources')
      await headset.makeDefault()
      await server.list('sources')
      return (await findStream())?.field('Source') === loopback?.index
    } finally {
      listener.kill()
      // A stream that lingered would be found by the next try and judged in place of its own.
      await waitUntil('its end', async () => !(await findStream()))
    }
  }
  await expect.poll(() => isKept(true)).toBe(true)
  expect(await isKept(false)).toBe(false)
})
