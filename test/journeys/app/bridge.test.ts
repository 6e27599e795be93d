import { nativePcm } from '@bridge/namespaces/native-system-audio'
import { offline } from '@bridge/namespaces/offline'
import { recorder } from '@bridge/namespaces/recorder'
import { reload } from '@bridge/namespaces/reload'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'

declare global {
  var heard: string[]
}

/** In each style one listener stays, and one is taken away by that style's own means. */
function listenInEveryStyle(page: Page): Promise<void> {
  return page.evaluate(() => {
    globalThis.heard = []
    // Builds a listener that writes down its name, so `heard` shows who was called, how often and
    // in what order.
    const note = (name: string) => () => void heard.push(name)
    const removed = note('a removed listener')
    const { nativeSystemAudio, recording, reload, settings } = desktopAPI

    reload.onBlockedWhileRecording(note('disposer'))
    reload.onBlockedWhileRecording(removed)()

    desktopAPI.offline.gpu.onInstallProgress(removed)
    // In this style a second registration takes the place of the first, so there is nothing to
    // call for the removal.
    desktopAPI.offline.gpu.onInstallProgress(note('replace'))

    settings.onSettingsChanged(({ key }) => key === 'speaker_embedding_model' && heard.push('registry'))
    settings.onSettingsChanged(removed)
    settings.offSettingsChanged(removed)

    nativeSystemAudio.subscribe('kept', note('keyed'), removed)
    nativeSystemAudio.subscribe('ended', removed, removed)
    nativeSystemAudio.unsubscribe('ended')

    // A new subscriber is told the present state at once. Without the test for 'live' that first
    // call would be noted as well.
    recording.subscribe(({ kind }) => kind === 'live' && heard.push('main-registered'))
    recording.subscribe(removed)()
  })
}

test('every style of listener is heard once, before a reload and after it, and the reload releases the captures', async () => {
  const { app, page } = await launchApp({ controlled: true })
  await page.locator('input[type=email]').waitFor()
  let releases = 0
  await app.control.standIn(recorder.releaseOwner, () => void releases++)

  async function pushToEveryStyle(): Promise<string[]> {
    await app.control.push(reload.onBlockedWhileRecording)
    await app.control.push(offline.gpu.onInstallProgress, { actionKind: 'auto-setup', phase: 'started' })
    // 'ended' goes first. Were its subscription still there, 'a removed listener' would stand
    // before 'keyed'.
    for (const captureId of ['ended', 'kept']) await app.control.push(nativePcm, captureId, Uint8Array.of(1))
    // A reply travels behind all that was pushed before it.
    return page.evaluate(async () => {
      await desktopAPI.settings.set('speaker_embedding_model', 'on')
      // Who subscribes is told the present state. Both at once, so that a listener the page adds late finds "none".
      await Promise.all([
        desktopAPI.recording.setState({ kind: 'live' }),
        desktopAPI.recording.setState({ kind: 'none' }),
      ])
      return heard
    })
  }
  // In the order of the pushes, not of the registrations: 'keyed' is registered after 'registry'
  // but heard before it. The comparison is exact, so a second call or a removed listener fails it
  // too.
  const eachOnce = ['disposer', 'replace', 'keyed', 'registry', 'main-registered']

  await listenInEveryStyle(page)
  expect(await pushToEveryStyle()).toEqual(eachOnce)

  await page.reload()
  await listenInEveryStyle(page)
  expect(await pushToEveryStyle()).toEqual(eachOnce)
  expect(releases).toBe(1)
})
