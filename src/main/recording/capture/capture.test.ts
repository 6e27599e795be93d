/*
 * Tests the capture side of recording: permissions, privacy settings, the choice of a source for a
 * page's request, the list of sources to pick from, and the storing of sound failures. Permission
 * tests pass in a small fake system or put fake command line programs in place of the real ones.
 * The page tests install a fake shell, start capture and then go through a page's channel. The
 * last one writes to a test database and reads the rows back.
 */
import { execFileSync } from 'node:child_process'
import { getDatabase } from '@main/database/connection'
import { listSystemEventPayloads } from '@main/database/system-events'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { ADA, openTestDatabase } from '@test/fixtures/database'
import { installPrograms, OSASCRIPT } from '@test/fixtures/programs-on-path'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test, vi } from 'vitest'
import { MAX_PAYLOAD_CHARS, recordAudioHealthEvent } from './audio-health'
import { mediaAccessStatus, openPrivacySettings, requestMicrophoneAccess, requestScreenAccess } from './media-access'
import { grantDisplayMedia, startCapture } from './start'
import { systemMediaAccess } from './system-media-access'

/**
 * A function and not a ready promise, so that the rejection arises only when it is called and is
 * not reported as unhandled.
 */
const fail = () => Promise.reject(new Error('no answer'))

/**
 * A null status stands for a system whose answer fails. The microphone question rejects here too,
 * while the screen request is a spy whose calls can be counted.
 */
function systemThatSays(status: string | null) {
  return { getStatus: status ? async () => status : fail, askForMicrophone: fail, askForScreen: vi.fn(async () => {}) }
}

// Where a platform has no settings pane for a kind, the reading is `granted` whatever the system
// says, as in the first two rows. An answer outside the known statuses, such as `perhaps`, and a
// failed one both read `unknown`.
test.each([
  ['linux', 'microphone', 'denied', 'granted'],
  ['win32', 'screen', 'denied', 'granted'],
  ['win32', 'microphone', 'denied', 'denied'],
  ['darwin', 'screen', 'restricted', 'restricted'],
  ['darwin', 'microphone', 'perhaps', 'unknown'],
  ['darwin', 'microphone', null, 'unknown'],
] as const)('on %s the %s permission that the system calls %s reads %s', async (platform, kind, said, status) => {
  expect(await mediaAccessStatus(platform, kind, systemThatSays(said))).toBe(status)
})

test('only macOS is asked, and a question that fails or hangs ends all the same', async () => {
  const system = systemThatSays('denied')
  expect(await requestMicrophoneAccess('linux', system)).toBe(true)
  expect(await requestMicrophoneAccess('darwin', system)).toBe(false)
  // The promise never settles, so only the limit of 1 ms can end this request. The one below
  // rejects at once and gives `failed`, which keeps the two outcomes apart.
  expect(await requestScreenAccess('darwin', { ...system, askForScreen: () => new Promise(() => {}) }, 1)).toBe(
    'timed-out',
  )
  expect(await requestScreenAccess('darwin', { ...system, askForScreen: fail })).toBe('failed')
})

// Each row holds the fake programs, the variables they read, and the expected microphone status,
// screen status and answer to a microphone request. On Windows the last two are fixed by the
// platform. In the second row one `Deny`, for the key ending in NonPackaged, outweighs the other
// answers.
test.each([
  [
    'Windows with a microphone',
    'win32',
    { reg: 'echo "    Value    REG_SZ    Allow"' },
    {},
    ['granted', 'granted', true],
  ],
  [
    'Windows that keeps it from browsers',
    'win32',
    { reg: 'case "$2" in *NonPackaged) echo Deny;; *) echo Allow;; esac' },
    {},
    ['denied', 'granted', true],
  ],
  [
    'a new macOS',
    'darwin',
    { osascript: OSASCRIPT },
    { MICROPHONE: '0', SCREEN: '' },
    ['not-determined', 'denied', true],
  ],
  [
    'macOS without a microphone',
    'darwin',
    { osascript: OSASCRIPT },
    { MICROPHONE: '2', SCREEN: 'yes' },
    ['denied', 'granted', false],
  ],
] as const)("the system's own programs tell the permissions of %s", async (_, platform, programs, system, said) => {
  installPrograms(programs, system)
  const api = systemMediaAccess(platform)
  // The calls run one after another, since each element is awaited before the next is begun.
  expect([
    await mediaAccessStatus(platform, 'microphone', api),
    await mediaAccessStatus(platform, 'screen', api),
    await requestMicrophoneAccess(platform, api),
  ]).toEqual(said)
})

