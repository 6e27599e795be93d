import { computerWith, DANISH, LITE, LLM, MODELS, QUALITY, SPEAKERS, STANDARD } from '@test/pages/fake-local-mode'
import { expect, test } from 'vitest'
import { assessFit, pickLLM, smartPickModels } from './smart-picks'
import { recommendSpeechModel } from './speech-model'

const card = (vramGB?: number, vendor: 'nvidia' | 'unknown' = 'nvidia') => ({
  gpu: { vendor, name: 'Test GPU', vramGB },
})

test.each([
  ['8 GB', computerWith(8), [LITE], []],
  ['12 GB', computerWith(12), [STANDARD], [LLM.small]],
  ['16 GB, of which the system reports 15.4', computerWith(15.4), [STANDARD], [LLM.medium]],
  ['16 GB and a 6 GB card', computerWith(16, card(6)), [STANDARD], [LLM.medium]],
  ['16 GB and a 12 GB card', computerWith(16, card(12)), [STANDARD], [LLM.large]],
  ['64 GB and a card of unknown size', computerWith(64, card(undefined, 'unknown')), [QUALITY, STANDARD], [LLM.large]],
  ['Apple silicon with 48 GB', computerWith(48, { platformLabel: 'mac-arm' }), [QUALITY, STANDARD], [LLM.xl]],
])('the picks for %s', (_, hardware, speech, llm) => {
  expect(smartPickModels(MODELS, hardware).map(({ id }) => id)).toEqual([...speech, ...SPEAKERS, ...llm])
})

test('a catalogue without the wanted size gives the nearest, but never a speech model for one language', () => {
  const only = (...ids: string[]) => MODELS.filter(({ id }) => ids.includes(id))
  expect(pickLLM(only(LLM.small, LLM.xl), computerWith(32))?.id).toBe(LLM.small)
  expect(recommendSpeechModel(only(DANISH, LITE), null)?.id).toBe(LITE)
  expect(recommendSpeechModel(only(DANISH), null)).toBeNull()
})

test('a model that needs 8 GB is offered to a computer with 8 GB, of which the system reports less', () => {
  const model = { min_ram_gb: 8, recommended_ram_gb: 16 }
  expect(assessFit(model, computerWith(7.6)).verdict).toBe('tight')
  expect(assessFit(model, computerWith(5.8)).verdict).toBe('wont_fit')
})
