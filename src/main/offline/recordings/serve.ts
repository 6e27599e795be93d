import { offlineEnrichment } from '@bridge/namespaces/offline/enrichment'
import { localRecordings } from '@bridge/namespaces/offline/queue'
import { stagingId } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/local-recordings'
import { isCloudReachable } from '@main/cloud/reachability'
import { forUser } from '@main/database/for-user'
import { getLocalEnrichment } from '@main/database/local/enrichment'
import { listLocalAndPendingSync, listLocalOnly } from '@main/database/sync/pending-sync'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import type { Emitter } from '@shared/events'
import * as z from 'zod'
import { ITEM_CHANGE_REQUIRED, setLocalActionItem } from './action-items'
import { describeLocalAudio } from './audio/protocol'
import { readLocalRecording } from './detail'
import type { LocalRecordingEvents } from './events'
import { BY_STAGING_ID, forRecording, forRecordingHere } from './for-recording'
import { listArrivedRecordings } from './here'
import { renameLocalRecording, TITLE_REQUIRED } from './rename'
import { LABEL_REQUIRED, LINES_REQUIRED, setSegmentSpeaker, setSpeakerName } from './speaker-edits'
import { listStrandedRecordings } from './stranded'
import type { TitleIndex } from './title-index'

export function serveLocalRecordings(titles: TitleIndex, events: Emitter<LocalRecordingEvents>): void {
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
        forRecording((_db, row, request) => setSegmentSpeaker(row, request)),
        'WRITE_FAILED',
      ),
      refuse: () => LINES_REQUIRED,
    },
    setLocalActionItem: {
      args: [schemas.actionItemChange],
      run: okReply(forRecording(setLocalActionItem), 'WRITE_FAILED'),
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
