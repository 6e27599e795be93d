import { execFileSync } from 'node:child_process'
import { copyFileSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setSetting } from '@main/database/settings'
import { listRecordedEngineChildren } from '@main/offline/engine/run-engine'
import { getUserDataDir } from '@main/shell'
import { sliceWav } from '@node/speech/wav-file'
import { openTestDatabase } from '@test/fixtures/database'
import { speech, testModels } from '@test/fixtures/engines'
import { installTestEngine } from '@test/fixtures/installed-engine'
import { installFakeShell } from '@test/fixtures/shell'
import { wordErrors } from '@test/fixtures/speech-scores'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { WhisperCliTranscriber } from './whisper-cli-transcriber'

let folder: string
let transcriber: WhisperCliTranscriber

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args], { cwd: folder })

beforeEach(async () => {
  installFakeShell()
  openTestDatabase()
  installTestEngine(getUserDataDir())
  folder = temporaryFolder()
  transcriber = new WhisperCliTranscriber({
    describeMachine: async () => ({ physicalCores: 1, logicalCores: 1 }),
    measureFreeCores: async () => 1,
    getFreeMemoryBytes: () => 2 ** 30,
  })
  await transcriber.load(testModels.whisperNotes)
})

afterEach(() => {
  expect(readdirSync(join(getUserDataDir(), 'temporary'))).toEqual([])
  expect(listRecordedEngineChildren()).toEqual([])
})

async function shortMeeting(name: string) {
  const script = speech.meeting.truth.segments.slice(0, 3)
  const path = join(folder, name)
  await sliceWav(speech.meeting.path, 0, (script.at(-1)?.end ?? 0) + 0.2, path)
  return { path, script }
}

test('a WAV in a dialect gives text, and the files of its owner stay as they are', async () => {
  const { path } = await shortMeeting('talk.wav')
  const sound = readFileSync(path)
  writeFileSync(`${path}.json`, 'mine')
  setSetting('local_batch_levelled_chunks', 'false')

  const { segments, language } = await transcriber.transcribe(path, { language: 'de_ch' })

  expect(segments).not.toEqual([])
  expect(language).toBe('de')
  expect(readFileSync(path).equals(sound)).toBe(true)
  expect(readFileSync(`${path}.json`, 'utf8')).toBe('mine')
})

test('a source that is removed in mid-job is transcribed to its end', async () => {
  const { path, script } = await shortMeeting('talk.wav')
  const { segments } = await transcriber.transcribe(path, { onProgress: () => rmSync(path, { force: true }) })
  expect(wordErrors(script, segments).errors).toBeLessThanOrEqual(1)
})

test('silence gives no text, and no speech that could lack its text', async () => {
  ffmpeg('-f', 'lavfi', '-i', 'anullsrc=r=16000:cl=mono', '-t', '2', 'silence.wav')
  const result = await transcriber.transcribe(join(folder, 'silence.wav'), { language: 'en' })
  expect(result).toEqual({ language: 'en', duration_seconds: 2, segments: [], speech: [] })
})

test('a damaged model fails with the reason and the way out', async () => {
  const { path } = await shortMeeting('talk.wav')
  copyFileSync(path, join(folder, 'model.bin'))
  await transcriber.load(join(folder, 'model.bin'))
  await expect(transcriber.transcribe(path)).rejects.toThrow(
    /^whisper-cli exited 3: .*failed to initialize.*download the speech model anew/s,
  )
})
