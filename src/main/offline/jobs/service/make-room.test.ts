/*
 * Checks when a loaded or loading language model has to leave before a file is transcribed. Each
 * case writes the name of a script into a model file, starts the scripted worker with it, fakes
 * the free video memory and then looks at what the slot still holds.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { GpuHandover } from '@main/offline/llm/queue/gpu-handover'
import { workerPath } from '@node/processes/worker'
import { memoryDatabase } from '@test/fixtures/database'
import { createHeldLlmQueue } from '@test/fixtures/llm-queue'
import { createTestLlmRuntime } from '@test/fixtures/llm-runtime'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { makeRoomForSpeechModel } from './make-room'

// The first two cases have the same 4000 MB free. The need is the larger of whisper's and the
// automatic engine's, so the 3500 MB alone turns the outcome.
test.each([
  { name: 'stays on a card with room', script: 'echo', freeVramMb: 4000, stays: true },
  { name: 'leaves one that the automatic engine fills', script: 'echo', freeVramMb: 4000, autoMb: 3500, stays: false },
  { name: 'leaves a full card', script: 'echo', freeVramMb: 500, stays: false },
  { name: 'leaves the processor', script: 'echo', freeVramMb: undefined, stays: false },
  { name: 'that is still loading leaves', script: 'never-loads', freeVramMb: 8000, stays: false },
])(
  'before a file transcription a language model $name',
  { timeout: 60_000 },
  async ({ script, freeVramMb, autoMb, stays }) => {
    const llm = createTestLlmRuntime()
    const modelPath = join(temporaryFolder(), 'model.gguf')
    writeFileSync(modelPath, script)
    const service = await llm.slot.getOrSwitchOfflineLLMService({ modelPath, workerPath: workerPath('scripted-llm') })
    // The catch keeps a load that is broken off by the unloading from failing the run as an
    // unhandled rejection.
    const load = service.ensureLoaded().catch(() => {})
    // The other script has to be still loading at the call, so waiting for it would defeat the
    // case.
    if (script === 'echo') await load

    const handover = new GpuHandover(createHeldLlmQueue(memoryDatabase()).queue, llm)
    await makeRoomForSpeechModel(llm, handover, { getFreeVramMbNow: async () => freeVramMb }, 'whisper-small', {
      autoEngineVramMb: autoMb,
    })
    // `toBe` compares identity: a newly created service would not count as one that stayed.
    expect(llm.slot.peekGlobalOfflineLLMService()).toBe(stays ? service : null)
  },
)
