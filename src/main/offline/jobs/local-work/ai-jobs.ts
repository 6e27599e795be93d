/** What kind of work a job of the language model is, and how long it takes on this computer. */
import type { LocalWorkTask } from '@bridge/namespaces/offline/local-work'
import type { LlmJobOutline } from '@main/database/local/llm-queue'
import { HOUR, MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'

const SUMMARY_CHARS_PER_MINUTE = 13_000
const REWRITE_CHARS_PER_MINUTE = 4000
const MAX_ESTIMATE_MS = 30 * MINUTE
const REWRITE_MAX_ESTIMATE_MS = 2 * HOUR

/** Below this, a job's time says little about its speed. */
const MIN_MEASURED_CHARS = 1000

const DEFAULT_TASK_MS: Record<LocalWorkTask, Milliseconds> = {
  summary: MINUTE,
  chapters: MINUTE,
  question: 30 * SECOND,
  translation: MINUTE,
  test: 15 * SECOND,
  polish: 30 * SECOND,
  tidy: MINUTE,
  names: MINUTE,
  decisions: MINUTE,
  check: MINUTE,
  speakers: MINUTE,
  transcribe: MINUTE,
  other: MINUTE,
}

/** The model writes the whole text again. */
const REWRITE_TASKS: LocalWorkTask[] = ['tidy', 'translation']

export interface FinishedAiJob {
  task: LocalWorkTask
  chars: number
  elapsedMs: Milliseconds
}

function isLocalWorkTask(text: string | null): text is LocalWorkTask {
  return text !== null && Object.hasOwn(DEFAULT_TASK_MS, text)
}

export function localWorkTaskForJob(job: Pick<LlmJobOutline, 'task' | 'source' | 'op' | 'priority'>): LocalWorkTask {
  const { task, source, op, priority } = job
  if (isLocalWorkTask(task)) return task
  if (source === 'auto-enrich') return 'summary'
  if (source === 'qwen3-translation') return 'translation'
  if (source === 'settings-test-llm') return 'test'
  if (op === 'enhance') return 'summary'
  if (op === 'refine') return 'polish'
  if (priority === 'summary') return 'summary'
  return !priority || priority === 'question' ? 'question' : 'other'
}

export function estimateAiJobMs(task: LocalWorkTask, chars: number, history: FinishedAiJob[]): Milliseconds {
  const estimate = estimateFromHistory(task, chars, history) ?? estimateFromLength(task, chars)
  return Math.min(Math.round(estimate), REWRITE_TASKS.includes(task) ? REWRITE_MAX_ESTIMATE_MS : MAX_ESTIMATE_MS)
}

function estimateFromHistory(task: LocalWorkTask, chars: number, history: FinishedAiJob[]): Milliseconds | undefined {
  const alike = history.filter((job) => job.task === task && job.elapsedMs > 0)
  if (chars >= MIN_MEASURED_CHARS) {
    const measured = alike.filter((job) => job.chars >= MIN_MEASURED_CHARS)
    const msPerChar = median(measured.map((job) => job.elapsedMs / job.chars))
    if (msPerChar) return msPerChar * chars
    if (REWRITE_TASKS.includes(task)) return undefined
  }
  return median(alike.map((job) => job.elapsedMs))
}

function estimateFromLength(task: LocalWorkTask, chars: number): Milliseconds {
  const atLeastDefault = (charsPerMinute: number) => Math.max(DEFAULT_TASK_MS[task], (chars / charsPerMinute) * MINUTE)
  if (task === 'summary' || task === 'chapters') return atLeastDefault(SUMMARY_CHARS_PER_MINUTE)
  return REWRITE_TASKS.includes(task) ? atLeastDefault(REWRITE_CHARS_PER_MINUTE) : DEFAULT_TASK_MS[task]
}

function median(values: number[]): number | undefined {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]
}
