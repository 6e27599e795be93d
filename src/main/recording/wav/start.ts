/*
 * Serves the WAV backups to the pages in two groups of calls: one for the writer that the calling
 * page has open, one for the files on disk. Both groups share a single `WavBackups`, which is how
 * the file calls learn what is being written. The schemas here check only the form of the
 * arguments; whether a path or session may be touched is decided by `StoredBackups` and
 * `requireOwnWav`.
 */
import { wavFiles, wavWriter } from '@bridge/namespaces/wav-backups'
import { count, id } from '@bridge/schemas/common'
import { getOwnFolder } from '@main/files/own-folders'
import { successReply } from '@main/replies'
import { serve } from '@main/serve'
import * as z from 'zod'
import { WavBackups } from '../wav-backups'
import { clearDiscardPending, markDiscardPending } from './files'
import { recordOwnerAndMeeting } from './ownership'
import { requireOwnWav, StoredBackups } from './stored-backups'

const MAX_SAMPLE_RATE = 384_000

/** Anything else is refused like a path or id that leads nowhere. */
const text = z.string().catch('')
/**
 * A call without an offset reads from the first byte.
 */
const offset = count.default(0)

export function startWavBackups(): WavBackups {
  const backups = new WavBackups(getOwnFolder('recordings'))
  serveWriter(backups)
  serveFiles(new StoredBackups(backups))
  return backups
}

function serveWriter(backups: WavBackups): void {
  serve(wavWriter, {
    startWriter: {
      args: [id, z.int().positive().max(MAX_SAMPLE_RATE)],
      run(page, sessionId, sampleRate) {
        // Comes first, so that a start that throws records no owner and no meeting link.
        const filePath = backups.start(page, sessionId, sampleRate)
        recordOwnerAndMeeting(sessionId)
        return { filePath }
      },
    },
    writeChunk: { args: [z.instanceof(Uint8Array)], run: (page, pcm) => backups.append(page, pcm) },
    finalizeWriter: (page) => backups.finalize(page),
    getBackupStatus(page) {
      // The writer is looked up by the calling page, so a page learns nothing here about another
      // window's recording.
      const writer = backups.writerOf(page)
      return writer
        ? { isOpen: true, filePath: writer.getFilePath(), sizeBytes: writer.getSizeBytes() }
        : { isOpen: false }
    },
  })
}

function serveFiles(stored: StoredBackups): void {
  serve(wavFiles, {
    scanOrphans: () => stored.scan(),
    recoverForSession: { args: [text, offset], run: (_, sessionId, from) => stored.readOfSession(sessionId, from) },
    getOrphanWav: { args: [text, offset], run: (_, path, from) => stored.read(path, from) },
    repairOrphanWav: {
      args: [id],
      run: (_, path) => stored.repair(path),
      // Has the same shape as a failed repair, so that the page can read `ok` and `reason` either
      // way.
      refuse: () => ({ ok: false, reason: 'invalid' }),
    },
    discardOrphan: { args: [text], run: (_, path) => stored.discard(path) },
    discardBySession: {
      args: [text],
      // A count of 0 can mean that nothing was there or that the discard was not allowed.
      run: async (page, sessionId) => ({ deleted: await stored.discardSession(page, sessionId) }),
    },
    cleanupCompletedWav: {
      args: [id],
      run: (_, sessionId) => stored.cleanUpCompleted(sessionId),
      refuse: () => ({ deleted: false, reason: 'invalid_session_id' }),
    },
    markDiscardPending: { args: [text], run: successReply((_, path) => markDiscardPending(requireOwnWav(path))) },
    clearDiscardPending: { args: [text], run: successReply((_, path) => clearDiscardPending(requireOwnWav(path))) },
  })
}
