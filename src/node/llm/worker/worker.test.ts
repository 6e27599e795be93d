/*
 * Checks the language model worker at two levels. The first test starts a real worker with a small
 * model and sends it requests in an order that matters, since each reply depends on what the
 * earlier ones left loaded. The others call the pure parts directly: shortening a prompt, finding
 * repeated answers, choosing load options and planning the context. Their inputs sit close to the
 * limits, so a changed threshold or rounding shows up as a different result.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { startWorker } from '@node/processes/worker'
import { testModels } from '@test/fixtures/engines'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { type LlmLoadInput, type LlmWorkerInbound, llmWorker } from '../protocol'
import { BYTES_PER_MIB as MIB } from '../vram'
import { type AnswerLoop, AnswerLoopDetector } from './answer-loop'
import { type ContextFitInputs, planContextFit } from './context-fit-planner'
import { shortenTranscript } from './fit-prompt'
import { resolveGpuLayersOption, withUsableContextFloor } from './load-options'
import { PhraseLoopDetector } from './phrase-loop'

test('the worker serves its requests through a failed load, a load, a dispose and the probes', async () => {
  const worker = startWorker(llmWorker)
  onTestFinished(() => worker.kill())
  // Passes each reply on as it is, and sets no time limit of its own; the limit of the whole test
  // applies.
  const ask = (request: LlmWorkerInbound) => worker.ask(request, (reply) => reply, { timeoutMs: null })
  const measure = () => ask({ type: 'measure', requestId: 'a', texts: ['abc'] })
  const webPage = join(temporaryFolder(), 'page.gguf')
  // The name ends like a model file but the content is a web page, so the load has to fail on what
  // is inside.
  writeFileSync(webPage, '<!DOCTYPE html>')
  const payload: LlmLoadInput = {
    modelPath: testModels.answers,
    backend: 'cpu',
    gpuLayers: { kind: 'fit' },
    threadCount: 1,
    useMmap: true,
    contextBudget: { kind: 'fixed', size: 4096 },
    fitContextSize: 4096,
  }

  expect(await ask({ type: 'load', payload: { ...payload, modelPath: webPage } })).toMatchObject({ type: 'error' })
  expect(await ask({ type: 'load', payload })).toMatchObject({ payload: { effectiveBackend: 'cpu', gpuLayers: 0 } })
  // The second load does not touch the model: the host answers with its cached echo.
  expect(await ask({ type: 'load', payload })).toMatchObject({ payload: { effectiveBackend: 'cached' } })
  expect(await measure()).toMatchObject({ contextTokens: 4096, counts: [3] })
  expect(await ask({ type: 'dispose' })).toEqual({ type: 'disposed' })
  expect(await measure()).toMatchObject({ contextTokens: 0, error: 'model not loaded' })

  // A null `gpu` shows that the binding threw on opening, and did not just report another device.
  expect(await ask({ type: 'probeBinding', payload: { backend: 'vulkan' } })).toMatchObject({
    payload: { ok: false, gpu: null, error: expect.stringContaining('not available on this computer') },
  })
  const cudaBundle = { packageEntry: webPage, binsDir: temporaryFolder() }
  // Has to come after the dispose, or the host would answer with the cached echo and never open
  // this bundle. The web page stands where the package entry belongs, so the failure is put down
  // to the binding stage.
  expect(await ask({ type: 'load', payload: { ...payload, backend: 'cuda', cudaBundle } })).toMatchObject({
    type: 'error',
    stage: 'binding',
  })
  // The probe loads a model of its own, so it works although the host holds none.
  const probe = { backend: 'cpu', modelPath: testModels.answers, promptTokens: 16 } as const
  expect(await ask({ type: 'probeBackend', payload: probe })).toMatchObject({
    payload: { ok: true, warmPrefillTokensPerSec: expect.any(Number) },
  })
}, 120_000)

test.each([
  { room: 22, kept: 'Q:\ntwo 2\nthree 3\nWhy?' },
  { room: 20, kept: 'Q:\nthree 3\nWhy?' },
  { room: 10, kept: 'Q:\n3\nWhy?' },
  { room: 8, kept: null },
])('in $room tokens only the start of the transcript is dropped', ({ room, kept }) => {
  // The range covers the three transcript lines without the last line break. With one token per
  // character the text around them takes 8.
  const input = { prompt: 'Q:\none 1\ntwo 2\nthree 3\nWhy?', transcriptRange: { start: 3, end: 22 } }
  // In 22 tokens two lines fit, as 3 + 6 + 7 + 5 = 21. In 10 only the last character of the
  // transcript does, and in 8 nothing is left for it, which gives null.
  expect(shortenTranscript(input, room, (text) => text.length)).toBe(kept)
})

test('a loop is found with the end of its eighth copy, and blank lines are none', () => {
  const detector = new AnswerLoopDetector()
  // Pushed by character, so the single hit also proves that nothing is reported before the last
  // copy is complete.
  const found = [...`# Notes\n${'a\nb\n'.repeat(8)}`].map((character) => detector.push(character))
  expect(found.filter(Boolean)).toEqual([{ periodLines: 2, repeats: 8, keptText: '# Notes\na\nb' }])
  expect(new AnswerLoopDetector().push(`Summary${'\n'.repeat(40)}`)).toBeNull()
  expect([7, 8].map((copies) => findLineLoop('same\n'.repeat(copies))?.repeats)).toEqual([undefined, 8])
})

test('items that differ in their number alone are a loop when there are many', () => {
  const answers = (count: number) => Array.from({ length: count }, (_, index) => `${index + 1}. Yes\n`).join('')
  expect([20, 30].map((count) => findLineLoop(answers(count))?.keptText)).toEqual([undefined, '1. Yes'])
})

const findLineLoop = (answer: string) => new AnswerLoopDetector().push(answer)

/**
 * Stops at the first loop, as `keptText` is worked out from the text pushed so far.
 */
