/*
 * Checks the verdict on hardware video encoding against GPU states set on a fake shell. Whether a
 * window is open is part of the input, so the tests open one or leave it out on purpose.
 */
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test, vi } from 'vitest'
import { readGpuCaptureHealth } from './gpu-health'

function computerWith(featureStatus: Record<string, string>) {
  const shell = installFakeShell()
  shell.app.gpuInfo = { featureStatus, devices: [], auxAttributes: { glRenderer: 'llvmpipe' } }
  return shell
}

// The encoder's status decides, so a disabled `opengl` beside an enabled encoder is still healthy.
// `ENABLED` fails because the comparison minds case, and the empty `opengl` beside it counts as
// absent, which gives `video-encode-disabled` and not `gl-none`.
test.each<[Record<string, string>, string]>([
  [{}, 'unavailable'],
  [{ video_encode: 'enabled' }, 'healthy'],
  [{ video_encode: 'enabled_on', opengl: 'disabled_off' }, 'healthy'],
  [{ video_encode: 'disabled_off', webgl: 'disabled_software' }, 'gl-none'],
  [{ video_encode: 'ENABLED', webgl: 'enabled', opengl: '' }, 'video-encode-disabled'],
])('%o is %s', async (status, reason) => {
  computerWith(status).openWindow()
  expect(await readGpuCaptureHealth()).toMatchObject({
    healthy: reason === 'healthy',
    reason,
    glRenderer: 'llvmpipe',
    sampledWithWindow: true,
  })
})

test('a status read without a window is not trusted, and a failed read is a verdict too', async () => {
  const shell = computerWith({ video_encode: 'enabled' })
  const untrusted = { healthy: false, sampledWithWindow: false }
  // The whole object is compared, so the renderer's name must be missing when no window was open.
  expect(await readGpuCaptureHealth()).toEqual({ ...untrusted, reason: 'no-window', videoEncode: 'enabled' })
  vi.spyOn(shell.app, 'getGpuInfo').mockRejectedValue(new Error('the browser is gone'))
  expect(await readGpuCaptureHealth()).toEqual({ ...untrusted, reason: 'unavailable', videoEncode: '' })
})

test("the developer's switch works only in an unpackaged run", async () => {
  const shell = computerWith({})
  vi.stubEnv('QUORVEL_FORCE_MAC_ENCODER_BLACK', '1')
  // The variable belongs to the whole process and would otherwise reach later tests.
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(await readGpuCaptureHealth()).toHaveProperty('debugForceEncoderBlack', true)
  shell.app.isPackaged = true
  expect(await readGpuCaptureHealth()).not.toHaveProperty('debugForceEncoderBlack')
})
