/** Has the language model of this computer write notes or a summary. */
import { localSummaryStyle } from '@renderer/lib/ai/summary-style'
import { desktop } from '@renderer/lib/desktop'
import { followLocalLlmText, newLocalLlmJobId, runLocalLlmWithBudget } from '@renderer/lib/local-mode/on-device-ai'
import type { StagingId } from '@shared/ids'
import { buildNotesPrompt, type NotesRequest, readNotesAnswer } from '@shared/summary/enhanced-notes'
import { HOUR } from '@shared/time/durations'

/** Hours of talk are read in parts, on a processor. The queue ends a job that makes no progress by itself. */
const BUDGET_MS = 2 * HOUR

export interface OnDeviceOptions {
  /** Of the recording, so that the list of local work leads to it, and deleting it ends the job. */
  stagingId?: StagingId | null
  /** Of the transcript, and so of the notes. */
  language?: string | null
  signal?: AbortSignal
  onText?(text: string): void
}

/** Rejects with the reason, also when the answer is of no use. The text is for `mergeWriteUp`. */
export async function writeNotesOnDevice(
  request: NotesRequest,
  llmModelId: string,
  options: OnDeviceOptions,
): Promise<{ text: string; elapsedMs: number }> {
  const prompt = buildNotesPrompt(request, { style: localSummaryStyle() })
  const { text, elapsedMs } = await generateOnDevice(request.title, prompt, llmModelId, options)
  return { text: readNotesAnswer(text, options.language), elapsedMs }
}

/** Rejects with the reason. */
export async function generateOnDevice(
  subject: string,
  { prompt, transcript }: { prompt: string; transcript: string },
  llmModelId: string,
  { stagingId, signal, onText }: Omit<OnDeviceOptions, 'language'> = {},
): Promise<{ text: string; elapsedMs: number }> {
  const { transcribe } = desktop.offline
  const jobId = newLocalLlmJobId()
  const stopFollowing = followLocalLlmText(jobId, (text) => onText?.(text))
  try {
    const recording = { clientStagingId: stagingId ?? undefined, subject }
    const job = { jobId, llmModelId, op: 'enhance', prompt, transcript, priority: 'summary', ...recording } as const
    const reply = await runLocalLlmWithBudget(transcribe, job, BUDGET_MS, { signal })
    if (!reply.ok) throw new Error(reply.error)
    return { text: reply.text, elapsedMs: reply.elapsedMs }
  } finally {
    stopFollowing()
  }
}
