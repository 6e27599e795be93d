/*
 * Turns what a page asks for into jobs of the transcription queue. A picked file or the sample is
 * used where it lies, while a downloaded link, a spool or recorded bytes reach the queue as a job
 * file. Recordings then go through `#enqueueRecording`, which may answer with an open job instead
 * of adding one; tests go straight to `#enqueue` and are queued each time. `force` skips both the
 * search for a completed job and the search for an open one.
 */
import { statSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { basename } from 'node:path'
import type { EnqueueReply, HubTranscribeReply, HubTranscribeRequest } from '@bridge/namespaces/offline/hub'
import type * as schemas from '@bridge/schemas/transcription-jobs'
import { listOpenTranscribeJobs, type TranscribeJobRow } from '@main/database/local/transcribe-queue'
import type { Db } from '@main/database/statements'
import { parseRecord } from '@main/database/stored-json'
import { requireUserId } from '@main/session'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { removeDownload } from '@main/ytdlp/download-files'
import type { LinkDownloader } from '@main/ytdlp/downloader'
import { renameWithRetry } from '@node/rename-with-retry'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { UserId } from '@shared/ids'
import { refusal } from '@shared/results'
import type { ShellPage } from '@shell/api'
import type * as z from 'zod'
import { findCompletedJobForSourcePath } from '../queue/find-jobs'
import type { JobRequest } from '../queue/job'
import { createJobFile, removeJobFile } from '../queue/job-files'
import type { OfflineTranscribeQueue } from '../queue/queue'
import { getSamplePath } from '../sample'
import { requireSourcePath } from '../source-path'
import { type HubOptions, type HubSurface, jobOptions, PANEL_OF_SURFACE } from './options'
import type { CloudImportSpools } from './spool'

const ALREADY_TRANSCRIBED = refusal('ALREADY_TRANSCRIBED', 'This file was transcribed before.')

/** The ways in which a page has a file queued. Each job belongs to the user who was signed in when it was asked for. */
export class HubRequests {
  constructor(
    private readonly db: Db,
    private readonly queue: OfflineTranscribeQueue,
    private readonly spools: CloudImportSpools,
    private readonly downloader: Pick<LinkDownloader, 'downloadAudio'>,
  ) {}

  transcribeFile(page: ShellPage, { audioPath, ...options }: HubTranscribeRequest): HubTranscribeReply {
    const userId = requireUserId()
    const path = requireSourcePath(page, audioPath)
    const prior = options.force ? null : findCompletedJobForSourcePath(this.db, userId, path)
    // The refusal carries the earlier job, so that the page can point to it; asking again with
    // `force` gets past this check.
    return prior ? { ...ALREADY_TRANSCRIBED, prior } : this.#enqueueRecording(userId, 'pick-file', path, options)
  }

  async transcribeLink({
    url,
    downloadId,
    ...options
  }: z.infer<typeof schemas.linkRequest>): Promise<HubTranscribeReply> {
    // Read before the download, which can take long: the job stays with whoever asked, even if
    // another user signs in meanwhile.
    const userId = requireUserId()
    const { filePath, title } = await this.downloader.downloadAudio(url, { downloadId })
    const moving = createJobFile(filePath, (path) => renameWithRetry(filePath, path))
    // Runs whether or not the move worked, so a failed move leaves no download behind. The error
    // of the move still reaches the caller.
    const audioPath = await moving.finally(() => removeDownload(filePath))
    return this.#enqueueRecording(userId, 'social-media', audioPath, {
      sourceFilename: title,
      ...options,
      sourceUrl: url,
    })
  }

  async transcribeSpool({ spoolId, ...options }: z.infer<typeof schemas.spoolRequest>): Promise<HubTranscribeReply> {
    const userId = requireUserId()
    // `finish` forgets the spool at once, so a second request with the same id is rejected instead
    // of queueing the file twice.
    return this.#enqueueRecording(userId, 'cloud-import', await this.spools.finish(userId, spoolId), options)
  }

  testSample(opts: z.infer<typeof schemas.sampleTest>): EnqueueReply {
    const audioPath = getSamplePath()
    return this.#enqueue({
      userId: requireUserId(),
      audioPath,
      opts,
      sourcePanel: 'offline-tab-test',
      displayName: 'Sample',
    })
  }

  async testPickedFile(page: ShellPage, opts: z.infer<typeof schemas.fileTest>): Promise<EnqueueReply> {
    const userId = requireUserId()
    const { dialogs, windows } = getShell()
    const parent = windows.all().find((window) => window.page === page)
    const audioPath = await dialogs.showOpenDialog({ title: mainText('chooseMediaFile'), kind: 'file', parent })
    // A closed dialog is answered as a refusal, not thrown as an error.
    if (!audioPath) return refusal('CANCELLED', 'No file was chosen.')
    return this.#enqueue({ userId, audioPath, opts, sourcePanel: 'offline-tab-file', displayName: basename(audioPath) })
  }

  async testRecording({
    audioBytes,
    filenameHint,
    ...opts
  }: z.infer<typeof schemas.recordingTest>): Promise<EnqueueReply> {
    const userId = requireUserId()
    // Checked before the job file is made, so that an empty recording leaves nothing on the disk.
    if (audioBytes.length === 0) return refusal('INVALID_INPUT', FAILURE_SENTENCES.nothingRecorded)
    const audioPath = await createJobFile(filenameHint, (path) => writeFile(path, audioBytes))
    return this.#enqueue({ userId, audioPath, opts, sourcePanel: 'offline-tab-record', displayName: 'Test recording' })
  }

  #enqueueRecording(userId: UserId, surface: HubSurface, audioPath: string, options: HubOptions): HubTranscribeReply {
    // `||` lets an empty name fall back to the file's own name as well, whereas the panel below
    // falls back only when none is given.
    const sourceFilename = options.sourceFilename || basename(audioPath)
    const sourcePanel = options.sourcePanel ?? PANEL_OF_SURFACE[surface]
    const opts = { ...options, surface, sourceFilename }
    const same = options.force ? null : this.#findSame(userId, audioPath, opts)
    if (same) return same
    return { ...this.#enqueue({ userId, audioPath, opts, sourcePanel, displayName: sourceFilename }), queued: true }
  }

  /** The queue goes on after a restart. Whoever does not know that chooses the same files again. */
  #findSame(userId: UserId, audioPath: string, opts: object): HubTranscribeReply | null {
    const open = listOpenTranscribeJobs(this.db, userId)
    // Gives -1 when no open job fits, which makes `open[position]` undefined and the reply null.
    // If the second of three open jobs fits, the page gets that job's id with position 1. A job
    // that is ending does not count, since its result may never come.
    const position = open.findIndex(
      (job) =>
        job.audio_path === audioPath &&
        !this.queue.isEnding(job.job_id) &&
        optionsText(parseRecord(job.opts)) === optionsText(opts) &&
        readsFileAsItIs(job),
    )
    const job = open[position]
    return job ? { ok: true, queued: true, jobId: job.job_id, position } : null
  }

  #enqueue(job: JobRequest) {
    try {
      return { ok: true, ...this.queue.enqueue(job) } as const
    } catch (error) {
      // The method is synchronous, so the removal is only started here, and the page hears of the
      // error without waiting for it.
      void removeJobFile(job.audioPath)
      throw error
    }
  }
}

/** Without what the worker has added. */
function optionsText(opts: unknown): string | undefined {
  // Parsing both sides with the same schema also puts their keys in the same order, without which
  // equal options could give different texts.
  return JSON.stringify(jobOptions.safeParse(opts).data)
}

/** A job that runs may have read the file before it was changed. */
function readsFileAsItIs({ audio_path: path, started_at: startedAt }: TranscribeJobRow): boolean {
  // A job that has not started will read the file as it is now. For one started at 5000, a file
  // last changed at 4000 counts as the same, one changed at 6000 does not. A file that is gone
  // counts as changed at Infinity, so it never matches. The change time is used because it also
  // moves when a file's modification time is set back.
  return startedAt === null || (statSync(path, { throwIfNoEntry: false })?.ctimeMs ?? Infinity) < startedAt
}
