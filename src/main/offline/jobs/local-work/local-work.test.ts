import { claimLlmJob, insertLlmJob, setJobStatus } from '@main/database/local/llm-queue'
import { claimNextTranscribeJob, insertTranscribeJob } from '@main/database/local/transcribe-queue'
import { asStagingId } from '@shared/ids'
import type { LlmJobOwner, LlmJobPayload } from '@shared/models/llm-job'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { addSyncRow } from '@test/fixtures/local-recording'
import { expect, onTestFinished, test, vi } from 'vitest'
import { estimateAiJobMs } from './ai-jobs'
import { buildLocalWorkSnapshot, cleanLocalWorkRecordingId } from './snapshot'
import { LocalWorkTracker } from './tracker'

function setUp() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const db = memoryDatabase()
  const onChange = vi.fn()
  const tracker = new LocalWorkTracker(onChange)
  const list = (userId = ADA) => buildLocalWorkSnapshot({ db, tracker, userId, now: Date.now() }, false).jobs
  const addAiJob = (id: string, payload: Partial<LlmJobPayload>, userId: LlmJobOwner = ADA) =>
    insertLlmJob(db, { id, userId, source: 'test', payload: { llmModelId: 'qwen3', op: 'complete', ...payload } })
  return { db, tracker, onChange, list, addAiJob }
}

test("the list has the user's running work, then what comes next, and no model or transcript", () => {
  const { db, tracker, list, addAiJob } = setUp()
  addSyncRow(db, ADA, 'call', { source_filename: 'Call.mp3' })
  addAiJob('earlier', { op: 'enhance', transcript: 'x'.repeat(10_000) }, BEN)
  setJobStatus(db, 'earlier', 'complete', { elapsedMs: 50_000 })
  addAiJob('tidy', { task: 'tidy', priority: 'background' }, 'global')
  addAiJob('question', { op: 'ask', subject: 'Budget' })
  addAiJob("ben's", {}, BEN)
  addAiJob('summary', { op: 'enhance', clientStagingId: asStagingId('call'), transcript: 'word '.repeat(4000) })
  claimLlmJob(db, 'summary')
  tracker.noteAiJobPercent('summary', 300 / 7)
  const file = { user_id: ADA, opts: '{}', source_panel: 'upload', display_name: null } as const
  insertTranscribeJob(db, { ...file, job_id: 'first', audio_path: '/a.wav' })
  insertTranscribeJob(db, { ...file, job_id: 'second', audio_path: 'C:\\rec\\Team call.webm' })
  claimNextTranscribeJob(db)
  const job = { jobId: 'first', userId: ADA, sourcePanel: 'upload', displayName: null } as const
  tracker.noteTranscribeQueueEvent({ ...job, type: 'progress', percent: 25, stage: 'transcribing' })
  vi.advanceTimersByTime(60_000)

  expect(list()).toMatchObject([
    {
      task: 'summary',
      state: 'running',
      subject: 'Call',
      recordingId: 'local:call',
      percent: 43,
      estimateMs: 100_000,
    },
    { id: 'first', state: 'running', percent: 25, estimateMs: 240_000, cancellable: true },
    { task: 'question', state: 'waiting', subject: 'Budget' },
    { task: 'tidy', state: 'waiting' },
    { subject: 'Team call.webm', state: 'waiting', percent: null },
  ])
  expect(JSON.stringify(list())).not.toMatch(/qwen3|word/)
})

test('a run of several jobs is timed as a whole, once it is past its first step', () => {
  const { tracker, list, addAiJob } = setUp()
  addAiJob('part', { progressGroup: 'run' })
  tracker.noteWorkGroupProgress('run', 5)
  expect(list()).toMatchObject([{ percent: 5, estimateMs: null }])
  vi.advanceTimersByTime(20 * 60_000)
  tracker.noteWorkGroupProgress('run', 50)
  expect(list()).toMatchObject([{ percent: 50, estimateMs: 2_400_000 }])
})

test('a step is listed with those that follow it until it ends; a burst of changes gives one notice', () => {
  const { tracker, list, onChange } = setUp()
  const followedBy = [{ task: 'summary', subject: 'Call' } as const]
  const end = tracker.beginLocalWork({ id: 'check', userId: ADA, task: 'check', subject: 'Call', followedBy })
  tracker.updateLocalWork('check', { percent: 40 })
  expect(list()).toMatchObject([
    { task: 'check', state: 'running', percent: 40, cancellable: false },
    { task: 'summary', state: 'waiting' },
  ])
  expect(list(BEN)).toEqual([])
  vi.runAllTimers()
  tracker.updateLocalWork('check', { percent: 40 })
  tracker.noteLlmQueueEvent({ type: 'progress', chunk: 'a', jobId: 'job', userId: ADA, source: 'test' })
  vi.runAllTimers()
  expect(onChange).toHaveBeenCalledOnce()
  end()
  expect(list()).toEqual([])
})

test.each([
  { task: 'summary', chars: 26_000, ms: 120_000 },
  { task: 'summary', chars: 10, ms: 60_000 },
  { task: 'summary', chars: 10_000_000, ms: 1_800_000 },
  { task: 'tidy', chars: 190_000, ms: 2_850_000 },
] as const)('without a history, $task of $chars characters takes $ms ms', ({ task, chars, ms }) => {
  expect(estimateAiJobMs(task, chars, [])).toBe(ms)
})

test('only an id that is fit for an address names a recording', () => {
  expect([' local:abc ', 'local:', '../x', 'a b'].map(cleanLocalWorkRecordingId)).toEqual([
    'local:abc',
    null,
    null,
    null,
  ])
})
