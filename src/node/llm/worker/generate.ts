/** One answer to one prompt, without any history. */
import { createLogger } from '@node/log'
import { type ChatWrapper, type LlamaChatResponseChunk, LlamaChatSession, QwenChatWrapper } from 'node-llama-cpp'
import { computePromptContextUsage, LocalContextTooSmallError } from '../context-usage'
import type { LlmPromptInput, LlmSampling, LlmWorkerOutbound } from '../protocol'
import { type AnswerLoop, AnswerLoopDetector } from './answer-loop'
import { shortenTranscript } from './fit-prompt'
import type { LoadedModel } from './load-model'
import { PhraseLoopDetector } from './phrase-loop'
import { withSequence } from './sequence'

const log = createLogger('llm-worker')

const DRY_STRENGTH = 0.8
/** Long enough that a name or a heading may be repeated. */
const DRY_ALLOWED_LENGTH = 10
const GEN_PROGRESS_THROTTLE_MS = 250

/** The binding's batch size, so reading in slices costs nothing. */
const SLICE_TOKENS = 512
/** Left for the binding to read, since it may end the prompt with other markers than we see. */
const TAIL_TOKENS = 32

interface JobControls {
  controller: AbortController
  post(reply: LlmWorkerOutbound): void
  yieldGpu(): void
}

interface Answer {
  text: string
  loopStopped?: Omit<AnswerLoop, 'keptText'>
}

/** Qwen3 obeys this in a prompt by itself; later models do not. */
const NO_THINK_SWITCH = '/no_think'
const THOUGHT_END = '</think>'
/** With less room than this a thought is cut off before it helps. */
const MIN_THOUGHT_ROOM_TOKENS = 128

export function generate(loaded: LoadedModel, input: LlmPromptInput, controls: JobControls): Promise<Answer> {
  const { prompt, roomTokens } = fitPrompt(loaded, input, controls.post)
  const thoughtTokens = resolveThoughtBudget(input, roomTokens)
  return withSequence(loaded.context, async (contextSequence) => {
    const session = new LlamaChatSession({
      contextSequence,
      chatWrapper: thoughtTokens > 0 ? loaded.chatWrapper : chatWrapperWithoutThinking(loaded),
      systemPrompt: input.system,
    })
    try {
      return await new Generation({ ...input, thoughtTokens }, controls, loaded.threads).run(session, prompt)
    } finally {
      loaded.threads?.endAnswer()
      session.dispose()
    }
  })
}

function buildSamplingPolicy({ maxTokens, temperature, topK, thoughtTokens }: LlmSampling) {
  return {
    customStopTriggers: ['<|im_end|>', '<|endoftext|>'],
    dryRepeatPenalty: { strength: DRY_STRENGTH, allowedLength: DRY_ALLOWED_LENGTH },
    maxTokens,
    temperature,
    topK,
    budgets: { thoughtTokens },
  }
}

/** Reports how the prompt fits, and returns it shortened where it must be, with the usable context that it leaves. */
function fitPrompt({ model, context, output }: LoadedModel, input: LlmPromptInput, post: JobControls['post']) {
  const { jobId } = input
  const countTokens = (text = '') => model.tokenize(text).length
  const systemTokens = countTokens(input.system)
  const usage = computePromptContextUsage(systemTokens, countTokens(input.prompt), context.contextSize)
  const { effectiveBackend: backend, gpuLayers } = output
  const { totalLayers } = model.fileInsights
  post({ type: 'contextUsage', payload: { jobId, ...usage, backend, gpuLayers, totalLayers } })
  if (!usage.truncated) return { prompt: input.prompt, roomTokens: usage.usableTokens - usage.promptTokens }

  const { promptTokens, contextTokens, droppedTokens } = usage
  post({ type: 'contextTruncation', payload: { jobId, promptTokens, contextSize: contextTokens, droppedTokens } })
  const shortened = shortenTranscript(input, usage.usableTokens - systemTokens, countTokens)
  if (shortened === null) throw new LocalContextTooSmallError(contextTokens, promptTokens)
  return { prompt: shortened, roomTokens: 0 }
}

