/** What goes to the cloud now, and what became of it, for the activity centre. Kept in memory: the work has rows of its own. */
import type { CloudSyncTransfer } from '@bridge/namespaces/offline/sync'
import { MEDIA_NOT_SENT } from '@shared/failure-texts'
import type { StagingId, UserId } from '@shared/ids'
import { DAY, SECOND } from '@shared/time/durations'
import type { RequestedSync, SyncEvents } from '../recordings/service'
import type { SyncStage } from '../recordings/stage'
import type { TransferEvents } from '../transfer-events'

/** Byte counts alone are pushed this often. */
const PROGRESS_THROTTLE_MS = SECOND / 4
/**
 * Both times count from the last update. Stopped transfers are kept as long as done ones; an entry
 * of a run goes at once, unless its sound is owed.
 */
const DONE_KEEP_MS = 8 * SECOND
const FAILED_KEEP_MS = DAY

type Leg = CloudSyncTransfer['leg']

/**
 * `userId`, `isAttempted` and `isOfRun` serve the tracker alone, and `list` takes them off before
 * an entry goes out.
 */
interface Entry extends CloudSyncTransfer {
  userId: UserId
  /** The upload has really started. */
  isAttempted: boolean
  /** The run tells how it ended. */
  isOfRun: boolean
}

interface Recording {
  clientStagingId: StagingId
  userId: UserId
}

interface TransferredRecording {
  name: string | null
  /** Its summary is still being made, and its sync has not begun. */
  enriching: boolean
  /** Nothing has been sent yet. */
  stoppable: boolean
}

interface Needs {
  /** Null without a row. */
  lookupRow(recording: Recording): TransferredRecording | null
  stageOf(recording: Recording): SyncStage
  /**
   * Called during each push, after old entries have been dropped, so it may call `list`.
   */
  onChange(): void
}

/**
 * Keeps at most one entry for a recording and leg; the recording itself has no leg. Events look up
 * or start an entry and change it, and the news goes out through `#push`, at once for a new phase
 * or an end, delayed for mere progress. An ended entry stays in the map until `endOf` says that
 * its time is over. A single timer serves both the delayed pushes and the forgetting.
 */
export class CloudSyncTransfers {
  readonly #needs: Needs
  readonly #entries = new Map<string, Entry>()
  /**
   * Part of each id, so that two entries of the same key that start in the same millisecond still
   * differ.
   */
  #count = 0
  #lastPush = 0
  /**
   * The one push that is planned, if any. `at` lets `#pushAt` see whether a new time is earlier.
   */
  #timer: { at: number; stop(): void } | null = null

  constructor(needs: Needs) {
    this.#needs = needs
  }

  /** A transfer that runs already goes on. */
  begin(recording: RequestedSync): void {
    if (this.isRunning(recording.clientStagingId)) return
    this.#start(recording, undefined, recording.name).isOfRun = recording.isOfRun ?? false
    this.#push()
  }

  /** Whether the recording itself is being sent. Its video may follow later. */
  isRunning(stagingId: StagingId): boolean {
    return this.#entries.get(keyOf(stagingId))?.status === 'running'
  }

