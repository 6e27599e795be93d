/*
 * Turns a staged recording and its transcript text into the fields of an 'enhance' LLM job, and
 * leaves the queueing to its caller.
 */
import { recordingLanguage } from '@main/offline/llm/queue/output-language'
import type { LlmJobPayload } from '@shared/models/llm-job'
import { nameFromFile } from '@shared/recordings/file-name'
import type { StagingTranscript } from '@shared/recordings/transcript'

const ENRICHMENT_THOUGHT_TOKENS = 1024

/** What the jobs for a recording's summary and chapters have in common. */
export function enrichmentPayload(file: StagingTranscript, llmModelId: string, transcript: string): LlmJobPayload {
  // An empty title falls through to the name from the file, and a null there becomes undefined.
  return {
    llmModelId,
    op: 'enhance',
    transcript,
    thoughtTokens: ENRICHMENT_THOUGHT_TOKENS,
    clientStagingId: file.clientStagingId,
    subject: file.title || (nameFromFile(file.sourceFilename) ?? undefined),
    outputLanguage: recordingLanguage(transcript, file.language),
  }
}