class Generation {
  readonly #counts = { thoughtTokens: 0, responseTokens: 0 }
  readonly #detectors = [new AnswerLoopDetector(), new PhraseLoopDetector()]
  #loop: AnswerLoop | null = null
  #hasAnswerBegun = false
  #lastHeartbeatAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly input: LlmPromptInput,
    private readonly controls: JobControls,
    private readonly threads: LoadedModel['threads'],
  ) {}

  async run(session: LlamaChatSession, prompt: string): Promise<Answer> {
    await this.#readInSlices(session, prompt)
    const text = await session
      .prompt(prompt, {
        ...buildSamplingPolicy(this.input),
        signal: this.controls.controller.signal,
        onTextChunk: (chunk) => this.#onAnswerText(chunk),
        onResponseChunk: (chunk) => this.#onTokens(chunk),
      })
      .catch((error: unknown) => {
        if (!this.#loop) throw error
        return ''
      })
    if (!this.#loop) return { text: this.#clean(text) }
    const { keptText, ...loopStopped } = this.#loop
    return { text: this.#clean(keptText), loopStopped }
  }

  #clean(answer: string): string {
    return (this.#counts.thoughtTokens > 0 ? dropLeakedThought(answer) : answer).trimStart()
  }

  /**
   * While the binding reads a prompt, which can take minutes, it hears no abort and gives no sign of life. So we read
   * most of it first, and the binding goes on from there.
   */
  async #readInSlices(session: LlamaChatSession, prompt: string): Promise<void> {
    const { contextText } = session.chatWrapper.generateContextState({
      chatHistory: [...session.getChatHistory(), { type: 'user', text: prompt }, { type: 'model', response: [] }],
    })
    const tokens = contextText.tokenize(session.model.tokenizer)
    for (let end = SLICE_TOKENS; end <= tokens.length - TAIL_TOKENS; end += SLICE_TOKENS) {
      this.controls.controller.signal.throwIfAborted()
      await session.sequence.evaluateWithoutGeneratingNewTokens(tokens.slice(end - SLICE_TOKENS, end))
      this.#sendHeartbeat()
      this.controls.yieldGpu()
    }
  }

  #onAnswerText(chunk: string): void {
    // An empty line follows every thought.
    const text = this.#hasAnswerBegun ? chunk : chunk.trimStart()
    if (!text) return
    this.#hasAnswerBegun = true
    const { jobId } = this.input
    this.controls.post({ type: 'chunk', jobId, text })
    if (this.#loop) return
    this.#loop = this.#detectors.map((detector) => detector.push(text)).find((loop) => loop !== null) ?? null
    if (!this.#loop) return
    const { periodLines, repeats } = this.#loop
    const what = periodLines > 0 ? `a ${periodLines}-line block` : 'a phrase'
    log.warn(
      `jobId=${jobId} answer is repeating ${what} (${repeats} copies after ${this.#counts.responseTokens} answer tokens); stopping it`,
    )
    this.controls.controller.abort()
  }

  /** A chunk without tokens marks the start or end of a thought. */
  #onTokens({ type, tokens }: LlamaChatResponseChunk): void {
    this.#counts[type === 'segment' ? 'thoughtTokens' : 'responseTokens'] += tokens.length
    this.threads?.noteTokens(tokens.length)
    if (tokens.length === 0 || performance.now() - this.#lastHeartbeatAt >= GEN_PROGRESS_THROTTLE_MS)
      this.#sendHeartbeat()
    this.controls.yieldGpu()
  }

  #sendHeartbeat(): void {
    this.#lastHeartbeatAt = performance.now()
    this.controls.post({ type: 'genProgress', payload: { jobId: this.input.jobId, ...this.#counts } })
  }
}

/**
 * `roomTokens` is what the prompt leaves of the usable context. A longer thought would make the binding cut the prompt,
 * and one that uses up `maxTokens` would leave no answer.
 */
function resolveThoughtBudget(input: LlmPromptInput, roomTokens: number): number {
  const { thoughtTokens, maxTokens = roomTokens, prompt, system = '' } = input
  if (roomTokens < MIN_THOUGHT_ROOM_TOKENS) return 0
  if (thoughtTokens !== undefined) return Math.min(thoughtTokens, roomTokens)
  if (prompt.includes(NO_THINK_SWITCH) || system.includes(NO_THINK_SWITCH)) return 0
  return Math.floor(Math.min(maxTokens, roomTokens) / 2)
}

/** A budget of 0 alone ends a thought after its first word. This format begins the answer with an empty, closed one. */
function chatWrapperWithoutThinking({ model, chatWrapper }: LoadedModel): ChatWrapper {
  // The binding gives a Qwen file whose publisher has edited the template a general wrapper.
  const isQwen =
    chatWrapper instanceof QwenChatWrapper || model.fileInfo.metadata.general.architecture.startsWith('qwen3')
  return isQwen ? new QwenChatWrapper({ thoughts: 'discourage' }) : chatWrapper
}

/** A model whose thought was ended by the budget often thinks on in its answer, and ends the thought once more. */
function dropLeakedThought(answer: string): string {
  return answer.split(THOUGHT_END).findLast((text) => text.trim()) ?? ''
}
