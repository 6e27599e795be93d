import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { useLocalChaptersStore, useOfflineEnrichStore } from '@renderer/lib/local-mode/local-runs'
import { useLocalWork } from '@renderer/lib/local-mode/use-local-work'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useNow } from '@renderer/lib/use-now'
import { type SpeakersRun, summaryMinutesLeft } from '@renderer/meeting/after-stop/estimates'
import { afterStopSteps } from '@renderer/meeting/after-stop/steps'
import { findAfterStopEntry, useAfterStopStore } from '@renderer/meeting/after-stop/store'
import {
  type AfterStopReaderData,
  afterStopSummaryState,
  isSummaryFailure,
} from '@renderer/meeting/after-stop/summary-state'
import type { StagingId } from '@shared/ids'
import { localIdOf } from '@shared/recordings/ids'
import { isTooShortToSummarize } from '@shared/recordings/too-short'
import { speakersWorkId } from '@shared/speakers/progress'
import { SECOND } from '@shared/time/durations'
import { useMemo } from 'react'

import { cloudCheckView } from './cloud-improve/cloud-check-view'
import { useCloudImprove } from './cloud-improve/use-cloud-improve'

const CLOCK_TICK_MS = 5 * SECOND

export function useAfterStopData(detail: RecordingDetail): AfterStopReaderData {
  const { id, local, duration, fullText } = detail
  const entry = useAfterStopStore(({ entries }) => findAfterStopEntry(entries, id))
  const run = useOfflineEnrichStore(({ runs }) => local && runs[local.stagingId])
  const chaptersRun = useLocalChaptersStore(({ runs }) => local && runs[local.stagingId])
  // This page may have been opened after the run began.
  const isListed = useLocalWork().snapshot.jobs.some(
    ({ recordingId, task, state }) =>
      local && recordingId === localIdOf(local.stagingId) && task === 'summary' && state === 'running',
  )
  const { status: cloudStatus, seenRun } = useCloudImprove(detail)
  const summaryOff = useDesktopSetting('local_summary_after_meeting') === 'false'
  const tooShort = useTooShort(detail)
  const failureReason = run?.state === 'failed' ? (run.error ?? '') : null
  return {
    engine: local ? 'local' : 'cloud',
    entry,
    transcriptId: id,
    localStagingId: local?.stagingId ?? null,
    durationSec: duration,
    hasTranscript: fullText.trim() !== '',
    hasSummary: Boolean(detail.summaryMarkdown || detail.oneLinerSummary),
    finishing: local?.isEnriching === true,
    enriching: run?.state === 'running' || isListed,
    enrichFailed: isSummaryFailure(failureReason),
    failureReason,
    speakersPending: detail.speakersPending === true,
    transcriptCheck: local?.transcriptCheck ?? null,
    chapters: local
      ? {
          has: local.chapters.length > 0,
          running: chaptersRun?.state === 'running',
          failed: chaptersRun?.state === 'failed' && chaptersRun.code !== 'NO_MODEL',
          pending: local.isEnriching,
        }
      : null,
    cloudCheck: local ? cloudCheckView(cloudStatus, seenRun) : null,
    summarySkipped: detail.summarySkipped === true,
    summaryOff,
    tooShort: tooShort && local !== undefined,
  }
}

export function useTooShort({ local, fullText, duration }: RecordingDetail): boolean {
  const text = local?.transcriptCheck ? null : fullText
  return useMemo(() => isTooShortToSummarize(text, duration), [text, duration])
}

/** Follows the clock, so that a summary which never comes turns into a failure by itself. */
export function useAfterStopSteps(data: AfterStopReaderData) {
  const now = useNow(CLOCK_TICK_MS)
  const speakersRun = useSpeakersRun(data.localStagingId)
  const summary = afterStopSummaryState(data, now)
  const audio = data.entry?.audio ?? 'saved'
  const input = { ...data, audio, summary, speakersRun, stoppedAt: data.entry?.stoppedAt, now }
  return { steps: afterStopSteps(input), summary, summaryMinutes: summaryMinutesLeft(input) }
}

export function useSpeakersRun(stagingId: StagingId | null): SpeakersRun | null {
  const { jobs } = useLocalWork().snapshot
  const job = stagingId && jobs.find(({ id, state }) => id === speakersWorkId(stagingId) && state === 'running')
  return job?.startedAt && job.estimateMs ? { startedAt: job.startedAt, estimateMs: job.estimateMs } : null
}
