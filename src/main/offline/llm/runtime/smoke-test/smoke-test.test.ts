/*
 * Runs the smoke test on real model files and on content that must be refused. The accepted cases
 * copy a model under the name of a partial download, the refused ones write a small forged head,
 * and the last test loads language models in a worker to see a crash and a cancel end in a
 * rejection.
 */
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { testModels } from '@test/fixtures/engines'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { ModelSmokeTestError, smokeTestModel } from './smoke-test'

const WEB_PAGE = '<!DOCTYPE html>\n<html>429 Too Many Requests, try again later</html>'

/**
 * Overwrites one 32-bit field in the head of a real whisper model. All other fields stay valid, so
 * a refusal can only come from the changed one.
 */
function whisperHeadWith(offset: number, value: number): Buffer {
  const head = readFileSync(testModels.whisperNotes).subarray(0, 48)
  head.writeInt32LE(value, offset)
  return head
}

test.each([
  ['transcription', 'model.bin.part', testModels.whisperNotes],
  ['diarization', 'model.onnx.part', testModels.segmentation],
  ['diarization', 'model.onnx.part', testModels.embeddingPeople],
  ['streaming-asr', 'encoder.onnx.part', testModels.transducer.encoder],
  ['streaming-asr', 'tokens.TXT.part', testModels.transducer.tokens],
  ['speech-llm', 'model.gguf.part', testModels.answers],
  ['llm', 'model.gguf.part', testModels.answers],
])('a real %s file passes as %s', async (kind, name, model) => {
  const path = join(temporaryFolder(), name)
  copyFileSync(model, path)
  await expect(smokeTestModel(path, kind)).resolves.toBeUndefined()
})

// The text `lmgg` is the right whisper magic in little-endian order, but the length is checked
// first, so these 4 bytes count as truncated. The bytes 8, 8, 0x55 pass as ir_version 8 and fail
// at the tag after it.
test.each([
  ['transcription', 'a.part', 'not a whisper GGML model', WEB_PAGE],
  ['transcription', 'a.part', 'truncated (4 bytes readable)', 'lmgg'],
  ['transcription', 'a.part', 'n_mels=64', whisperHeadWith(40, 64)],
  ['transcription', 'a.part', 'n_vocab=32000', whisperHeadWith(4, 32_000)],
  ['diarization', 'a.part', 'not an ONNX ModelProto', WEB_PAGE],
  ['diarization', 'a.part', 'got tag 0x55', Buffer.of(8, 8, 0x55, 0)],
  ['streaming-asr', 'a.txt.part', 'not a token list', WEB_PAGE],
  ['speech-llm', 'a.part', 'not a GGUF file (magic "<!DO")', WEB_PAGE],
  ['video', 'a.part', "no smoke test defined for model kind 'video'", WEB_PAGE],
])('as %s, %s is refused: %s', async (kind, name, message, content) => {
  const path = join(temporaryFolder(), name)
  // Nothing has been written yet, so this first call is refused for the missing file, whatever the
  // kind.
  await expect(smokeTestModel(path, kind)).rejects.toThrow(ModelSmokeTestError)
  writeFileSync(path, content)
  await expect(smokeTestModel(path, kind)).rejects.toThrow(message)
})

test('a language model that crashes the worker is refused, and a cancel ends the load', async () => {
  await expect(smokeTestModel(testModels.crashes, 'llm')).rejects.toThrow('during load')
  const controller = new AbortController()
  const cancelled = smokeTestModel(testModels.answers, 'llm', controller.signal)
  // The call has already run up to the await of the load, so the abort reaches the listener and
  // not the check before it.
  controller.abort()
  await expect(cancelled).rejects.toThrow('aborted')
})
