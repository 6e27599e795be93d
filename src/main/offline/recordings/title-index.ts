import { setTimeout } from 'node:timers/promises'
import type { LocalRecordingRow, OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { runInBackground } from '@main/background'
import { getLocalTitle, listStoredNames, type StoredNames, saveLocalTitle } from '@main/database/local/titles'
import type { Db } from '@main/database/statements'
import { getRecordingOwnerId } from '@main/database/sync/pending-sync'
import type { StagingId, UserId } from '@shared/ids'
import { parseJson } from '@shared/json'
import { nameSpeakersInText, readSpeakerNames } from '@shared/speakers/names'
import { namesOfWhoSpeaks } from '@shared/speakers/segment-speakers'
import { emitLocalRecordingsChanged, type WrittenStagingFile } from './changes'
import { shownSpeakerNames } from './detail'
import { fileByRules } from './file-by-rules'
import { readFileVersion } from './file-version'
import { cleanLocalTitle, cleanSuggestedName } from './names'
import { readStagingFile } from './staging-file'
import { withStagingLock } from './staging-lock'

/** An hour's transcript takes about 5 ms to parse. */
const MAX_FILES_READ_FOR_A_LIST = 5
/** Each as long as the reading took. */
const RESTS_PER_FILE = 3

type Names = Pick<LocalRecordingRow, 'title' | 'speakerNames' | 'attendeeNames' | 'suggestedName' | 'oneLinerSummary'>

/**
 * Gives lists their names from the database. Every write of a transcript stores them there, so a file is only read
 * when it was changed some other way: by a restored backup, say, or just before a crash.
 */
export class TitleIndex {
  readonly #waiting = new Map<StagingId, OfflineSyncRow>()
  #isStopped = false

  constructor(private readonly getDb: () => Db) {}

  store({ stagingId, file, version }: WrittenStagingFile): void {
    if (!version || this.#isStopped) return
    const db = this.getDb()
    const earlierName = getLocalTitle(db, stagingId) ?? ''
    // One whose file is damaged is still known by its name.
    const name = cleanLocalTitle(file ? file.title : earlierName)
    const names = file ? shownSpeakerNames(file, false) : {}
    saveLocalTitle(db, stagingId, name, version, {
      speakers: toLines(file && namesOfWhoSpeaks(file.segments, names)),
      attendees: toLines(file?.attendees),
      names,
    })
    // A new recording has no owner yet: the ledger files it.
    const userId = name && name !== earlierName ? getRecordingOwnerId(db, stagingId) : null
    if (name && userId) fileByRules(db, userId, stagingId, { name, earlierName })
  }

  /**
   * Of many outdated titles only the first few are read at once. The rest follow, and then the lists are told. So do the
   * people of recordings from before this index had them: no list waits for those.
   */
  async withNames(userId: UserId, rows: OfflineSyncRow[]): Promise<(OfflineSyncRow & Names)[]> {
    const versions = await Promise.all(rows.map((row) => readFileVersion(row.staging_json_path)))
    let names = this.#readNames(userId)
    const outdated = rows.filter(
      (row, index) => versions[index] && versions[index] !== names.get(row.client_staging_id)?.fileVersion,
    )
    if (outdated.length > 0) {
      for (const row of outdated.splice(0, MAX_FILES_READ_FOR_A_LIST)) await this.#readStagingTitle(row)
      names = this.#readNames(userId)
    }
    const unread = rows.filter(
      (row, index) => versions[index] && names.get(row.client_staging_id)?.namesByLabel === null,
    )
    this.#readLater([...outdated, ...unread])
    return rows.map((row) => Object.assign(row, cleanNames(names.get(row.client_staging_id))))
  }

  stop(): void {
    this.#isStopped = true
    this.#waiting.clear()
  }

  #readNames(userId: UserId): Map<StagingId, StoredNames> {
    return new Map(listStoredNames(this.getDb(), userId).map((names) => [names.stagingId, names]))
  }

  #readLater(rows: OfflineSyncRow[]): void {
    const isRunning = this.#waiting.size > 0
    for (const row of rows) this.#waiting.set(row.client_staging_id, row)
    if (isRunning || rows.length === 0) return
    runInBackground('[local-recordings] reading titles', async () => {
      try {
        for (const row of this.#waiting.values()) {
          const began = performance.now()
          await this.#readStagingTitle(row)
          // There may be thousands, and a meeting may be under way.
          await setTimeout(RESTS_PER_FILE * (performance.now() - began))
        }
      } finally {
        this.#waiting.clear()
      }
      if (!this.#isStopped) emitLocalRecordingsChanged()
    })
  }

  /** Under the lock, so that the title of a recording that was just deleted is not stored again. */
  #readStagingTitle({ staging_json_path: path, client_staging_id: stagingId }: OfflineSyncRow): Promise<void> {
    return withStagingLock(stagingId, async () => {
      const version = await readFileVersion(path)
      const file = await readStagingFile(path, stagingId).catch(() => null)
      this.store({ stagingId, file, version })
    })
  }
}

/** The texts come from a file, where a field can hold anything. */
function toLines(texts: unknown): string {
  const names: unknown[] = Array.isArray(texts) ? texts : []
  return names.flatMap((name) => (typeof name === 'string' ? name.replace(/\s+/g, ' ') : [])).join('\n')
}

function cleanNames(names: StoredNames | undefined): Names {
  return {
    title: names?.title ?? null,
    speakerNames: names?.speakers?.split('\n').filter(Boolean) ?? [],
    attendeeNames: names?.attendees?.split('\n').filter(Boolean) ?? [],
    suggestedName: cleanSuggestedName(names?.suggestedName),
    oneLinerSummary: cleanSuggestedName(
      nameSpeakersInText(names?.oneLinerSummary, readSpeakerNames(parseJson(names?.namesByLabel))),
    ),
  }
}