  /**
   * Oldest first. Entries past their time are dropped here too, so that a call between two pushes
   * does not show them.
   */
  list(userId: UserId): CloudSyncTransfer[] {
    this.#dropOld()
    const own = [...this.#entries.values()].filter((entry) => entry.userId === userId)
    return own
      .filter(({ leg, clientStagingId, status }) => {
        // While the video itself runs, a running preparation is left out, and the person sees one
        // row and not two. A failed preparation stays visible.
        const isShownByVideo = this.#entries.get(keyOf(clientStagingId, 'video'))?.status === 'running'
        return !(leg === 'video-prep' && status === 'running' && isShownByVideo)
      })
      .sort((a, b) => a.startedAt - b.startedAt)
      .map((entry) => {
        const { userId: _, isAttempted, isOfRun: __, ...transfer } = entry
        // Only the recording itself, before its upload has begun, can wait for a summary or be
        // stopped. For all other entries the row is not read, and both fields are absent instead
        // of false.
        const isWaiting = transfer.status === 'running' && !transfer.leg && !isAttempted
        const row = isWaiting ? this.#needs.lookupRow(entry) : null
        return {
          ...transfer,
          ...(row?.enriching && { waitingFor: 'summary' as const }),
          ...(row?.stoppable && { stoppable: true as const }),
        }
      })
  }

  /** After any change of a recording. */
  stopWithdrawn(): void {
    for (const entry of this.#entries.values()) {
      // Failed entries are checked as well: a recording that is trashed after a failed sync
      // becomes stopped. `#end` may delete from the map during this loop, which the iteration of a
      // `Map` allows.
      if (entry.leg || entry.status === 'done' || entry.status === 'stopped') continue
      if (this.#needs.stageOf(entry) === 'withdrawn') this.#end(entry, { status: 'stopped' })
    }
  }

  onSyncProgress({ clientStagingId, phase }: SyncEvents['progress'][0]): void {
    const entry = this.#entries.get(keyOf(clientStagingId))
    // Applies to an entry that is done or failed too, as sound can turn out to be owed after the
    // end. Without an entry nothing is started.
    if (phase === 'media-pending' && entry && entry.status !== 'stopped') this.#fail(entry, 'media')
    // Only the first `uploading` of a running entry gets past this, so repeated events cause no
    // push.
    if (phase !== 'uploading' || entry?.status !== 'running' || entry.isAttempted) return
    entry.isAttempted = true
    this.#push()
  }

  /**
   * Bytes on their way prove that the upload has begun. If the entry has ended, as with owed sound
   * that follows later, a new one starts.
   */
  onMediaProgress(progress: SyncEvents['media-progress'][0]): void {
    const entry = this.#runningEntry(progress)
    entry.isAttempted = true
    this.#setBytes(entry, progress)
  }

  /** A failure that passes changes nothing: the recording is tried again. */
  onError({ clientStagingId, error, terminal }: SyncEvents['error'][0]): void {
    const entry = this.#entries.get(keyOf(clientStagingId))
    if (entry?.status !== 'running') return
    // Tested before `terminal`, because a failure of the sound ends the transfer even when the
    // sync will go on.
    if (error.startsWith(MEDIA_NOT_SENT)) this.#fail(entry, 'media')
    else if (terminal) this.#fail(entry, 'other')
  }

  onComplete({ clientStagingId, serverTranscriptId, serverMediaId, mediaPending }: SyncEvents['complete'][0]): void {
    const entry = this.#entries.get(keyOf(clientStagingId))
    if (!entry || entry.status === 'stopped') return
    // Set before the entry ends, so the push already carries the ids, also when the sound is still
    // owed.
    Object.assign(entry, { serverTranscriptId, serverMediaId })
    if (mediaPending) this.#fail(entry, 'media')
    else this.#finish(entry)
  }

  onVideoLegProgress(progress: TransferEvents['video-leg-progress'][0]): void {
    const entry = this.#runningEntry(progress, 'video')
    if (progress.stage === 'compressing') this.#setCompressed(entry, progress.fraction)
    else this.#setBytes(entry, progress)
  }

  /**
   * `done` without an entry leaves nothing to show, and a waiting retry keeps the entry running.
   * Any other retry counts as a failure until new progress starts an entry again. A failure is
   * listed even if no progress came before it, which is why an entry may be started just to fail.
   */
  onVideoLegResult(result: TransferEvents['video-leg-result'][0]): void {
    const known = this.#entries.get(keyOf(result.clientStagingId, 'video'))
    if (result.outcome === 'done') {
      if (known) this.#finish(known)
    } else if (result.outcome === 'retry' && result.waiting) {
      this.#change(this.#runningEntry(result, 'video'), { phase: 'waiting' })
    } else if (result.outcome === 'failed' && result.code === 'withheld') {
      this.#forget(result, 'video')
    } else {
      this.#fail(known ?? this.#start(result, 'video'), failureOfVideo(result))
    }
  }

  onVideoPrep(progress: TransferEvents['video-prep'][0]): void {
    if (progress.status === 'running') {
      this.#setCompressed(this.#runningEntry(progress, 'video-prep'), progress.fraction)
    } else if (progress.status === 'failed') {
      this.#fail(this.#runningEntry(progress, 'video-prep'), 'video-prep')
    } else {
      // Done or stopped, the preparation leaves no row; only a failure stays in the list.
      this.#forget(progress, 'video-prep')
    }
  }

  onCloudCheck(check: TransferEvents['cloud-check'][0]): void {
    const { status, phase, code, name, serverTranscriptId } = check
    // A run that never started leaves no row.
    if (status === 'cancelled') {
      this.#forget(check, 'cloud-check')
      return
    }
    const known = this.#entries.get(keyOf(check.clientStagingId, 'cloud-check'))
    // A check that runs again after its end gets a new entry, with its own id and start. A result
    // that comes for a known entry is written to that one.
    const isNew = !known || (status === 'running' && known.status !== 'running')
    const entry = isNew ? this.#start(check, 'cloud-check', name) : known
    entry.check = { phase, code }
    // Later events may bring null, which must not wipe out an id that is known already.
    entry.serverTranscriptId = serverTranscriptId ?? entry.serverTranscriptId
    if (status === 'failed') this.#fail(entry, 'other')
    else if (status === 'done') this.#end(entry, { status, failure: null })
    else this.#push()
  }

  stop(): void {
    this.#timer?.stop()
    this.#entries.clear()
  }

  /** A new entry replaces the old one, whose name it keeps. */
  #start(recording: Recording, leg?: Leg, name: string | null = null): Entry {
    const { clientStagingId, userId } = recording
    const key = keyOf(clientStagingId, leg)
    const now = Date.now()
    // ` Board  call ` becomes `Board call`. A name of nothing but blanks counts as none, and then
    // the old entry's name is used, or else the row's.
    const cleaned = name?.replace(/\s+/g, ' ').trim()
    const entry: Entry = {
      id: `${key}:${now}:${++this.#count}`,
      clientStagingId,
      userId,
      name: cleaned || this.#entries.get(key)?.name || (this.#needs.lookupRow(recording)?.name ?? null),
      status: 'running',
      phase: 'starting',
      isAttempted: false,
      isOfRun: false,
      sentBytes: 0,
      totalBytes: 0,
      startedAt: now,
      updatedAt: now,
      failure: null,
      serverTranscriptId: null,
      serverMediaId: null,
      ...(leg && { leg }),
    }
    // Nothing is pushed here. The callers first make their own changes to the entry and push after
    // that.
    this.#entries.set(key, entry)
    return entry
  }

  /**
   * An ended entry is never set running again but replaced, so a new attempt has a new id and
   * start.
   */
  #runningEntry(recording: Recording, leg?: Leg): Entry {
    const entry = this.#entries.get(keyOf(recording.clientStagingId, leg))
    return entry?.status === 'running' ? entry : this.#start(recording, leg)
  }

