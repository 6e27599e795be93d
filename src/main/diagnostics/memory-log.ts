/** One line a minute about memory while something records, to explain a crash afterwards. */
import type { RecordingState } from '@bridge/namespaces/recording'
import { errorMessage } from '@shared/errors'
import { isRecord } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import type { ProcessMetrics, ShellPage } from '@shell/api'
import type { RecordingLog } from './recording-log'

export interface MemoryLogSources {
  log: Pick<RecordingLog, 'write'>
  getRecording(): RecordingState
  getProcesses(): Promise<ProcessMetrics[]>
  getOwner(): Pick<ShellPage, 'evaluate' | 'getHeapUsage' | 'getProcessId'> | null
}

/** What the page of one recording last said. A blocked page is never asked twice. */
interface Probe {
  /**
   * Kind and ids joined. A different key starts a fresh probe, so a late answer to the old one
   * cannot end up in the new recording's lines.
   */
  recordingKey: string
  /**
   * True from the question until both readings have settled; a page that never answers keeps it
   * true.
   */
  isOutstanding: boolean
  /**
   * `pending` until the first answer, `unknown` when an answer held no usable number.
   */
  heap: string
  breakdown: string | null
}

const READ_HEAP = 'performance.memory.usedJSHeapSize'
const MEGABYTE = 1024 * 1024

export function startRecordingMemoryLog({ log, getRecording, getProcesses, getOwner }: MemoryLogSources): () => void {
  let probe: Probe | null = null

  async function sample(): Promise<void> {
    const { kind, sessionId, meetingSessionId, startedAt = Date.now() } = getRecording()
    if (kind === 'none') {
      probe = null
      return
    }
    const recordingKey = [kind, sessionId, meetingSessionId].join()
    if (probe?.recordingKey !== recordingKey) {
      probe = { recordingKey, isOutstanding: false, heap: 'pending', breakdown: null }
    }
    const owner = getOwner()
    // Described before the page is asked, because `askPage` marks the probe as outstanding at once
    // and the line would then read `no-reply`. The heap shown is thus the answer to an earlier
    // sample.
    const heap = owner ? describeProbe(probe) : 'no-owner'
    // Not awaited: a blocked page would otherwise hold up the line that should tell of it.
    if (owner && !probe.isOutstanding) void askPage(owner, probe)

    const minutes = Math.floor((Date.now() - startedAt) / MINUTE)
    // Without an owner the pid is undefined, and no process is marked as recording.
    const [processes, ownerPid] = await Promise.all([getProcesses(), owner?.getProcessId()])
    const list = processes.map((each) => formatProcess(each, each.pid === ownerPid)).join(', ')
    log.write('info', `[Memory] ${kind} min=${minutes} MB: jsHeap=${heap} ${list}`)
  }

  // Unreferenced, so the timer does not keep the process alive.
  const timer = setInterval(() => {
    sample().catch((error: unknown) => log.write('warning', `[Memory] sample failed: ${errorMessage(error)}`))
  }, MINUTE).unref()
  return () => clearInterval(timer)
}

function formatRendererMemory(breakdown: unknown): string | null {
  if (!isRecord(breakdown)) return null
  const allocated = inMegabytes(breakdown.blinkAllocated)
  const total = inMegabytes(breakdown.blinkTotal)
  // Blink reads as `12/20` for allocated and total, or `12` without a total; without the allocated
  // figure it is left out.
  const figures = formatFigures({
    v8Heap: inMegabytes(breakdown.v8Heap),
    external: inMegabytes(breakdown.external),
    blink: allocated && total ? `${allocated}/${total}` : allocated,
    images: inMegabytes(breakdown.images),
    cache: inMegabytes(breakdown.cache),
  })
  return figures || null
}

async function askPage(page: Pick<ShellPage, 'evaluate' | 'getHeapUsage'>, probe: Probe): Promise<void> {
  probe.isOutstanding = true
  // Each failure becomes null by itself, so one failed reading does not lose the other.
  const [heap, breakdown] = await Promise.all(
    [page.evaluate(READ_HEAP), page.getHeapUsage()].map((reading) => reading.catch(() => null)),
  )
  probe.heap = inMegabytes(heap) ?? 'unknown'
  probe.breakdown = formatRendererMemory(breakdown)
  probe.isOutstanding = false
}

function describeProbe({ isOutstanding, heap, breakdown }: Probe): string {
  if (isOutstanding) return 'no-reply'
  return breakdown ? `${heap} ${breakdown}` : heap
}

function formatProcess(metrics: ProcessMetrics, isOwner: boolean): string {
  const figures = formatFigures({
    ws: inMegabytes(metrics.workingSetBytes),
    peak: inMegabytes(metrics.peakWorkingSetBytes),
    private: inMegabytes(metrics.privateBytes),
  })
  return `${metrics.type}${isOwner ? '(recording)' : ''}#${metrics.pid} ${figures}`.trim()
}

function formatFigures(figures: Record<string, string | null>): string {
  return Object.entries(figures)
    .flatMap(([name, value]) => (value === null ? [] : `${name}=${value}`))
    .join(' ')
}

/**
 * Rounds to whole megabytes, so 1,572,864 bytes give `2`. A negative number, NaN or anything but a
 * number gives null, which `formatFigures` leaves out.
 */
function inMegabytes(bytes: unknown): string | null {
  return typeof bytes === 'number' && bytes >= 0 ? String(Math.round(bytes / MEGABYTE)) : null
}