// The last column counts screen requests. Only a macOS screen permission that is not yet granted
// leads to one; a denied microphone on Windows just opens its pane. An undefined link means that
// nothing is opened and the result is false.
test.each([
  ['linux', 'microphone', 'denied', undefined, 0],
  ['win32', 'screen', 'denied', undefined, 0],
  ['win32', 'microphone', 'denied', 'ms-settings:privacy-microphone', 0],
  ['darwin', 'screen', 'granted', 'Privacy_ScreenCapture', 0],
  ['darwin', 'screen', 'denied', 'Privacy_ScreenCapture', 1],
] as const)('the privacy settings on %s for the %s, when %s', async (platform, pane, status, link, asked) => {
  const system = systemThatSays(status)
  const openUrl = vi.fn(async () => {})
  expect(await openPrivacySettings(platform, pane, system, openUrl)).toBe(link !== undefined)
  expect(openUrl.mock.calls).toEqual(link ? [[expect.stringContaining(link)]] : [])
  expect(system.askForScreen).toHaveBeenCalledTimes(asked)
})

// A prepared window that has gone falls back to the first screen, not to another window. In the
// last row nothing is prepared, so windows are not asked for, the list comes back empty and the
// request is denied.
test.each([
  ['window:7:0', ['window:7:0', 'screen:0:0'], 'window:7:0'],
  ['window:8:0', ['window:7:0', 'screen:0:0', 'screen:1:0'], 'screen:0:0'],
  ['screen:1:0', ['screen:0:0', 'screen:1:0'], 'screen:1:0'],
  [undefined, ['window:7:0'], undefined],
])('with %s prepared and %j listed, the source is %s', async (preparedId, listed, grantedId) => {
  // Windows are left out unless asked for, so a wrong `withWindows` would show up as a wrong
  // source.
  const getSources = async ({ withWindows = false }) =>
    listed.filter((id) => withWindows || id.startsWith('screen:')).map((id) => ({ id, name: id, displayId: null }))
  expect((await grantDisplayMedia({ getSources, getPendingSourceId: () => preparedId }))?.id).toBe(grantedId)
})

test('a display capture request is refused when the sources cannot be listed', async () => {
  const shell = installFakeShell()
  startCapture()
  const { page } = shell.openWindow()
  expect(await page.requestScreenCapture()).toMatchObject({ id: 'screen:0:0' })
  // Replaced only after one request has been granted, which shows that the refusal comes from the
  // failing list and not from the setup.
  vi.spyOn(shell.capture, 'listSources').mockImplementation(fail)
  expect(await page.requestScreenCapture()).toBeNull()
})

