/** Writes an answer about a transcript of any length: notes on each part, merged until they fit, then the answer. */
import { errorMessage } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'
import { LocalContextTooSmallError } from '../context-usage'
import { joinSpans, mergePrompt, type NotesBlock, notesPreamble, partPrompt, renderBlocks, type Span } from './notes'
import { planParts, totalCost } from './plan-parts'
import { FIT_SAFETY_TOKENS, type StepBudget, type StepKind, stepBudget } from './step-budget'
import { cutLongUnits, type Unit } from './units'

interface LongInput {
  /** The prompt for a single pass, with the transcript in it. */
  prompt: string
  transcript: string
  thoughtTokens: number
  /** The system text that `run` sends with each call; it takes room too. */
  system?: string
  /** One for each line of the transcript. */
  lineStartSeconds?: Seconds[] | null
}

export interface LongInputCall {
  kind: StepKind
  prompt: string
  thoughtTokens: number
  /** Thought and answer together, as the model counts them. */
  maxTokens: number
}

export interface LongInputDeps {
  measure(texts: string[]): Promise<{ contextTokens: number; counts: number[] }>
  run(call: LongInputCall): Promise<string>
  onProgress?(progress: { done: number; total: number }): void
  log?(line: string): void
}

interface LongInputResult {
  text: string
  parts: number
  /** Tokens of the transcript for which the model wrote no notes. */
  droppedTokens: number
  promptTokens: number
  contextTokens: number
}

interface Fit {
  contextTokens: number
  promptTokens: number
  budgets: Record<StepKind, StepBudget>
  lines: Unit[]
}

type Block = NotesBlock & { transcriptTokens: number }

/** Has the longest heading that a real part can have. */
const WIDEST_SPAN: Span = { first: 999, last: 999, partCount: 999, start: 359_999, end: 359_999 }
/** Less room than this holds no useful notes, and would cut a transcript into thousands of parts. */
const MIN_INPUT_TOKENS = 64

/**
 * Returns null when the caller should send the prompt in one pass, because nothing could be measured. Throws
 * `LocalContextTooSmallError` when the context is too small for any answer.
 */
export async function runLongInputEnhance(input: LongInput, deps: LongInputDeps): Promise<LongInputResult | null> {
  if (!input.transcript || !input.prompt.includes(input.transcript)) {
    deps.log?.('the transcript is not in the prompt; sending it in one pass')
    return null
  }
  const fit = await measureFit(input, deps).catch((error: unknown) => {
    deps.log?.(`could not count tokens (${errorMessage(error)}); sending the prompt in one pass`)
    return null
  })
  if (!fit?.contextTokens) return null

  const { contextTokens, promptTokens } = fit
  const onePass = stepBudget(contextTokens, 'final', 0, input.thoughtTokens)
  if (promptTokens > onePass.input) return new PartReader(input, fit, deps).write()

  const maxTokens = contextTokens - promptTokens - FIT_SAFETY_TOKENS
  const text = await deps.run({ kind: 'final', prompt: input.prompt, thoughtTokens: onePass.thought, maxTokens })
  return { text, parts: 1, droppedTokens: 0, promptTokens, contextTokens }
}

async function measureFit(input: LongInput, deps: LongInputDeps): Promise<Fit> {
  const lines = input.transcript.split('\n')
  const shells = [finalPrompt(input, WIDEST_SPAN.partCount, []), mergePrompt([]), partPrompt(WIDEST_SPAN, '')]
  const { contextTokens, counts } = await deps.measure([input.system ?? '', input.prompt, ...shells, ...lines])
  const [system = 0, prompt = 0, final = 0, merge = 0, part = 0, ...lineCounts] = counts
  const budget = (kind: StepKind, shell: number) => stepBudget(contextTokens, kind, system + shell, input.thoughtTokens)
  const starts = input.lineStartSeconds?.length === lines.length ? input.lineStartSeconds : []
  return {
    contextTokens,
    promptTokens: system + prompt,
    budgets: { final: budget('final', final), merge: budget('merge', merge), part: budget('part', part) },
    lines: lines.map((text, index) => ({ text, tokens: lineCounts[index] ?? 0, start: starts[index] })),
  }
}