function findPhraseLoop(pieces: string[]): AnswerLoop | null {
  const detector = new PhraseLoopDetector()
  for (const piece of pieces) {
    const loop = detector.push(piece)
    if (loop) return loop
  }
  return null
}

// The kept text is what came before plus one copy, without trailing space. For "One-liner: ", 11
// characters long, the loop is found at 500 repeated characters, and all but the first 11 of them
// are cut.
test.each([
  { loop: 'One-liner: ', kept: '- One-liner:' },
  {
    loop: 'and then we agreed on the budget of the next year, ',
    kept: '- and then we agreed on the budget of the next year,',
  },
  { loop: '好的', kept: '- 好的' },
  { loop: '-', kept: '- -' },
])('"$loop" over and over within one line is a loop', ({ loop, kept }) => {
  // 2100 copies are needed for the dash: a phrase without letters or digits counts only from 2000
  // characters.
  expect(findPhraseLoop(['# Notes\n- ', ...loop.repeat(2100)])?.keptText).toBe(`# Notes\n${kept}`)
})

// Each text stays under a limit. The chant repeats for 15 × 30 = 450 characters, below 500. The
// table line and the form pass 500 but have only signs, and stay below 2000. The list would reach
// 750, but each line break starts the count again.
test.each([
  ['a chorus', `${'Na, '.repeat(11)}hey Jude. ${'La la la. '.repeat(20)}`],
  ['a chant', 'One more song! '.repeat(30)],
  ['empty cells', `| Ada ${'| Not specified '.repeat(20)}|`],
  ['the line under the head of a wide table', `|${`${'-'.repeat(60)}|`.repeat(15)}`],
  ['a form', `Name: ${'_'.repeat(600)}`],
  ['numbers', Array.from({ length: 300 }, (_, index) => index + 1).join(', ')],
  ['a list of short lines', '- [ ] Call Ada\n'.repeat(50)],
])('%s is none', (_, text) => {
  expect(findPhraseLoop([...text])).toBeNull()
})

// A fixed size, or a model trained on less than the floor, gets no floor. A maximum of 2048 is
// raised to 8192, and one of 30,000 is cut to the training window.
test.each([
  [4096, 32_768, null],
  ['auto', 4096, null],
  ['auto', 32_768, { min: 8192 }],
  [{ max: 2048 }, 32_768, { min: 8192, max: 8192 }],
  [{ max: 30_000 }, 16_384, { min: 8192, max: 16_384 }],
] as const)('context %j with a training window of %d', (base, window, option) => {
  expect(withUsableContextFloor(base, window)).toEqual(option)
})

// A plain number is binding, while `isLimit` turns the same 14 into an upper bound that the fit
// may go below.
test('only a number of layers that the person set is exact', () => {
  expect(resolveGpuLayersOption({ kind: 'partial', layers: 14 }, null)).toBe(14)
  expect(resolveGpuLayersOption({ kind: 'partial', layers: 14, isLimit: true }, null)).toMatchObject({ max: 14 })
})

describe('the context plan', () => {
  // One MiB for every 4 tokens, so the expected sizes can be worked out by hand.
  const contextBytes = (tokens: number) => (tokens / 4) * MIB
  const inputs = (freeMb: number): ContextFitInputs => ({
    freeVramBytes: freeMb * MIB,
    reserveBytes: 500 * MIB,
    weightsVramBytes: 5000 * MIB,
    requestedPerSeqTokens: 32_768,
    sequences: 1,
    minPerSeqTokens: 2048,
    estimateContextVramBytes: vi.fn(contextBytes),
  })
  const layers = { totalLayers: 50, estimateWeightsVramBytes: (count: number) => count * 100 * MIB }
  // Costs nothing up to 8192 and rejects above it, so only the failure can hold the plan back.
  const throwsAbove8192 = (tokens: number) => (tokens > 8192 ? Promise.reject(new Error('too large')) : 0)

  // With 5600 MiB free, 100 remain after the reserve and the weights: 400 tokens, fewer than the
  // minimum of 2048. That minimum needs 512 MiB, which leaves 4588 for weights, or 45 layers of
  // 100 MiB.
  test.each<[string, ContextFitInputs, object]>([
    ['all fits', inputs(24_000), { perSeqTokens: 32_768, detail: expect.stringContaining('full requested') }],
    ['a small training window', { ...inputs(24_000), trainContextSize: 5000 }, { perSeqTokens: 4864 }],
    ['a failing estimate', { ...inputs(24_000), estimateContextVramBytes: throwsAbove8192 }, { perSeqTokens: 8192 }],
    ['nothing fits', inputs(5600), { fits: false, perSeqTokens: 0, fitBudgetTokens: 0 }],
    ['fewer layers fit', { ...inputs(5600), ...layers }, { fits: true, perSeqTokens: 2048, gpuLayers: 45 }],
  ])('%s', async (_name, given, plan) => {
    expect(await planContextFit(given)).toMatchObject(plan)
  })

  test('takes the largest size that fits, with few estimates', async () => {
    const given = inputs(8000)
    // 8000 - 500 - 5000 leaves 2500 MiB, or 10,000 tokens; the plan rounds down to 9984, which is
    // 39 × 256.
    expect(await planContextFit(given)).toMatchObject({ perSeqTokens: 9984, gpuLayers: undefined })
    // Going through the sizes in steps of 256 would take far more calls, and an estimate may be
    // slow.
    expect(vi.mocked(given.estimateContextVramBytes).mock.calls.length).toBeLessThan(12)
  })
})
