import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { GenerationOptions } from '@main/offline/llm/runtime/service/run-job'
import { workerPath } from '@node/processes/worker'
import type { LlmJobPayload } from '@shared/models/llm-job'
import { HOUR, MINUTE, SECOND } from '@shared/time/durations'
import { ADA, memoryDatabase } from '@test/fixtures/database'
import { MODEL_ANSWER, testModels } from '@test/fixtures/engines'
import { createHeldLlmQueue } from '@test/fixtures/llm-queue'
import { createTestLlmRuntime } from '@test/fixtures/llm-runtime'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { CPU_ROUTE_RELEASE_RECHECK_MS, GpuHandover } from './gpu-handover'
import type { WrittenAnswer } from './job'
import type { JobService } from './model-call'
import { detectTextLanguage, recordingLanguage } from './output-language'
import { answerJob, makeLlmQueueWorker } from './worker'

const ENGLISH = 'The budget is almost done and we will send it to the board on Monday.'
const FRENCH = 'Le budget est presque prêt et nous allons le donner au conseil pour la réunion.'

/** Runs a job on a model that gives these answers in turn, the last one for good. Null: it stays silent. */
function runWithAnswers(payload: Partial<LlmJobPayload>, answers: (string | null)[], written: WrittenAnswer[] = []) {
  const calls: (GenerationOptions & { prompt?: string })[] = []
  const streamed: string[] = []
  const run = new AbortController()
  const generate = (options: GenerationOptions = {}) =>
    new Promise<string>((resolve, reject) => {
      const answer = answers[Math.min(calls.push(options), answers.length) - 1]
      options.signal?.addEventListener('abort', () => reject(new Error('aborted')))
      if (typeof answer !== 'string') return
      options.onToken?.(answer)
      resolve(answer)
    })
  const service: JobService = {
    complete: (_, options) => generate(options),
    enhance: (_, options) => generate(options),
    refine: (_, options) => generate(options),
    ask: (_, __, options) => generate(options),
    measureTokens: async (texts) => ({ contextTokens: 4096, counts: texts.map((text) => text.length) }),
  }
  const job = {
    jobId: 'job',
    userId: ADA,
    source: 'test',
    payload: { llmModelId: 'small', op: 'enhance', ...payload } as const,
    abortSignal: run.signal,
    written,
    onToken: (chunk: string) => streamed.push(chunk),
    onGenerationProgress() {},
    onContextUsage() {},
    onPartsProgress() {},
  }
  return { text: answerJob(service, job, 'en-US'), calls, streamed, interrupt: () => run.abort() }
}

