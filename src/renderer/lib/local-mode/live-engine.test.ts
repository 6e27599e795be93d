import { offlineModels } from '@bridge/namespaces/offline/models'
import type { OfflineModelState } from '@shared/models/model-state'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { DANISH, LITE, modelRows, STANDARD, STREAMING } from '@test/pages/fake-local-mode'
import { expect, test } from 'vitest'
import { decideLiveEngine, readLiveEngineSettingsNow } from './live-engine'

type Input = Partial<Parameters<typeof decideLiveEngine>[0]>

const streaming = { liveSttModelId: STREAMING, streamingAllowed: true, language: 'fr' }
const both = { [LITE]: 'ready', [STREAMING]: 'ready' } as const

test.each<[string, Record<string, OfflineModelState>, Input, object]>([
  ['the live model', { [LITE]: 'ready', [STANDARD]: 'ready' }, { batchSttModelId: STANDARD }, { sttModelId: LITE }],
  ['another when that was never downloaded', { [STANDARD]: 'ready' }, {}, { sttModelId: STANDARD }],
  ['a streaming model for its language', both, { ...streaming, isEngineInstalled: false }, { sttModelId: STREAMING }],
  ['never for another language', both, { ...streaming, language: 'multi' }, { sttModelId: LITE }],
  ['never without the switch', both, { ...streaming, streamingAllowed: false }, { sttModelId: LITE }],
  ['no model for all languages', { [DANISH]: 'ready' }, {}, { reason: 'no-model' }],
  ['no engine', { [LITE]: 'ready' }, { isEngineInstalled: false }, { reason: 'no-engine' }],
  ['a download under way', { [STANDARD]: 'downloading' }, {}, { reason: 'downloading' }],
  ['a damaged live model', { [LITE]: 'failed' }, {}, { reason: 'redownload', modelId: LITE }],
])('%s', (_, states, input, decision) => {
  const computer = { liveSttModelId: LITE, isEngineInstalled: true, language: 'en' }
  const modelStates = Object.entries(modelRows(states))
  expect(decideLiveEngine({ ...computer, modelStates, ...input })).toMatchObject(decision)
})

test('a start reads the settings anew, and keeps what it cannot read', async () => {
  const known = { liveSttModelId: LITE, modelStates: Object.entries(modelRows({ [LITE]: 'ready' })) }
  fakeDesktop.settings = { offline_meeting_stt_model: STANDARD, kroko_live_enabled: 'true' }
  expect(await readLiveEngineSettingsNow(known)).toEqual({
    ...known,
    liveSttModelId: STANDARD,
    streamingAllowed: false,
  })
  fakeDesktop.handle(offlineModels.listStates, () => [])
  expect(await readLiveEngineSettingsNow(known)).toMatchObject({ modelStates: [] })
})
