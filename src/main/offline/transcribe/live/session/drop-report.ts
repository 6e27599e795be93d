/*
 * Keeps a session-wide tally of withheld and force-committed words and writes it to the log.
 * Counts from outside the processor in use are summed through `carry`, and each report adds the
 * processor's present counts to that sum without storing them. Forced commits are announced as
 * they grow, with a warning and a breadcrumb. The summary first announces those still unreported,
 * then logs one line of totals.
 */
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { createLogger } from '@node/log'
import { addDropStats, type DropStats, emptyDropStats, type SeamDedupSample } from '@node/speech/agreement/drop-stats'
import { formatWindowBoundsSamples } from '@node/speech/words/window-bounds'

const log = createLogger('WhisperStreamingService')

/** Logs the words that a session withheld or forced. `current` is always the count of the processor in use. */
export class DropReport {
  #carriedDropStats = emptyDropStats()
  #reportedAgeForceCommits = 0

  constructor(private readonly sessionId: string) {}

  /** For counts that the processor in use does not hold. */
  carry(stats: Partial<DropStats>): void {
    this.#carriedDropStats = addDropStats(this.#carriedDropStats, stats)
  }

  reportAgeForceCommits(current: DropStats): void {
    const total = this.#carriedDropStats.ageForceCommitted + current.ageForceCommitted
    // With 3 carried, 2 in the present processor and 3 already reported, the total is 5 and the
    // delta 2. Calling again with the same counts gives 0 and stays silent.
    const delta = total - this.#reportedAgeForceCommits
    if (delta <= 0) return
    this.#reportedAgeForceCommits = total
    log.warn(
      `LocalAgreement stall-breaker force-committed ${delta} aged word(s) that never reached 2-decode agreement (session total ${total}). Live decode is running degraded (agreement stall or slow decode cadence) -- tail stays bounded by design.`,
    )
    const data = { sessionId: this.sessionId, delta, ageForceCommitted: total }
    addBreadcrumb({ category: 'live_whisper', level: 'warning', message: 'live_whisper_age_force_commit', data })
  }

  logTotals(current: DropStats, gateSummary: string): void {
    this.reportAgeForceCommits(current)
    // The sample lists get a wording of their own below; what remains is printed as `name=count`,
    // with zeros left out.
    const { dedupSamples, outOfWindowSamples, suspiciousSamples, ...counts } = addDropStats(
      this.#carriedDropStats,
      current,
    )
    const counted = Object.entries(counts).flatMap(([name, count]) => (count > 0 ? `${name}=${count}` : []))
    const lost = suspiciousSamples.map(({ start, end }) => `${start.toFixed(2)}-${end.toFixed(2)}`)
    const parts = [
      `dropped: ${counted.join(' ') || 'nothing'}`,
      `seams: ${dedupSamples.map(describeSeam).join(' ') || '(no seam n-grams)'}`,
      `out of window: ${formatWindowBoundsSamples(outOfWindowSamples)}`,
      `possibly lost: ${lost.join(' ') || 'nothing'}`,
      `gate: ${gateSummary}`,
    ]
    log.info(`session ${this.sessionId} ${parts.join(' | ')}`)
  }
}

/**
 * Gives, for example, the outcome followed by `:n3:d0.05/0.12:ov67%:14 letters`. Of the text only
 * the length is logged, not the words.
 */
function describeSeam(seam: SeamDedupSample): string {
  return [
    seam.outcome,
    `n${seam.n}`,
    `d${seam.meanStartDeltaSec.toFixed(2)}/${seam.maxStartDeltaSec.toFixed(2)}`,
    `ov${Math.round(seam.overlapFraction * 100)}%`,
    ...(seam.otherPredicateDisagreed ? ['DISAGREED'] : []),
    `${seam.text.length} letters`,
  ].join(':')
}