describe('the language of an answer', () => {
  test.each([
    { name: 'a right one stands', op: 'ask', answers: [FRENCH], kept: FRENCH },
    { name: 'a wrong one is written once more', op: 'ask', answers: [ENGLISH, `${ENGLISH}!`], kept: `${ENGLISH}!` },
    { name: 'a blank second one is dropped', op: 'enhance', answers: [ENGLISH, ' '], kept: ENGLISH },
    { name: 'a translation is left alone', op: 'complete', answers: [ENGLISH], kept: ENGLISH },
  ] as const)('$name', async ({ op, answers, kept }) => {
    const { text, calls, streamed } = runWithAnswers({ op, transcript: `Speaker A: ${FRENCH}` }, [...answers])
    expect([await text, calls.length, streamed]).toEqual([kept, answers.length, [answers[0]]])
  })

  test('is asked for beside the default instructions of a question', async () => {
    const { text, calls } = runWithAnswers({ op: 'ask', transcript: FRENCH }, [FRENCH])
    await text
    expect(calls[0]?.system).toMatch(/^Answer the question.*\n\nOUTPUT LANGUAGE: Write your entire answer in French/s)
  })

  test.each([
    ['en', ENGLISH],
    ['fr', FRENCH],
    ['de', 'Das Budget ist fast fertig und wir schicken es am Montag mit der Post.'],
    ['nl', 'De begroting is bijna klaar en we sturen het maandag naar de raad.'],
    ['es', 'El presupuesto está casi listo y lo enviamos el lunes por la mañana.'],
    ['pt', 'O orçamento está quase pronto e vamos enviar na segunda com os números.'],
    ['da', 'Jeg ved ikke hvad det er, men der er meget af det efter mødet.'],
    ['nb', 'Jeg vet ikke hva det er, men det er mye av det etter møtet.'],
    ['sv', 'Jag vet inte vad det är och det finns mycket att göra.'],
    ['fi', 'Budjetti on melkein valmis ja se lähetetään sitten kun hän palaa.'],
    ['ja', '予算はほぼ完成しており、月曜日に送ります。'],
    ['zh', '预算快做完了，我们星期一发给 Kubernetes 团队。'],
    ['ru', 'Бюджет почти готов, и мы отправим его в понедельник.'],
    [null, 'Бюджет майже готовий, і ми надішлемо його в понеділок.'],
    [null, 'OK merci'],
  ])('is detected as %s in %j', (language, text) => expect(detectTextLanguage(text)).toBe(language))

  test.each([
    ['mr', 'Marathi', 'अर्थसंकल्प जवळजवळ तयार आहे आणि आम्ही तो सोमवारी पाठवू.'],
    ['ca', 'Catalan', 'El pressupost és a punt, que la reunió es fa el dilluns i no hi ha més de dos temes.'],
    ['uk', 'Ukrainian', 'Бюджет майже готовий, і ми надішлемо його в понеділок.'],
    ['nn', 'Norwegian Bokmål', 'Jeg vet ikke hva det er, men det er mye av det etter møtet.'],
    ['en', 'French', FRENCH],
    ['cy', 'English', ENGLISH],
    ['auto', 'English', 'OK merci'],
  ])('after the speech engine heard "%s" is %s, and such an answer stands', async (heard, name, transcript) => {
    const outputLanguage = recordingLanguage(transcript, heard)
    const { text, calls } = runWithAnswers({ transcript, outputLanguage }, [transcript])
    await text
    expect(calls).toMatchObject([{ system: expect.stringContaining(`Write your entire answer in ${name},`) }])
  })
})

test('an unusable answer is written once more, and then fails the job', async () => {
  const payload = { check: 'combined-summary', prompt: `Sum up: ${ENGLISH}`, transcript: ENGLISH } as const
  expect(await runWithAnswers(payload, ['Sure!', MODEL_ANSWER]).text).toBe(MODEL_ANSWER)
  const { text, calls } = runWithAnswers(payload, ['Prose.'])
  await expect(text).rejects.toThrow('local summary not usable: the answer has no Summary section')
  expect(calls).toHaveLength(2)
})

test.each([false, true])(
  'every line of a long transcript is read once, within the context (eachPart: %s)',
  async (eachPart) => {
    const lines = Array.from({ length: 120 }, (_, index) => `${ENGLISH} #${index}.`)
    const transcript = lines.join('\n')
    const { text, calls, streamed } = runWithAnswers({ eachPart, transcript, prompt: `Task: ${transcript}` }, ['Notes'])

    expect(await text).toBe(eachPart ? calls.map(() => 'Notes').join('\n\n') : 'Notes')
    expect(calls.flatMap(({ prompt }) => prompt?.match(/The budget.*/g) ?? [])).toEqual(lines)
    for (const { prompt = '', system = '', maxTokens = 0 } of calls) {
      expect(prompt.length + system.length + maxTokens).toBeLessThan(4096)
    }
    expect(streamed).toHaveLength(eachPart ? calls.length : 1)
  },
)

test('a job that was interrupted in a long transcript goes on where it was, unless something else is asked now', async () => {
  const transcript = Array.from({ length: 120 }, (_, index) => `${ENGLISH} #${index}.`).join('\n')
  const payload = { eachPart: true, transcript, prompt: `Task: ${transcript}` }
  const written: WrittenAnswer[] = []
  const first = runWithAnswers(payload, ['One', 'Two', null], written)
  await expect.poll(() => first.calls.length).toBe(3)
  first.interrupt()
  await expect(first.text).rejects.toThrow('aborted')

  const second = runWithAnswers(payload, ['More'], written)
  expect(await second.text).toMatch(/^One\n\nTwo\n\nMore/)
  expect(second.calls[0]?.prompt).toBe(first.calls[2]?.prompt)
  expect(second.streamed.slice(0, 3)).toEqual(['One', 'Two', 'More'])

  const other = runWithAnswers({ ...payload, prompt: `Other task: ${transcript}` }, ['New'], written)
  expect(await other.text).toMatch(/^New\n\nNew/)
})

