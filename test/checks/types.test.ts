/** Mistakes that must not compile. `npm run check` reports a line that has begun to. */
import { getLocalAudioPath } from '@main/database/local/audio-paths'
import { getSetting, setSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import type { StagingId, UserId } from '@shared/ids'
import { localIdOf } from '@shared/recordings/ids'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { expectTypeOf, test } from 'vitest'

test('ids cannot be swapped', () => {
  expectTypeOf((db: Db, userId: UserId, stagingId: StagingId, transcriptId: string) => {
    // @ts-expect-error the user comes first
    getLocalAudioPath(db, transcriptId, userId)
    // @ts-expect-error the user comes first
    getSyncRowByStagingId(db, stagingId, userId)
    // @ts-expect-error a local id has a prefix
    getSyncRowByStagingId(db, userId, localIdOf(stagingId))
  })
})

test('seconds and milliseconds do not mix', () => {
  expectTypeOf<TranscriptSegment>().not.toExtend<CloudTranscriptSegment>()
  expectTypeOf<CloudTranscriptSegment['start']>().not.toExtend<TranscriptSegment['start']>()
})

test('a setting is named and written as its table says', () => {
  expectTypeOf(() => {
    // @ts-expect-error misspelt key
    getSetting('show_locale_mode')
    // @ts-expect-error not a value of this key
    setSetting('local_recordings_ai', 'true')
  })
})
