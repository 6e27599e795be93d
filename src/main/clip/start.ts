/*
 * Serves the pages' requests to save clips, save recordings, show a saved file and find silences.
 * Saves and scans run through one `SaveMediaJobs`, which turns what they throw into a failure
 * reply and sends their progress. Because they share it, `cancel` of the clip service also reaches
 * recording saves and silence scans, and their ids must differ while they run. A clip goes to a
 * path that the page sends and that must have been granted to it; a recording goes where the
 * dialog of `saveRecording` says.
 */
import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { type ClipRequest, clip } from '@bridge/namespaces/clip'
import { offlineMedia } from '@bridge/namespaces/offline/media'
import { savedRecordings } from '@bridge/namespaces/recording'
import * as schemas from '@bridge/schemas/clip'
import { id } from '@bridge/schemas/common'
import { mediaReference } from '@bridge/schemas/editing'
import { saveRequest } from '@bridge/schemas/recording'
import { getDatabase } from '@main/database/connection'
import { parseGrantedPath } from '@main/files/granted-paths'
import { withTemporaryFolder } from '@main/files/temporary'
import { combineStops, type Service } from '@main/lifecycle'
import { getSilences } from '@main/offline/editing/media/silences'
import { findReferencedMedia } from '@main/offline/recordings/audio/find-media'
import { serve } from '@main/serve'
import { requireUserId } from '@main/session'
import { getShell } from '@main/shell'
import { refusal } from '@shared/results'
import type { ShellPage } from '@shell/api'
import * as z from 'zod'
import { cutRange, validateClip } from './cut-clip'
import { SaveMediaError } from './error'
import { type SaveMediaJob, SaveMediaJobs } from './jobs'
import { saveRecording } from './save-recording'
import { downloadRemoteMedia, resolveLocalClipSource } from './sources'

export function startClips(): Service {
  const jobs = new SaveMediaJobs()
  /** The files that were saved in this run. Pages know them by their ids alone. */
  const savedPaths = new Map<string, string>()

  const stopServing = combineStops(
    serve(clip, {
      save: {
        args: [schemas.clipRequest],
        // `saveClip` is async, so even its first checks fail as a rejection, which the job turns
        // into a reply.
        run: (page, request) => jobs.run(page, request.jobId, (job) => saveClip(page, request, job)),
        refuse: () => refusal('bad_input', 'The clip start and end must be numbers, and the start cannot be negative.'),
      },
      cancel: { args: [z.string()], run: (_, jobId) => jobs.cancel(jobId) },
    }),
    serve(savedRecordings, {
      save: {
        args: [saveRequest],
        // Without an id from the page a random one is made up, which the page can learn only from
        // the progress messages.
        run: (page, { jobId = randomUUID(), ...request }) =>
          jobs.run(page, jobId, async (job) => {
            // The database and the user are looked up when the job runs, not when the service
            // starts.
            const path = await saveRecording(getDatabase(), requireUserId(), request, job)
            const savedId = randomUUID()
            // Reached only after the save has succeeded, so a failed or cancelled one leaves no
            // entry.
            savedPaths.set(savedId, path)
            // The page gets the bare name and an id in place of the full path, and hands the id
            // back to `showSaved`.
            return { ok: true, fileName: basename(path), sizeBytes: (await stat(path)).size, savedId }
          }),
        refuse: () => refusal('bad_input', 'The recording to save is not known.'),
      },
      showSaved: {
        args: [z.string().catch('')],
        async run(_, savedId) {
          // An id that is not in the map opens nothing and answers false.
          const path = savedPaths.get(savedId)
          if (path) await getShell().outside.showItemInFolder(path)
          return path !== undefined
        },
      },
    }),
    serve(offlineMedia, {
      silenceMap: {
        args: [mediaReference, id],
        run: (page, reference, jobId) =>
          jobs.run(page, jobId, async ({ signal, report }) => {
            const media = findReferencedMedia(getDatabase(), requireUserId(), reference)
            // Thrown inside the job, so the page gets a `no_source` reply and not a rejected call.
            if (!media) throw new SaveMediaError('no_source', 'The recording file is not on this computer.')
            const onProgress = (percent: number) => report('scan', percent)
            return { ok: true, silences: await getSilences(media, { signal, onProgress }) }
          }),
      },
    }),
  )
  return {
    async stop() {
      // Serving ends first: `jobs.stop` aborts and awaits the jobs it finds at that moment, and
      // would miss one that began later.
      stopServing()
      await jobs.stop()
    },
  }
}

async function saveClip(
  page: ShellPage,
  request: ClipRequest,
  { signal, report }: SaveMediaJob,
): Promise<{ ok: true }> {
  // The range and the extension are checked before the path, the session or any file is looked at.
  const range = validateClip(request)
  // The path is text from the page, so it counts only if this same page was granted it for
  // writing.
  const outputPath = parseGrantedPath(page, request.outputPath, 'write')
  if (!outputPath) throw new SaveMediaError('bad_input', 'This path was not chosen in a save dialog.')
  const output = { mode: request.mode, outputPath }
  const cutting = { signal, onProgress: (percent: number) => report('cut', percent) }

  const { source } = request
  const userId = requireUserId()
  if (source.kind === 'remote') {
    await withTemporaryFolder(async (folder) => {
      const onProgress = (percent: number) => report('download', percent)
      // The download is awaited before the cut begins, and both stay inside the callback because
      // the folder holds the input.
      await cutRange(await downloadRemoteMedia(source.url, folder, { signal, onProgress }), range, output, cutting)
    })
  } else {
    const input = resolveLocalClipSource(getDatabase(), userId, source)
    if (!input) throw new SaveMediaError('no_source', 'The recording file is not on this computer.')
    await cutRange(input, range, output, cutting)
  }
  return { ok: true }
}
