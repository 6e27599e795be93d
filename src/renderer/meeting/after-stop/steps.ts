/** The steps by which a stopped recording is finished, as its progress strip lists them. */
import { checkMinutesLeft, type EstimateInput, speakersMinutesLeft } from './estimates'
import type { AfterStopEngine } from './store'
import type { AfterStopReaderData, ReaderSummaryState } from './summary-state'

export type AfterStopEstimate = { kind: 'seconds' } | { kind: 'minutes'; minutes: number }

export interface AfterStopStep {
  id: 'audio' | 'transcript' | 'speakers' | 'summary' | 'chapters' | 'cloud-check'
  state: 'done' | 'working' | 'next' | 'failed' | 'skipped'
  estimate?: AfterStopEstimate | null
  note?: 'too-short'
}

/** Of a transcription by the cloud that is to replace the one made here. */
export interface CloudCheckView {
  state: 'next' | 'working' | 'failed' | 'done'
  minutes: number | null
}

interface StepsInput
  extends EstimateInput,
    Pick<AfterStopReaderData, 'hasTranscript' | 'chapters' | 'tooShort' | 'cloudCheck'> {
  engine: AfterStopEngine
  audio: 'saved' | 'failed'
  summary: ReaderSummaryState
}

const FEW_SECONDS = { kind: 'seconds' } as const

const SUMMARY_STEP_STATES = {
  ready: 'done',
  skipped: 'skipped',
  failed: 'failed',
  writing: 'working',
  waiting: 'next',
} as const

/** Between Stop and the save. */
export const SAVING_STEPS: AfterStopStep[] = [
  { id: 'audio', state: 'working', estimate: FEW_SECONDS },
  { id: 'transcript', state: 'next' },
  { id: 'speakers', state: 'next' },
  { id: 'summary', state: 'next' },
]

export function afterStopSteps(input: StepsInput): AfterStopStep[] {
  const state = SUMMARY_STEP_STATES[input.summary]
  const summary: AfterStopStep = {
    id: 'summary',
    state,
    estimate: input.engine === 'cloud' && state === 'working' ? FEW_SECONDS : null,
    ...(state === 'skipped' && input.tooShort && { note: 'too-short' }),
  }
  const transcript = transcriptStep(input)
  return [
    { id: 'audio', state: input.audio === 'failed' ? 'failed' : 'done' },
    transcript,
    speakersStep(input, transcript),
    summary,
    ...(input.chapters ? [chaptersStep(input, summary)] : []),
    ...(input.cloudCheck ? [cloudCheckStep(input.cloudCheck)] : []),
  ]
}

/** A step that failed is not finished: the strip stays and shows it. */
export function afterStopAllDone(steps: AfterStopStep[]): boolean {
  return steps.every(({ state }) => state === 'done' || state === 'skipped')
}

function transcriptStep({ transcriptCheck, hasTranscript, summary, now }: StepsInput): AfterStopStep {
  if (transcriptCheck) {
    return { id: 'transcript', state: 'working', estimate: inMinutes(checkMinutesLeft(transcriptCheck, now)) }
  }
  if (hasTranscript) return { id: 'transcript', state: 'done' }
  // Once no summary is expected, no words are either.
  return { id: 'transcript', state: summary === 'writing' || summary === 'waiting' ? 'working' : 'skipped' }
}

function speakersStep(input: StepsInput, transcript: AfterStopStep): AfterStopStep {
  if (!input.speakersPending) {
    // The cloud finds them with the words.
    const state = transcript.state === 'working' ? 'next' : transcript.state
    return { id: 'speakers', state: input.hasTranscript ? 'done' : state }
  }
  // Their time only begins when the check of the transcript has ended.
  const minutes = input.transcriptCheck ? null : speakersMinutesLeft(input)
  return { id: 'speakers', state: 'working', estimate: inMinutes(minutes) }
}

function chaptersStep({ chapters, tooShort }: StepsInput, summary: AfterStopStep): AfterStopStep {
  const id = 'chapters'
  if (chapters?.has) return { id, state: 'done' }
  if (chapters?.running) return { id, state: 'working' }
  if (chapters?.failed) return { id, state: 'failed' }
  if (tooShort) return { id, state: 'skipped', note: 'too-short' }
  const isComing = chapters?.pending || summary.state === 'working' || summary.state === 'next'
  return { id, state: isComing ? 'next' : 'skipped' }
}

function cloudCheckStep({ state, minutes }: CloudCheckView): AfterStopStep {
  return { id: 'cloud-check', state, estimate: inMinutes(minutes) }
}

function inMinutes(minutes: number | null): AfterStopEstimate | null {
  return minutes === null ? null : { kind: 'minutes', minutes }
}
