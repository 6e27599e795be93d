/*
 * Runs real generations on a tiny model file whose output is fixed in advance, to check how
 * thoughts are budgeted, hidden and counted, and how a long prompt is shortened. Each case loads a
 * fresh model on the processor, generates one answer, and compares the returned text with what was
 * posted on the way and with the tokens that the sequence held.
 */
import { join } from 'node:path'
import { writeLanguageModel } from '@test/fixtures/engines'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { QwenChatWrapper } from 'node-llama-cpp'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { LlmPromptInput, LlmWorkerOutbound } from '../protocol'
import { generate } from './generate'
import { loadModel, release } from './load-model'

const ANSWER = '# Summary\n- Ada sends it.'
/**
 * Closes a thought without opening it, since the 3.5 format already opens one in the prompt.
 * `thinking(3)` holds the first line and Steps 0 to 2.
 */
const thinking = (lines: number) =>
  `Let me see.${Array.from({ length: lines }, (_, index) => `\nStep ${index}`).join('')}\n</think>\n\n${ANSWER}`

/** Runs one prompt in the chat format of the real models, on a small model that always writes `output`. */
async function run(output: string, input: Partial<LlmPromptInput>, variation: '3' | '3.5' = '3.5') {
  const loaded = await loadModel({
    modelPath: writeLanguageModel(output, join(temporaryFolder(), 'model.gguf')),
    backend: 'cpu',
    gpuLayers: { kind: 'cpu' },
    threadCount: 1,
    useMmap: false,
    contextBudget: { kind: 'fixed', size: 2048 },
    fitContextSize: 2048,
  })
  onTestFinished(() => release(loaded))
  const getSequence = vi.spyOn(loaded.context, 'getSequence')
  const seen = { streamed: '', thoughtTokens: 0, context: '' }
  const post = (reply: LlmWorkerOutbound) => {
    // The counts are running totals, so the latest replaces the earlier. The end of a thought is
    // reported despite the throttle, so even a quick run gets the full count.
    if (reply.type === 'genProgress') seen.thoughtTokens = reply.payload.thoughtTokens
    if (reply.type !== 'chunk') return
    seen.streamed += reply.text
    // Passing `true` keeps markers such as `<|im_end|>` as text, which the assertions look for.
    seen.context = loaded.model.detokenize(getSequence.mock.results[0]?.value.contextTokens, true)
  }
  const { text } = await generate(
    { ...loaded, chatWrapper: new QwenChatWrapper({ variation }) },
    { jobId: 'job', prompt: 'Who sends it?', system: 'Be brief.', ...input },
    { controller: new AbortController(), post, yieldGpu() {} },
  )
  return { text, ...seen }
}

test.each<{ name: string; output: string; variation?: '3'; thought: number }>([
  { name: 'that the format opens', output: thinking(3), thought: 4 },
  { name: 'that the model opens', output: `<think>\n${thinking(3)}`, variation: '3', thought: expect.any(Number) },
])('a thought $name is counted, and neither streamed nor returned', async ({ output, variation, thought }) => {
  expect(await run(output, {}, variation)).toMatchObject({ text: ANSWER, streamed: ANSWER, thoughtTokens: thought })
})

test('a model that thinks on after its budget gives only its answer', async () => {
  // `streamed` is left out because the leaked steps are posted as they come; only the returned
  // text is cut at the second `</think>`.
  expect(await run(thinking(6), { thoughtTokens: 3 })).toMatchObject({ text: ANSWER, thoughtTokens: 3 })
})

test('a thought does not use up the limit of the answer', async () => {
  // Half of 10 gives the budget of 5. The leaked steps may fill the whole answer, so any word will
  // do.
  expect(await run(thinking(30), { maxTokens: 10 })).toMatchObject({
    text: expect.stringMatching(/\w/),
    thoughtTokens: 5,
  })
})

test.each([{ thoughtTokens: 0 }, { prompt: 'Translate this. /no_think' }])('%j asks for no thought', async (input) => {
  const { text, thoughtTokens, context } = await run(ANSWER, input)
  expect([text, thoughtTokens]).toEqual([ANSWER, 0])
  expect(context).toContain('assistant\n<think>\n\n</think>\n\n# Summary')
})

test('of a prompt that is too long the model reads the instructions, the last whole lines and the question', async () => {
  const lines = Array.from({ length: 200 }, (_, index) => `Ada: this is line ${index}.`)
  const transcript = lines.join('\n')
  const prompt = `Read this.\n${transcript}\nWho sends it?`
  const start = prompt.indexOf(transcript)
  const transcriptRange = { start, end: start + transcript.length }
  const { context, thoughtTokens } = await run(ANSWER, { prompt, transcriptRange })

  const read = /Be brief\..*Read this\.\n(.*)\nWho sends it\?<\|im_end\|>/s.exec(context)?.[1]?.split('\n') ?? []
  // Without this, a single surviving line would pass the next check.
  expect(read.length).toBeGreaterThan(50)
  expect(read).toEqual(lines.slice(-read.length))
  // A thought would have filled the room that is left for the answer.
  expect(thoughtTokens).toBe(0)
})