  #setBytes(entry: Entry, { sentBytes, totalBytes }: Pick<CloudSyncTransfer, 'sentBytes' | 'totalBytes'>): void {
    // Without a known total, 0 of 0 bytes would otherwise pass for finished.
    const isSent = totalBytes > 0 && sentBytes >= totalBytes
    this.#change(entry, { sentBytes, totalBytes, phase: isSent ? 'finishing' : 'media' })
  }

  #setCompressed(entry: Entry, fraction: number): void {
    // Rounded down, so 0.999 gives 99 and only a full 1 gives 100. Fractions outside 0 to 1 are
    // cut to that range.
    const compressPercent = Math.floor(Math.min(1, Math.max(0, fraction)) * 100)
    this.#change(entry, { phase: 'compressing', compressPercent })
  }

  #change(entry: Entry, changes: Partial<Entry> & Pick<Entry, 'phase'>): void {
    // Compared before the changes are written, as afterwards the phases would always be equal. The
    // entry itself changes at once in both cases; only the push may wait.
    const hasNewPhase = entry.phase !== changes.phase
    Object.assign(entry, changes, { updatedAt: Date.now() })
    if (hasNewPhase) this.#push()
    // The clock may have been set back since the last push.
    else this.#pushAt(Math.min(this.#lastPush, Date.now()) + PROGRESS_THROTTLE_MS)
  }

  #finish(entry: Entry): void {
    this.#end(entry, { status: 'done', failure: null, phase: 'finishing', sentBytes: entry.totalBytes })
  }

  #fail(entry: Entry, failure: Entry['failure']): void {
    this.#end(entry, { status: 'failed', failure })
  }

  /**
   * The new `updatedAt` is where the time to keep the entry starts.
   */
  #end(entry: Entry, changes: Partial<Entry>): void {
    Object.assign(entry, changes, { updatedAt: Date.now() })
    this.#push()
  }

  #forget({ clientStagingId }: Recording, leg: Leg): void {
    if (this.#entries.delete(keyOf(clientStagingId, leg))) this.#push()
  }

  #dropOld(): void {
    // With `>=`, an entry whose end is its own last update goes within the same millisecond, as
    // those of a run do.
    for (const [key, entry] of this.#entries) if (Date.now() >= endOf(entry)) this.#entries.delete(key)
  }

  /**
   * Tells everything, so a planned push can be cancelled without loss. The timer is cleared first,
   * or `#pushAt` would compare the next time with one that is over. At the end the next push is
   * planned for the entry that is forgotten first.
   */
  #push(): void {
    this.#timer?.stop()
    this.#timer = null
    this.#lastPush = Date.now()
    this.#dropOld()
    this.#needs.onChange()
    this.#pushAt(Math.min(...[...this.#entries.values()].map(endOf)))
  }

  /** Unless there is a push before. */
  #pushAt(time: number): void {
    // An earlier timer is enough, since its push plans the next one. Infinity means that there are
    // no entries, or only running ones.
    if (time === Infinity || (this.#timer && this.#timer.at <= time)) return
    this.#timer?.stop()
    // `unref` keeps a wait of up to a day from holding the process open. A time that has passed
    // gives a delay of 0.
    const timer = setTimeout(() => this.#push(), Math.max(0, time - Date.now())).unref()
    this.#timer = { at: time, stop: () => clearTimeout(timer) }
  }
}

/**
 * `talk` for the recording itself, `talk:video` for its screen video.
 */
function keyOf(stagingId: StagingId, leg?: Leg): string {
  return leg ? `${stagingId}:${leg}` : stagingId
}

/** When the list forgets it. */
function endOf({ status, updatedAt, isOfRun, failure }: Entry): number {
  // A running entry has no end, and as Infinity it never wins the `Math.min` in `#push`.
  if (status === 'running') return Infinity
  // Sound that is still owed is no matter of the run any more.
  if (isOfRun && failure !== 'media') return updatedAt
  return updatedAt + (status === 'failed' ? FAILED_KEEP_MS : DONE_KEEP_MS)
}

/**
 * A retry that counted as an attempt shows as `media`. `withheld` does not get here, because
 * `onVideoLegResult` removes that entry before; a null code gives `other`.
 */
function failureOfVideo(result: TransferEvents['video-leg-result'][0]): Entry['failure'] {
  if (result.outcome !== 'failed') return 'media'
  if (result.code === 'compress_failed') return 'video-compress'
  return result.code === 'cancelled' ? 'video-cancelled' : 'other'
}
