import { findMedia } from '@cloud/areas/media/media'
import { getWholeSegments } from '@cloud/areas/transcripts/transcripts'
import { AppError } from '@shared/errors'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts, type TranscriptSeed } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'
import { hasJob } from './jobs'
import { type RunJob, TranscriptionQueue } from './queue'

const DIED = new Error('The engine has died')
/**
 * Recognised as a full disk by its code, and therefore not counted as a failure of the job.
 */
const FULL = new AppError('ENOSPC', 'No space left on device')

interface Case {
  when: string
  /**
   * Thrown one per try, in this order. Once they are used up, the job succeeds.
   */
  failures: Error[]
  isRepeat?: boolean
  hasNoWords?: boolean
  tries: number
  /**
   * Whether the text ends with a note about the stretch that could not be heard.
   */
  marked: boolean
}

// Only errors other than a full disk count, up to three. In the first case three full disks and
// one death leave the count at 1, so the fifth try succeeds. When nothing helps, the count goes 1,
// 1, 2, 3, and the job is given up after four tries with one error left over. A repeat is not
// tried again at all.
test.each<Case>([
  { when: 'the disk is full for a while', failures: [FULL, FULL, FULL, DIED], tries: 5, marked: false },
  {
    when: 'the disk is full and no words came live',
    failures: [FULL, FULL],
    hasNoWords: true,
    tries: 3,
    marked: false,
  },
  { when: 'nothing helps', failures: [DIED, FULL, DIED, DIED, DIED], tries: 4, marked: true },
  {
    when: 'the person asked for another text and can do so again',
    failures: [FULL],
    isRepeat: true,
    tries: 1,
    marked: false,
  },
])(
  'the words that a live transcript lacks are heard $tries times when $when',
  async ({ failures, hasNoWords, tries, marked, ...job }) => {
    const cloud = await startTestCloud()
    const { store } = cloud.service
    const mara = await cloud.createAccount()
    const liveText: Partial<TranscriptSeed> = hasNoWords ? { status: 'pending', segments: [] } : {}
    const [live, other] = seedTranscripts(cloud, mara, [liveText, {}]).map(({ id, mediaId = '' }) => ({ id, mediaId }))
    if (!live || !other) return expect.unreachable()
    // The text before the queue starts, which has to survive every case.
    const lines = getWholeSegments(store, live.id)
    const ran: string[] = []
    const runJob: RunJob = async ({ mediaId }) => {
      ran.push(mediaId)
      // The comparison comes first, so the other recording never uses up an error.
      const failure = mediaId === live.mediaId && failures.shift()
      if (failure) throw failure
      return () => {}
    }
    const queue = new TranscriptionQueue(store, runJob)
    // A stretch of 12 seconds. A repeat, or a recording without any words, is transcribed whole
    // and names no stretch.
    const unheard = job.isRepeat || hasNoWords ? [] : [{ start: 3600, end: 3612 }]
    queue.add({ mediaId: live.mediaId, language: null, unheard, ...job })
    queue.add({ mediaId: other.mediaId, language: null })
    // The other recording is reached although the first one fails ahead of it.
    await expect.poll(() => ran).toContain(other.mediaId)
    while (hasJob(store, live.mediaId)) {
      expect(findMedia(store, mara.id, live.mediaId)?.status).not.toBe('completed')
      // A job that is to be tried again waits until the queue is resumed. The pause after it lets
      // the try run before the next look.
      queue.resume()
      await new Promise(setImmediate)
    }
    await queue.stop()
    expect(ran.filter((id) => id === live.mediaId)).toHaveLength(tries)
    // Even a job that was given up ends as completed here, since the recording still has its
    // earlier text.
    expect(findMedia(store, mara.id, live.mediaId)?.status).toBe('completed')
    const marker = { start: 3_600_000, end: 3_612_000, text: '[12 seconds could not be transcribed]' }
    expect(getWholeSegments(store, live.id)).toEqual(marked ? [...lines, marker] : lines)
  },
)
