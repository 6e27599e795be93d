/*
 * Checks how speakers are put on finished lines, and which embedding model is picked for that.
 * Each test gets a database in memory and a folder of its own. The audio and the models are empty
 * files, because the code under test looks only at whether the audio exists and at the stored
 * model states. A fake diarizer gives the turns, so no model runs.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { upsertModelState } from '@main/database/models/model-states'
import { writeSetting } from '@main/database/settings'
import type { DiarizationProvider } from '@node/speakers/diarization-provider'
import {
  DEFAULT_SPEAKER_EMBEDDING_ID as DEFAULT,
  LEGACY_SPEAKER_EMBEDDING_ID as LEGACY,
  SPEAKER_SEGMENTATION_MODEL_ID as SEGMENTATION,
} from '@shared/speakers/speaker-models'
import { memoryDatabase } from '@test/fixtures/database'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test, vi } from 'vitest'
import { speakerEmbeddingRow } from './model-paths'
import { attributeSpeakersPostHoc } from './post-hoc'

/**
 * The first line lasts 20 s, above the 6 s from which lines are cut. The second lasts 4 s and
 * stays whole.
 */
const LINES = [
  { start: 0, end: 20, text: 'one two three four', turnOrder: 0, speaker: 'A' },
  { start: 20, end: 24, text: 'and back to me', turnOrder: 1, speaker: 'B' },
]
/**
 * The speaker changes at 10 s. Without word times, the four words of the first line are placed at
 * 2.5, 7.5, 12.5 and 17.5 s, so the cut falls before "three". SPEAKER_00 returns at 20 s and must
 * get its first label again.
 */
const TURNS = [
  { start: 0, end: 10, speaker: 'SPEAKER_00' },
  { start: 10, end: 20, speaker: 'SPEAKER_01' },
  { start: 20, end: 24, speaker: 'SPEAKER_00' },
]

function setUp(readyModels: string[], diarize: DiarizationProvider['diarize'] = async () => TURNS) {
  const [db, folder] = [memoryDatabase(), temporaryFolder()]
  const file = (name: string) => join(folder, name)
  writeFileSync(file('completed-s1.wav'), '')
  for (const id of readyModels) {
    writeFileSync(file(id), '')
    upsertModelState(db, { model_id: id, state: 'ready', file_path: file(id) })
  }
  // The factory gives out this same object, so a test can count the calls made on it.
  const diarizer = { load: vi.fn(async () => {}), diarize: vi.fn(diarize), unload: vi.fn(async () => {}) }
  return { db, file, diarizer, options: { db, recordingsDir: folder, diarizerFactory: () => diarizer } }
}

test('the lines of a live recording are cut and labelled from its backup', async () => {
  const { file, diarizer, options } = setUp([SEGMENTATION, DEFAULT])
  expect(await attributeSpeakersPostHoc('s1', LINES, { ...options, numSpeakers: 4, maxSpeakers: null })).toEqual([
    { start: 0, end: 10, text: 'one two', turnOrder: 0, speaker: 'Speaker A' },
    { start: 10, end: 20, text: 'three four', turnOrder: 0, speaker: 'Speaker B' },
    { start: 20, end: 24, text: 'and back to me', turnOrder: 1, speaker: 'Speaker A' },
  ])
  expect(diarizer.load).toHaveBeenCalledWith(
    JSON.stringify({ segmentation: file(SEGMENTATION), embedding: file(DEFAULT) }),
  )
  // `maxSpeakers: null` reaches the diarizer as undefined, and this matcher treats undefined
  // properties as absent.
  expect(diarizer.diarize).toHaveBeenCalledWith(file('completed-s1.wav'), { numSpeakers: 4 })
  expect(diarizer.unload).toHaveBeenCalledOnce()
})

test.each([
  { name: 'the audio is missing', session: 's2', unloads: 0 },
  { name: 'one model is missing', models: [SEGMENTATION], unloads: 0 },
  { name: 'nobody is heard', diarize: async () => [], unloads: 1 },
  { name: 'the diarizer fails', diarize: () => Promise.reject(new Error('crashed')), unloads: 1 },
])(
  'the same list comes back when $name',
  async ({ session = 's1', models = [SEGMENTATION, DEFAULT], diarize, unloads }) => {
    const { diarizer, options } = setUp(models, diarize)
    // `toBe` compares identity: a copy with equal lines would fail.
    expect(await attributeSpeakersPostHoc(session, LINES, options)).toBe(LINES)
    // Without audio or a model no diarizer is made, hence 0. Once one is made, it is unloaded even
    // after an error.
    expect(diarizer.unload).toHaveBeenCalledTimes(unloads)
  },
)

test.each([
  { name: 'the default', ready: [LEGACY, DEFAULT], used: DEFAULT },
  {
    name: 'the choice, whatever is requested',
    setting: LEGACY,
    requested: DEFAULT,
    ready: [LEGACY, DEFAULT],
    used: LEGACY,
  },
  {
    name: 'another until the choice is ready',
    setting: DEFAULT,
    requested: 'own',
    ready: ['own', LEGACY],
    used: LEGACY,
  },
  { name: 'an unknown one as the last resort', requested: 'own', ready: ['own'], used: 'own' },
  { name: 'none', ready: [SEGMENTATION], used: undefined },
])('the embedding model is $name', ({ setting, requested, ready, used }) => {
  const { db } = setUp(ready)
  // Without a setting, the row tests the order that applies when nothing was chosen.
  if (setting) writeSetting(db, 'speaker_embedding_model', setting)
  expect(speakerEmbeddingRow(db, requested)?.model_id).toBe(used)
})
