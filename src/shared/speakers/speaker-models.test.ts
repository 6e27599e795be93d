import { expect, test } from 'vitest'
import {
  clusteringThresholdForEmbeddingModel,
  DEFAULT_SPEAKER_EMBEDDING_ID as DEFAULT,
  FALLBACK_CLUSTERING_THRESHOLD,
  LEGACY_SPEAKER_EMBEDDING_ID as LEGACY,
  readySpeakerPair,
  SPEAKER_SEGMENTATION_MODEL_ID as SEGMENTATION,
  speakerBundleIds,
  speakerModelUpgradeTarget,
} from './speaker-models'

const OTHER = '3dspeaker-campplus-zh-en'
const among = (ids: string[]) => (id: string) => ids.includes(id)

test.each([
  { name: 'a fresh computer', ready: [], listed: [DEFAULT, LEGACY], embedding: DEFAULT },
  { name: 'a choice', setting: OTHER, ready: [], listed: [DEFAULT, OTHER], embedding: OTHER },
  { name: 'a choice that is not ours', setting: 'gone', ready: [], listed: [DEFAULT], embedding: DEFAULT },
  { name: 'a model that is ready', ready: [LEGACY], listed: [DEFAULT, LEGACY], embedding: LEGACY },
  { name: 'an old catalogue', ready: [], listed: [], embedding: LEGACY },
])('the bundle for $name', ({ setting, ready, listed, embedding }) => {
  const bundle = speakerBundleIds({ setting, isReady: among(ready), inManifest: among(listed) })
  expect(bundle).toEqual([SEGMENTATION, embedding])
})

test('a page passes on only the models that are ready', () => {
  expect(readySpeakerPair(among([SEGMENTATION]))).toStrictEqual({ diarizationModelId: SEGMENTATION })
  expect(readySpeakerPair(among([LEGACY, OTHER]), LEGACY)).toStrictEqual({ embeddingModelId: LEGACY })
})

test.each<[Partial<Parameters<typeof speakerModelUpgradeTarget>[0]>, string | null]>([
  [{}, DEFAULT],
  [{ setting: '', stateOf: () => 'not_downloaded' }, DEFAULT],
  [{ segmentationReady: false }, null],
  [{ autoUpgradeDone: true }, null],
  [{ setting: LEGACY }, null],
  [{ inManifest: () => false }, null],
  [{ busy: () => true }, null],
  [{ stateOf: () => 'failed' }, null],
])('the one-time download with %o is %s', (change, target) => {
  const facts = { segmentationReady: true, autoUpgradeDone: false, setting: null, stateOf: () => null }
  expect(speakerModelUpgradeTarget({ ...facts, inManifest: () => true, busy: () => false, ...change })).toBe(target)
})

test.each([
  [`/models/${DEFAULT}.onnx`, 0.9],
  [`C:\\models\\${OTHER}.onnx`, 0.58],
  [`/${DEFAULT}/mine.onnx`, FALLBACK_CLUSTERING_THRESHOLD],
])('the clustering threshold of %s', (path, threshold) => {
  expect(clusteringThresholdForEmbeddingModel(path)).toBe(threshold)
})
