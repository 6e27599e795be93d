import { type CoverageAnswer, type CoverageTopic, coverageMapHelper } from '@shared/live-ai/coverage-map'
import { extractHeadings } from '@shared/notes/headings'
import { SECOND, type Seconds } from '@shared/time/durations'
import type { HelperProblem } from '../helper-run'
import type { ScanContext } from '../meeting-context'
import { runHelper } from '../run-helper'
import { LocalTimeoutBreaker } from '../timeout-breaker'
import { computeCoveredTopics, mergeCoverageTopics } from './topics'

export const MIN_COVERAGE_TURNS = 2
const DEFAULT_SKIP_SECONDS = 60
const PARAGRAPH_BREAK = '\n\n'

export type CoverageStatus = 'idle' | 'scanning' | 'error'

/** The topics of one running meeting. It lives as long as the meeting window. */
export class CoverageMapService {
  /** The labels that the last answer found under discussion. */
  activeTopics: string[] = []
  private lastTopics: CoverageTopic[] = []
  private skippedUntilMs = 0
  /** The turns that answers have covered. A count of characters would slip whenever a speaker gets a name. */
  #scanned: { count: number; last?: string } | null = null
  #scan: Promise<CoverageTopic[]> | null = null
  #aborter: AbortController | null = null
  readonly #breaker = new LocalTimeoutBreaker('meeting.coverage-map')

  constructor(
    private readonly getModelId: () => string | undefined,
    private readonly getContext: () => ScanContext,
    private readonly onUpdate: (topics: CoverageTopic[], status: CoverageStatus, problem?: HelperProblem) => void,
  ) {}

  /** The time before which the service wants no scan, since the epoch. */
  get skippedUntil(): number {
    return this.skippedUntilMs
  }

  /** Never rejects: without an answer the topics stay as they were. A call during a scan joins it. */
  scanNow(): Promise<CoverageTopic[]> {
    this.#scan ??= this.#runScan().finally(() => {
      this.#scan = null
    })
    return this.#scan
  }

  /** The scheduled scan. */
  async pollNow(): Promise<CoverageTopic[]> {
    return Date.now() < this.skippedUntilMs ? this.lastTopics : this.scanNow()
  }

  cancel(): void {
    this.#aborter?.abort()
  }

  async #runScan(): Promise<CoverageTopic[]> {
    const { transcriptText, transcriptTurnCount, meetingSessionId, ...facts } = this.getContext()
    const paragraphs = transcriptText.split(PARAGRAPH_BREAK)
    const newText = this.#unscanned(paragraphs).join(PARAGRAPH_BREAK)
    if (transcriptTurnCount < MIN_COVERAGE_TURNS || !newText.trim()) return this.lastTopics

    this.onUpdate(this.lastTopics, 'scanning')
    this.#aborter = new AbortController()
    const priorTopics = this.#scanned ? this.lastTopics.map(({ label }) => label) : undefined
    const outcome = await runHelper(
      coverageMapHelper,
      { ...facts, transcriptText: newText, priorTopics },
      {
        recording: { meetingSessionId },
        modelId: this.getModelId(),
        signal: this.#aborter.signal,
        cannotWait: true,
        breaker: this.#breaker,
      },
    )
    if (outcome.path !== 'none') {
      this.#scanned = { count: paragraphs.length, last: paragraphs.at(-1) }
      this.#take(outcome.answer, transcriptTurnCount, facts.userNotes)
    } else if (outcome.problem === 'skipped') this.keepLastAfterSkip(outcome.retryAfter, outcome.reason)
    else if (outcome.problem === 'aborted') this.onUpdate(this.lastTopics, 'idle')
    else this.onUpdate(this.lastTopics, 'error', outcome.problem)
    return this.lastTopics
  }

  /** The last turn of a scan may have grown since. */
  #unscanned(paragraphs: string[]): string[] {
    if (!this.#scanned) return paragraphs
    const { count, last } = this.#scanned
    return paragraphs.slice(paragraphs[count - 1] === last ? count : count - 1)
  }

  #take({ topics, activeTopics = [] }: CoverageAnswer, turnCount: number, notes: string): void {
    const fresh = topics.map((topic) => ({ ...topic, lastMentionedTurn: topic.lastMentionedTurn ?? turnCount }))
    this.lastTopics = computeCoveredTopics(mergeCoverageTopics(this.lastTopics, fresh), extractHeadings(notes))
    this.activeTopics = activeTopics
    this.onUpdate(this.lastTopics, 'idle')
  }

  private keepLastAfterSkip(retryAfter: Seconds | undefined, reason: string): void {
    const wait = retryAfter && Number.isFinite(retryAfter) && retryAfter > 0 ? retryAfter : DEFAULT_SKIP_SECONDS
    console.warn(
      `[CoverageMapService] Scan skipped by the server (${reason}; next scan in ~${wait}s); keeping the last topics`,
    )
    this.skippedUntilMs = Date.now() + wait * SECOND
    this.onUpdate(this.lastTopics, 'idle')
  }
}
