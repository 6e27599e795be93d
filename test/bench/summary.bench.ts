/*
 * Times a whole summary by our runtime against a small program that uses node-llama-cpp directly.
 * Both load the same generated model and get the same prompt and number of threads. Each side
 * throws unless the text is exactly the expected answer, so a run that broke off early cannot
 * count as a fast one.
 */
import { mkdtempSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createLlmRuntime } from '@main/offline/llm/runtime/runtime'
import { runLongInputEnhance } from '@node/llm/long-input/run-long-input'
import { runProgram } from '@node/processes/run'
import { makeLanguageModel } from '@test/data/scripts/language-models.mjs'
import { removeFolder } from '@test/fixtures/remove-folder'
import { compare, type Figure, time } from './figures'

const ROUNDS = 3
/**
 * Goes into the bare program and into our tuning alike; with different numbers the ratio would say
 * nothing about our code.
 */
const THREADS = 2
/**
 * The model is generated to give this text, and both sides are checked against it.
 */
const ANSWER = Array.from({ length: 100 }, (_, index) => `- Point ${index} of the summary`).join('\n')
const TRANSCRIPT = Array.from({ length: 250 }, (_, index) => `Ada: this is line ${index} of the meeting.`).join('\n')
const PROMPT = `Summarise this meeting.\n\n${TRANSCRIPT}`

/**
 * Filled in here, before it is written to the temporary folder: the package is resolved from this
 * file because it would not be found from there. The program prints the answer without a line
 * break at the end, as the comparison is exact.
 */
const BARE_PROGRAM = `
  import { getLlama, LlamaChatSession } from '${import.meta.resolve('node-llama-cpp')}'
  const [, , modelPath, prompt] = process.argv
  const llama = await getLlama({ gpu: false, build: 'never', skipDownload: true })
  const model = await llama.loadModel({ modelPath })
  const context = await model.createContext({ sequences: 1, threads: ${THREADS} })
  process.stdout.write(await new LlamaChatSession({ contextSequence: context.getSequence() }).prompt(prompt))`

/** Both sides start a process, load the model, write one summary and end. */
export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const modelPath = join(folder, 'model.gguf')
  writeFileSync(modelPath, makeLanguageModel('slow', ANSWER, { layers: 8, width: 512 }))
  const barePath = join(folder, 'bare.mjs')
  writeFileSync(barePath, BARE_PROGRAM)
  // The folder with the model and the program is removed only after the last round, whether or not
  // one failed.
  const { ours, baseline, ratio } = await compare(
    ROUNDS,
    () => time(() => summarise(modelPath)),
    () => time(() => summariseBare(barePath, modelPath)),
  ).finally(() => removeFolder(folder))

  const detail = `${Math.round(ours)} ms against ${Math.round(baseline)} ms`
  return [{ name: 'a summary, against bare node-llama-cpp', value: ratio, unit: '×', atMost: 1.1, detail }]
}

async function summariseBare(barePath: string, modelPath: string): Promise<void> {
  // Runs under the same Node.js as the bench. The model and the prompt arrive as the third and
  // fourth entries of `argv`.
  const { stdout, stderr } = await runProgram(process.execPath, [barePath, modelPath, PROMPT], { timeoutMs: null })
  if (stdout !== ANSWER) throw new Error(`The bare program did not give the answer of the model: ${stderr}`)
}

async function summarise(modelPath: string): Promise<void> {
  // Made anew for each round, so that loading the model is in every time. The readers give fixed
  // answers in place of the settings and the hardware of this computer; only the size of the model
  // file is really looked up.
  const { slot, stop } = createLlmRuntime({
    readers: {
      isLocalTranscriptionActive: () => false,
      getSetting: () => null,
      getModelPath: () => modelPath,
      getFileBytes: (path) => statSync(path).size,
      getTotalVramMb: async () => undefined,
      getRamTotalGB: () => 16,
      getInstalledEngineBackendKind: () => 'cpu',
    },
    // Together with the backend "cpu" above this matches the bare program, which runs without a
    // GPU.
    resolveTuning: async () => ({ gpuLayers: { kind: 'fit' }, threadCount: THREADS, useMmap: true }),
  })
  const workerPath = join(process.env.QUORVEL_BUILD_DIR ?? 'dist', 'workers/llm.worker.js')
  const service = await slot.getOrSwitchOfflineLLMService({ modelPath, workerPath })
  // Stopping belongs to the awaited chain and so to the measured time, as the end of the process
  // does on the bare side.
  const result = await runLongInputEnhance(
    { prompt: PROMPT, transcript: TRANSCRIPT, thoughtTokens: 1024 },
    { measure: (texts) => service.measureTokens(texts), run: (call) => service.enhance(TRANSCRIPT, call) },
  ).finally(stop)
  // No result at all fails here just as a wrong text does.
  if (result?.text !== ANSWER) throw new Error('The summary is not the answer of the model')
}
