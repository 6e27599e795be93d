/*
 * Registers the handlers for two bridge namespaces: local recordings and their enrichment.
 * Wrappers such as `forUser` and `forRecording` hand each handler the database and the user or row
 * it works on, and `okReply` names the code for a failure. Edits of titles and speakers go through
 * the staging file, whose lock keeps them in order, while action items are changed in the
 * database.
 */
import { offlineEnrichment } from '@bridge/namespaces/offline/enrichment'
import { localRecordings, type OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { stagingId } from '@bridge/schemas/common'
import type { actionItemChange } from '@bridge/schemas/local-recordings'
import * as schemas from '@bridge/schemas/local-recordings'
import { isCloudReachable } from '@main/cloud/reachability'
import { forUser } from '@main/database/for-user'
import { updateLocalActionItem } from '@main/database/local/action-items'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { updateMeetingSession } from '@main/database/meetings/meeting-sessions'
import type { Db } from '@main/database/statements'
import { listLocalAndPendingSync, listLocalOnly } from '@main/database/sync/pending-sync'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { createLogger } from '@node/log'
import type { Emitter } from '@shared/events'
import type { StagingId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import { refusal } from '@shared/results'
import * as z from 'zod'
import { describeLocalAudio } from './audio/protocol'
import type { BusyRecordings } from './busy'
import { emitLocalRecordingsChanged } from './changes'
import { readLocalRecording, shownSpeakerNames } from './detail'
import type { LocalRecordingEvents } from './events'
import { BY_STAGING_ID, forRecording, forRecordingHere } from './for-recording'
import { listArrivedRecordings, type RecordingHere } from './here'
import { cleanLocalTitle } from './names'
import { LABEL_REQUIRED, LINES_REQUIRED, setSegmentSpeaker, setSpeakerName } from './speaker-edits'
import { changeStagingFile, readStagingFile } from './staging-file'
import { listStrandedRecordings } from './stranded'
import type { TitleIndex } from './title-index'

const ITEM_CHANGE_REQUIRED = refusal(
  'INVALID_INPUT',
  'clientStagingId, key, action and one of done, owner or due are required',
)

const log = createLogger('rename-local-row')

const TITLE_REQUIRED = refusal('INVALID_INPUT', 'clientStagingId and a title are required')

/**
 * The three arguments have to be the instances the rest of the process uses: `busy` tells whether
 * a redo is about to replace the lines, and a new speaker name is announced on `events`.
 */
export function serveLocalRecordings(
  titles: TitleIndex,
  events: Emitter<LocalRecordingEvents>,
  busy: BusyRecordings,
): void {
  // `listAllForUser` may read up to five changed transcripts before it answers, because
  // `withNames` waits for those; further ones follow in the background. `listLocalOnly` falls back
  // to an empty list where its neighbours reply with a failure code.
  serve(localRecordings, {
    listAllForUser: okReply(
      forUser(async (db, userId) => ({
        rows: await titles.withNames(userId, listLocalAndPendingSync(db, userId)),
        online: isCloudReachable(),
      })),
      'QUERY_FAILED',
    ),
    listLocalOnly: valueOr([], forUser(listLocalOnly)),
    listStrandedStaging: okReply(
      forUser((db, userId) => ({ rows: listStrandedRecordings(db, userId) })),
      'QUERY_FAILED',
    ),
    listArrived: okReply(
      forUser(async (db, userId) => ({ recordings: await listArrivedRecordings(db, userId) })),
      'QUERY_FAILED',
    ),
    readStagingJson: { ...BY_STAGING_ID, run: okReply(forUser(readLocalRecording), 'READ_FAILED') },
    getAudioPath: { ...BY_STAGING_ID, run: okReply(forRecordingHere(describeLocalAudio), 'READ_FAILED') },
    renameLocalRow: {
      args: [schemas.rename],
      run: okReply(forRecording(renameLocalRecording), 'WRITE_FAILED'),
      // The same refusal comes from `renameLocalRecording` when a title has the right shape but
      // nothing is left of it after cleaning.
      refuse: () => TITLE_REQUIRED,
    },
    setSpeakerName: {
      args: [stagingId, schemas.speakerLabel, z.string()],
      run: okReply(
        forRecording((_db, row, _id, label, name) => setSpeakerName(events, row, label, name)),
        'WRITE_FAILED',
      ),
      refuse: () => LABEL_REQUIRED,
    },
    setSegmentSpeaker: {
      args: [schemas.segmentSpeakerChange],
      run: okReply(
        forRecording((_db, row, request) => setSegmentSpeaker(busy, row, request)),
        'WRITE_FAILED',
      ),
      // This covers only the shape of the request. Lines that no longer read as the page saw them
      // are refused by `setSegmentSpeaker` with `LINES_CHANGED`.
      refuse: () => LINES_REQUIRED,
    },
    setLocalActionItem: {
      args: [schemas.actionItemChange],
      // Also of a summary that is still on its way to the account.
      run: okReply(forRecordingHere(setLocalActionItem), 'WRITE_FAILED'),
      refuse: () => ITEM_CHANGE_REQUIRED,
    },
  })
  serve(offlineEnrichment, {
    get: {
      ...BY_STAGING_ID,
      run: okReply(
        forRecordingHere((db, row) => ({ row: getLocalEnrichment(db, row.client_staging_id) })),
        'QUERY_FAILED',
      ),
    },
  })
}

/**
 * The item is found by `key`, and `action` is the text the caller believes it has, so an edit
 * based on an outdated list is refused instead of landing on another item.
 */
async function setLocalActionItem(
  db: Db,
  row: RecordingHere,
  { key, action, done, owner, due }: z.infer<typeof actionItemChange>,
) {
  const stagingId = row.client_staging_id
  // The summary calls speakers by their letters, so the names from the transcript go along with
  // the update. A transcript that cannot be read throws here, before the database is touched.
  const names = shownSpeakerNames(await readStagingFile(row.staging_json_path, stagingId), false)
  const patch = { done, owner, due }
  const result = updateLocalActionItem(db, { stagingId, key, expectedAction: action, patch, names })
  if (result.ok) return { item: result.item }
  // Any failure other than `NOT_FOUND` is reported as changed items, which asks the caller to read
  // the list again.
  return result.code === 'NOT_FOUND'
    ? refusal('NOT_FOUND', 'This recording has no summary action items')
    : refusal('ITEMS_CHANGED', 'The action items changed; read them again')
}

async function renameLocalRecording(
  db: Db,
  row: OfflineSyncRow,
  request: { clientStagingId: StagingId; title: string },
) {
  const title = cleanLocalTitle(request.title)
  if (!title) return TITLE_REQUIRED
  // A missing file throws here, so neither the session nor the listeners hear of a title that was
  // not stored.
  await changeStagingFile(row.staging_json_path, row.client_staging_id, (file) => ({ ...file, title }))
  try {
    // The title already stands in the staging file, and writing that file also announces it to the
    // title index. A failure here therefore does not undo the rename.
    updateMeetingSession(db, localStagingIdOf(row.client_staging_id), { title })
  } catch (error) {
    log.warn('meeting_sessions title not updated:', error)
  }
  emitLocalRecordingsChanged()
  return { title }
}
