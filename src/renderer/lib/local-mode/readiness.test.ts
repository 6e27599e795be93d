import { engine } from '@bridge/namespaces/engine'
import { offlineModels } from '@bridge/namespaces/offline/models'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalMode, LITE, LLM, SPEAKERS } from '@test/pages/fake-local-mode'
import { renderHook } from '@test/pages/render'
import { expect, test } from 'vitest'
import { installEngine, refreshEngine, useEngineStore } from './engine'
import { downloadModel } from './model-states'
import { useOfflineReadiness } from './readiness'

test('only a speech model makes this computer ready, and the page notices it by itself', async () => {
  const computer = fakeLocalMode({ hasEngine: true, ready: [...SPEAKERS, LLM.small] })
  const { result } = renderHook(useOfflineReadiness)
  const readiness = () => expect.poll(() => result.current)
  await readiness().toMatchObject({ loaded: true, anyModelReady: true, overall: 'setup-needed' })

  const download = downloadModel(LITE)
  await readiness().toMatchObject({ modelsDownloading: true, downloadProgressPercent: 25 })
  computer.end(LITE, 'complete')
  expect(await download).toEqual({ outcome: 'complete' })
  await readiness().toMatchObject({ overall: 'ready', modelsDownloading: false })
})

test('a model list that fails does not discard the answer of the engine', async () => {
  fakeLocalMode({ hasEngine: true })
  fakeDesktop.handle(offlineModels.listStates, () => Promise.reject(new Error('no database')))
  const { result } = renderHook(useOfflineReadiness)
  await expect
    .poll(() => result.current)
    .toMatchObject({ loaded: true, engine: true, overall: 'setup-needed', bridgeAvailable: true })
})

test('an installation that ends during an older read of the status is seen', async () => {
  const computer = fakeLocalMode()
  let release = () => {}
  const held = new Promise<void>((resolve) => {
    release = resolve
  })
  fakeDesktop.handle(engine.status, async () => {
    const installed = computer.hasEngine
    await held
    return { installed, binaryOnDisk: installed, binaryPath: '', pinnedVersion: '', updateAvailable: false }
  })
  const work = [refreshEngine(), refreshEngine(), installEngine()]
  expect(fakeDesktop.callsOf(engine.status)).toHaveLength(1)
  release()
  await Promise.all(work)
  expect(useEngineStore.getState().installed).toBe(true)
})

test('a download that is taken out of the queue ends as cancelled', async () => {
  fakeLocalMode()
  const download = downloadModel(LITE)
  fakeDesktop.push(offlineModels.onQueueUpdated, { queue: [LITE], active: LLM.small })
  fakeDesktop.push(offlineModels.onQueueUpdated, { queue: [], active: LLM.small })
  expect(await download).toEqual({ outcome: 'cancelled' })
})