function finalPrompt({ prompt, transcript }: LongInput, partCount: number, blocks: NotesBlock[]): string {
  return prompt.replace(transcript, () => `${notesPreamble(partCount)}\n\n${renderBlocks(blocks)}`)
}

class PartReader {
  #droppedTokens = 0
  readonly #progress = { done: 0, total: 1 }

  constructor(
    private readonly input: LongInput,
    private readonly fit: Fit,
    private readonly deps: LongInputDeps,
  ) {}

  async write(): Promise<LongInputResult> {
    const { budgets, lines, contextTokens, promptTokens } = this.fit
    if (Math.min(budgets.final.input, budgets.part.input) < MIN_INPUT_TOKENS) throw this.#tooSmall()

    const units = await cutLongUnits(lines, budgets.part.input, (texts) => this.#count(texts))
    const parts = planParts(units, budgets.part.input)
    this.deps.log?.(`reading ${promptTokens} tokens in ${parts.length} parts, with a context of ${contextTokens}`)
    const blocks = await this.#mergeUntilFitting(await this.#readParts(parts))
    // Without any notes the model would make a meeting up.
    const text = blocks.length > 0 ? await this.#run('final', finalPrompt(this.input, parts.length, blocks)) : ''
    return { text, parts: parts.length, droppedTokens: this.#droppedTokens, promptTokens, contextTokens }
  }

  async #readParts(parts: Unit[][]): Promise<Block[]> {
    this.#progress.total += parts.length
    const blocks: Block[] = []
    for (const [index, part] of parts.entries()) {
      const number = index + 1
      const span = {
        first: number,
        last: number,
        partCount: parts.length,
        start: part[0]?.start,
        end: part.at(-1)?.start,
      }
      const notes = await this.#run('part', partPrompt(span, part.map((unit) => unit.text).join('\n')))
      blocks.push(...this.#toBlock(span, notes, totalCost(part)))
    }
    return blocks
  }

  async #mergeUntilFitting(blocks: Block[], previousCost = Number.POSITIVE_INFINITY): Promise<Block[]> {
    const { final, merge } = this.fit.budgets
    const counts = await this.#count(blocks.map((block) => `${renderBlocks([block])}\n`))
    const sized = blocks.map((block, index) => ({ ...block, tokens: counts[index] ?? 0 }))
    const cost = totalCost(sized)
    if (cost <= final.input) return blocks
    if (cost >= previousCost || sized.some((block) => block.tokens >= merge.input)) throw this.#tooSmall()

    const groups = planParts(sized, merge.input)
    this.#progress.total += groups.length
    const merged: Block[] = []
    for (const group of groups) {
      const span = group.map((block) => block.span).reduce(joinSpans)
      const transcriptTokens = group.reduce((sum, block) => sum + block.transcriptTokens, 0)
      merged.push(...this.#toBlock(span, await this.#run('merge', mergePrompt(group)), transcriptTokens))
    }
    return this.#mergeUntilFitting(merged, cost)
  }

  /** Empty notes give no block, and count as dropped. */
  #toBlock(span: Span, notes: string, transcriptTokens: number): Block[] {
    if (notes.trim()) return [{ span, notes: notes.trim(), transcriptTokens }]
    this.deps.log?.(`no notes came back for part ${span.first}; ${transcriptTokens} tokens are left out`)
    this.#droppedTokens += transcriptTokens
    return []
  }

  async #run(kind: StepKind, prompt: string): Promise<string> {
    const { thought, answer } = this.fit.budgets[kind]
    const text = await this.deps.run({ kind, prompt, thoughtTokens: thought, maxTokens: thought + answer })
    this.#progress.done++
    this.deps.onProgress?.({ ...this.#progress })
    return text
  }

  async #count(texts: string[]): Promise<number[]> {
    return (await this.deps.measure(texts)).counts
  }

  #tooSmall(): Error {
    return new LocalContextTooSmallError(this.fit.contextTokens, this.fit.promptTokens)
  }
}