test('a page cannot prepare a window or screen that has gone, and is told so', async () => {
  const shell = installFakeShell()
  startCapture()
  shell.capture.windows = [{ id: 7, title: 'Minutes' }]
  const { page } = shell.openWindow()
  const prepare = (sourceId: string, displayId = '') => page.call('recorder:prepare-capture', sourceId, displayId)
  expect(await prepare('window:7:0')).toBe(true)
  expect(await page.requestScreenCapture()).toMatchObject({ id: 'window:7:0' })
  // A window would come without the computer's sound.
  expect(await page.requestScreenCapture({ hasSound: true })).toMatchObject({ id: 'screen:0:0' })
  // Window 8 is not among the fake windows, so the page learns of it when preparing and not from a
  // later request.
  expect(await prepare('window:8:0')).toBe(false)

  const bounds = { x: 0, y: 0, width: 1920, height: 1080 }
  const display = (id: string) => ({ id, bounds, workArea: bounds })
  // The left one was unplugged.
  shell.setDisplays(display('middle'), display('right'))
  // Position 0 still exists, but the display `left` does not, and the named display decides.
  expect(await prepare('screen:0:0', 'left')).toBe(false)
  // After the unplugging `middle` is at position 0, although the page still knows it as
  // `screen:1:0`. The display id finds it where the old position would give `right`.
  expect(await prepare('screen:1:0', 'middle')).toBe(true)
  expect(await page.requestScreenCapture()).toMatchObject({ displayId: 'middle' })
})

test('the sources to pick from come with pictures, or without where the system gives none', async () => {
  const shell = installFakeShell()
  startCapture()
  shell.capture.windows = [{ id: 7, title: 'Minutes' }]
  const takeThumbnails = vi.spyOn(shell.capture, 'takeThumbnails')
  // Two pixels of four bytes in the order blue, green, red, alpha. Their colour bytes differ, so a
  // swapped channel would show.
  const pixels = Uint8Array.from([255, 0, 0, 255, 1, 2, 3, 255])
  // One entry for each source, in the order of the list: the screen gets a picture, and the window
  // gets null, which must reach the page as an empty string.
  takeThumbnails.mockResolvedValueOnce([{ width: 2, height: 1, scale: 1, pixels }, null])
  const list = () => shell.openWindow().page.call<ScreenCaptureSource[]>('recorder:get-sources')

  const [screen, window] = await list()
  expect(window).toEqual({ id: 'window:7:0', name: 'Minutes', thumbnail: '', display_id: '' })
  const png = Buffer.from(screen?.thumbnail.replace('data:image/png;base64,', '') ?? '', 'base64')
  // Decoding the PNG with ffmpeg to raw BGRA gives bytes that can be compared with the input,
  // without relying on the encoder under test.
  const decoded = execFileSync('ffmpeg', '-loglevel error -i - -f rawvideo -pix_fmt bgra -'.split(' '), { input: png })
  expect([...decoded]).toEqual([...pixels])

  takeThumbnails.mockImplementationOnce(fail)
  expect((await list()).map(({ thumbnail }) => thumbnail)).toEqual(['', ''])
  // Only the first listing fails. The page is still offered the screen, while the window is
  // missing from the answer.
  vi.spyOn(shell.capture, 'listSources').mockImplementationOnce(fail)
  expect((await list()).map(({ id }) => id)).toEqual(['screen:0:0'])
})

test('reports of failing sound are stored, within a size, and only known ones', () => {
  installFakeShell()
  openTestDatabase()
  const eventType = 'aec3_runtime_failed'
  const report = (payload: Record<string, unknown>, type = eventType) =>
    recordAudioHealthEvent({ sessionId: 's1', eventType: type, severity: 'error', payload })

  // An unknown type is refused, and the list read at the end is only of the known type.
  expect(report({}, 'pushed')).toBe(false)
  // An ordinary payload, one with a BigInt that JSON cannot write, and one that is too long. The
  // third has 4000 letters, and the keys, quotes and braces round them add 28, so its JSON of 4028
  // characters is cut to 4000.
  expect([report({ message: 'gone' }), report({ size: 1n }), report({ text: 'x'.repeat(MAX_PAYLOAD_CHARS) })]) //
    .toEqual([true, true, true])
  expect(listSystemEventPayloads(getDatabase(), ADA, eventType)).toEqual([
    { sessionId: 's1', message: 'gone' },
    { sessionId: 's1', payloadError: 'unserialisable' },
    { sessionId: 's1', truncated: expect.stringMatching(new RegExp(`^.{${MAX_PAYLOAD_CHARS}}$`)) },
  ])
})