test('a silent model fails the job with a message that is no cancellation', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const failure = runWithAnswers({ op: 'complete' }, [null]).text.catch((error: Error) => error.message)
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  expect(await failure).toMatch(/^local LLM produced no output for 240s .* source=test model=small generated=0 answer/)
})

test('a meeting takes the model from a running job, which runs again afterwards', async () => {
  const llm = createTestLlmRuntime({}, { getModelPath: (id) => (id === 'answers' ? testModels.answers : null) })
  const { queue } = createHeldLlmQueue(memoryDatabase(), { worker: makeLlmQueueWorker(llm, () => 'en') })
  const handover = new GpuHandover(queue, llm)
  const run = (llmModelId: string) =>
    queue.enqueueAndAwait({ userId: ADA, source: 'test', payload: { llmModelId, op: 'complete', prompt: 'Hello' } })

  const handedOver = new Promise<() => void>((resolve) => {
    llm.slot.once('loaded', () => resolve(handover.handOffLocalAiForLiveMeeting()))
  })
  const result = run('answers')
  const release = await handedOver
  expect(llm.slot.getLoadedModelPath()).toBeNull()
  await expect.poll(() => queue.list(ADA)[0]?.state).toBe('pending')
  expect(await handover.reserveGpuForLiveMeetingPrewarm()).toBeNull()

  release()
  expect(await result).toMatchObject({ ok: true, text: MODEL_ANSWER })
  expect(queue.list(ADA)[0]?.attemptCount).toBe(2)
  expect(await run('deleted')).toMatchObject({ ok: false, error: 'model_not_ready' })
})

test.each([
  { name: 'ends in the time that it has run for', endsAfter: MINUTE / 2, atMostMs: HOUR, attempts: 1 },
  { name: 'takes longer', endsAfter: 2 * MINUTE, atMostMs: HOUR, attempts: 2 },
  { name: 'would outlast a short file', endsAfter: MINUTE / 2, atMostMs: SECOND, attempts: 2 },
])('a file that needs the graphics card meets a job that $name', async ({ endsAfter, atMostMs, attempts }) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { queue, started } = createHeldLlmQueue(memoryDatabase())
  const { jobId } = queue.enqueue({ userId: ADA, source: 'test', payload: { llmModelId: 'small', op: 'ask' } })
  await vi.advanceTimersByTimeAsync(MINUTE)

  const { signal } = new AbortController()
  const handover = new GpuHandover(queue, createTestLlmRuntime())
  const isHandedOver = handover.handOffLocalAiForFileTranscription({ atMostMs, signal })
  setTimeout(() => started[0]?.answer('Done'), endsAfter)
  await vi.advanceTimersByTimeAsync(3 * MINUTE)
  await isHandedOver
  expect(queue.getStatus(jobId)).toMatchObject({ attemptCount: attempts })
})

test('a model that a transcription kept off the card is released after it, but not under a running job', async () => {
  let isTranscribing = true
  const llm = createTestLlmRuntime(
    { whisper_backend_active: 'cuda' },
    { isLocalTranscriptionActive: () => isTranscribing },
  )
  const modelPath = join(temporaryFolder(), 'model.gguf')
  writeFileSync(modelPath, 'echo')
  const service = await llm.slot.getOrSwitchOfflineLLMService({ modelPath, workerPath: workerPath('scripted-llm') })
  await service.ensureLoaded()
  const { queue, nextJob } = createHeldLlmQueue(memoryDatabase())
  const handover = new GpuHandover(queue, llm)
  const result = queue.enqueueAndAwait({ userId: ADA, source: 'test', payload: { llmModelId: 'small', op: 'ask' } })
  const running = await nextJob()

  isTranscribing = false
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  expect(await handover.releaseOfflineLLMIfRoutedToCpu()).toBe(false)
  await vi.advanceTimersByTimeAsync(CPU_ROUTE_RELEASE_RECHECK_MS)
  expect(service.hasLoadedWorker()).toBe(true)

  running.answer('Done')
  await result
  await vi.advanceTimersByTimeAsync(CPU_ROUTE_RELEASE_RECHECK_MS)
  expect(llm.slot.peekGlobalOfflineLLMService()).toBeNull()
  vi.useRealTimers()
  await service.dispose()
})
