/** The order of the work that follows the save of a live recording. The words are safe already, so any step may fail. */
import type { TranscriptSegment } from '@shared/recordings/transcript'

export type PostPersistStep = 'final-transcript' | 'diarize' | 'vocabulary' | 'voice-match' | 'auto-enrich' | 'flip'

interface PostPersistSteps {
  segments: TranscriptSegment[]
  /** Returns the lines that the recording has afterwards. */
  finalTranscript?(): Promise<TranscriptSegment[]>
  /** Returns the very list that it was given when it found no speakers. */
  diarize?(segments: TranscriptSegment[]): Promise<TranscriptSegment[]>
  writeDiarizedStagingJson?(segments: TranscriptSegment[]): Promise<void>
  /** Must not reject. */
  clearSpeakersPending?(): Promise<void>
  applyVocabulary?(): Promise<void>
  matchVoices?(): Promise<void>
  autoEnrich?(): Promise<void>
  /** Hands the recording to the sync, so it comes last. */
  markReadyForSync(): void
  onFailure(step: PostPersistStep, error: unknown): void
  /** Once it is aborted, only the hand-over is left to do. */
  signal?: AbortSignal
}

export interface PostPersistOutcome {
  diarized: boolean
  enriched: boolean
  enrichedFrom: 'diarized' | 'raw' | null
  flipped: boolean
  failedSteps: PostPersistStep[]
}

/** Never rejects. */
export async function runLivePostPersistSteps(steps: PostPersistSteps): Promise<PostPersistOutcome> {
  const { finalTranscript, diarize, applyVocabulary, matchVoices, autoEnrich } = steps
  const failedSteps: PostPersistStep[] = []
  let { segments } = steps
  let diarized = false

  async function attempt(step: PostPersistStep, work?: () => unknown): Promise<boolean> {
    if (!work || (steps.signal?.aborted && step !== 'flip')) return false
    try {
      await work()
      return true
    } catch (error) {
      failedSteps.push(step)
      steps.onFailure(step, error)
      return false
    }
  }

  await attempt('final-transcript', async () => {
    segments = (await finalTranscript?.()) ?? segments
  })
  await attempt('diarize', async () => {
    const attributed = (await diarize?.(segments)) ?? segments
    if (attributed === segments) return
    await steps.writeDiarizedStagingJson?.(attributed)
    segments = attributed
    diarized = true
  })
  if (diarize && !diarized) await steps.clearSpeakersPending?.()
  await attempt('vocabulary', applyVocabulary)
  await attempt('voice-match', matchVoices)

  const hasText = segments.some(({ text }) => text.trim())
  const enrichedFrom = autoEnrich && hasText ? (diarized ? 'diarized' : 'raw') : null
  const enriched = enrichedFrom !== null && (await attempt('auto-enrich', autoEnrich))
  const flipped = await attempt('flip', steps.markReadyForSync)
  return { diarized, enriched, enrichedFrom, flipped, failedSteps }
}
