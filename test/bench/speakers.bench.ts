/** Finding speakers against the bare engine. Hours of sound are measured with the words, in the transcriber's bench. */
import { copyFileSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { mergeSegmentSpeakers } from '@node/speakers/align'
import type { DiarizationModelPaths } from '@node/speakers/diarization-provider'
import { SherpaOnnxDiarizer } from '@node/speakers/diarize/sherpa-onnx-diarizer'
import { DEFAULT_SPEAKER_EMBEDDING_ID } from '@shared/speakers/speaker-models'
import { findSpeakersBare, runBareFfmpeg } from '@test/fixtures/bare-engines'
import { speech, testModels } from '@test/fixtures/engines'
import { removeFolder } from '@test/fixtures/remove-folder'
import { compare, type Figure, time } from './figures'

const ROUNDS = 3
const TEN_MINUTES = 600
const LINE_SECONDS = 3

/** Both sides start a process, read the file, load the models and end. */
export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const path = join(folder, 'speech.wav')
  // Both sides get these same paths. The embedding model is a copy named after the default id, and
  // has to be in place before either side loads it.
  const models = {
    segmentation: testModels.segmentation,
    embedding: join(folder, `${DEFAULT_SPEAKER_EMBEDDING_ID}.onnx`),
  }
  try {
    copyFileSync(testModels.embeddingPeople, models.embedding)
    // Repeats the short recording without end and cuts it at 600 seconds. The loop is an option of
    // the input and must stand before `-i`; the length is one of the output and stands after it.
    // Nothing is encoded anew.
    await runBareFfmpeg('-stream_loop', '-1', '-i', speech.people.path, '-t', `${TEN_MINUTES}`, '-c', 'copy', path)
    const { ours, baseline, ratio } = await compare(
      ROUNDS,
      () => time(() => findSpeakers(path, models)),
      () => time(() => findSpeakersBare(path, models)),
    )
    const detail = `${Math.round(ours)} ms against ${Math.round(baseline)} ms`
    return [
      { name: 'speakers of ten minutes, against bare sherpa-onnx', value: ratio, unit: '×', atMost: 1.15, detail },
    ]
  } finally {
    await removeFolder(folder)
  }
}

/**
 * The whole of it is timed, from starting the worker to unloading the models.
 */
async function findSpeakers(path: string, models: DiarizationModelPaths): Promise<void> {
  const workerPath = join(process.env.QUORVEL_BUILD_DIR ?? 'dist', 'workers/sherpa.worker.js')
  const diarizer = new SherpaOnnxDiarizer({ workerPath })
  await diarizer.load(models)
  // Unloads even if the search for speakers fails, so that no round leaves its engine to the next.
  const turns = await diarizer.diarize(path).finally(() => diarizer.unload())
  // A run that finds nobody could be quick and would pass for a good figure.
  if (turns.length === 0) throw new Error('No speakers were found')
  // Stands in for a transcript: 200 lines, from 0–3 to 597–600 seconds.
  const lines = Array.from({ length: TEN_MINUTES / LINE_SECONDS }, (_, index) => ({
    start: index * LINE_SECONDS,
    end: (index + 1) * LINE_SECONDS,
  }))
  // Only the time this takes matters here, so the result is dropped.
  mergeSegmentSpeakers(lines, turns)
}
