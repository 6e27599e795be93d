/*
 * Runs the real bridge over a fake transport and checks what crosses it in both directions.
 * `loadPage` installs the bridge on an empty object, records what goes out in `sent`, and hands
 * back `push` to play the main process. Each test loads its own page, so no listeners or records
 * carry over. Requests are refused throughout, so the tests also show which calls pass a refusal
 * on and which must survive it.
 */
import { declaredCalls, declaredPushes } from '@test/fixtures/bridge-contract'
import { describe, expect, test, vi } from 'vitest'
import { type BridgeGlobals, installBridge } from './install'

/** A freshly loaded page whose main process refuses every request. */
function loadPage(launchValues: object = { platform: 'linux' }) {
  // Requests and one-way messages share this list, so a test can check their order among each
  // other.
  const sent: [channel: string, ...args: unknown[]][] = []
  // Does nothing until the bridge hands over its receiver through `receive`, which happens during
  // `installBridge`.
  let deliver: (channel: string, args: unknown[]) => void = () => {}
  const scope = {} as BridgeGlobals
  installBridge(
    {
      launchValues,
      request: (channel, args) => {
        sent.push([channel, ...args])
        return Promise.reject(new Error('refused'))
      },
      send: (channel, args) => void sent.push([channel, ...args]),
      receive: (onPush) => {
        deliver = onPush
      },
      nameFile: () => 'file-1',
      takeFile: () => undefined,
    },
    scope,
  )
  // Empties the list in place, so `sent` starts with the test's own first call, while the bridge
  // keeps appending to the same array.
  const sentAtLoad = sent.splice(0)
  return {
    api: scope.desktopAPI,
    sent,
    sentAtLoad,
    push: (channel: string, ...args: unknown[]) => deliver(channel, args),
  }
}

test('no channel is declared twice', () => {
  const channels = [...declaredCalls, ...declaredPushes].map(({ channel }) => channel)
  // Keeps each entry that is not the first of its name: for a, b, a the last has index 2 but is
  // first found at 0, so the failure names the channel.
  expect(channels.filter((channel, index) => channels.indexOf(channel) !== index)).toEqual([])
})

test('a page releases the captures of the page before it, first of all and whatever comes of it', () => {
  // Both requests are refused here, so installing has to swallow the rejections; left unhandled,
  // they would fail the run.
  expect(loadPage().sentAtLoad).toEqual([['system-audio:native-release-owner'], ['recorder:release-owner']])
})

test('calls travel on their channels in the form that the main process takes', async () => {
  const { api, sent } = loadPage()
  expect(api.tray.updateRecordingState(true)).toBeUndefined()
  await expect(api.offline.gpu.nvidiaAcceleration.status({ refresh: true })).rejects.toThrow('refused')
  // Both calls reject, and only their outgoing form matters: the bare `false` leaves as an object,
  // and the file object as the name that `nameFile` gave it.
  await Promise.allSettled([api.diagnostics.setCrashReports(false), api.audio.getPathForFile({})])
  expect(sent).toEqual([
    ['tray:update-recording', true],
    ['offline:gpu:nvidia-accel:status', { refresh: true }],
    ['diagnostics:set-crash-reports', { enabled: false }],
    ['audio:get-path-for-file', 'file-1'],
  ])
})

// A setting that was never stored counts as switched on; only an explicit `false` switches it off.
test.each([
  [false, false],
  [true, true],
  [undefined, true],
])('crash reports stored as %s read %s', (crashReportsEnabled, expected) => {
  expect(loadPage({ crashReportsEnabled }).api.diagnostics.crashReportsEnabledAtLaunch).toBe(expected)
})

describe('listeners', () => {
  test('a disposer removes its own subscription, even of a shared callback', () => {
    const { api, push } = loadPage()
    const listener = vi.fn()
    const dispose = api.nav.onNavigateTo(listener)
    api.nav.onNavigateTo(listener)
    dispose()
    // The same function is still subscribed once more, so a disposer that removed by callback
    // would take that subscription away here.
    dispose()
    push('navigate:to', '/ask')
    expect(listener.mock.calls).toEqual([['/ask']])
  })

  test('a replacing listener takes over both channels of the recording toggle', () => {
    const { api, push } = loadPage()
    const [first, second] = [vi.fn(), vi.fn()]
    api.tray.onToggleRecording(first)
    api.tray.onToggleRecording(second)
    push('tray:toggle-recording')
    push('hotkey:toggle-recording')
    expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 2])
  })

  test('a registry removes by callback and leaves the others alone', () => {
    const { api, push } = loadPage()
    const [leaving, staying] = [vi.fn(), vi.fn()]
    // `leaving` is added twice, yet the single removal below has to end it.
    for (const listener of [leaving, leaving, staying]) api.settings.onSettingsChanged(listener)
    api.settings.offSettingsChanged(leaving)
    // Removing a function that was never added must leave `staying` in place.
    api.settings.offSettingsChanged(() => {})
    push('settings:changed', { key: 'a', value: 'b' })
    expect([leaving.mock.calls.length, staying.mock.calls.length]).toEqual([0, 1])
  })

  test('a capture hears only its own sound and events, until it unsubscribes', () => {
    const { api, push } = loadPage()
    const heard = vi.fn()
    api.nativeSystemAudio.subscribe('mine', heard, heard)
    push('system-audio:native-pcm', 'other', Uint8Array.of(1))
    push('system-audio:native-pcm', 'mine', Uint8Array.of(2))
    // Ends a key that has no subscription; the event for `mine` on the next line must still
    // arrive.
    api.nativeSystemAudio.unsubscribe('other')
    push('system-audio:native-event', 'mine', { event: 'stderr' })
    api.nativeSystemAudio.unsubscribe('mine')
    push('system-audio:native-pcm', 'mine', Uint8Array.of(3))
    expect(heard.mock.calls).toEqual([[Uint8Array.of(2)], [{ event: 'stderr' }]])
  })

  test('a main-registered listener tells both ends once, and works when that fails', () => {
    const { api, push, sent } = loadPage()
    const listener = vi.fn()
    const dispose = api.recording.subscribe(listener)
    push('recording:state-changed', { kind: 'meeting' })
    dispose()
    dispose()
    push('recording:state-changed', { kind: 'none' })
    expect(listener.mock.calls).toEqual([[{ kind: 'meeting' }]])
    // Two disposals send one `recording:unsubscribe`, and the refused subscribe did not keep the
    // listener from hearing the first push.
    expect(sent).toEqual([['recording:subscribe'], ['recording:unsubscribe']])
  })

  test('removeAllListeners ends those of its namespace alone, and a listener that throws stops no other', () => {
    const { api, push } = loadPage()
    const [engine, download] = [vi.fn(), vi.fn()]
    api.engine.onError(engine)
    // Added before `download`, so delivery has to get past the error to reach the second listener.
    api.ytdlp.onError(() => {
      throw new Error('broken')
    })
    api.ytdlp.onError(download)
    api.engine.removeAllListeners()
    push('engine:error', {})
    push('ytdlp:error', {})
    expect([engine.mock.calls.length, download.mock.calls.length]).toEqual([0, 1])
  })
})
