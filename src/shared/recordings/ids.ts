import { asStagingId, type StagingId } from '../ids'

/**
 * A recording made on this computer is known by its staging id. Lists and addresses write it as `local:<id>`;
 * notes and meeting rows write `local-staging:<id>`. Both mean the same recording, and neither goes to the cloud.
 */
export const LOCAL_ID_PREFIX = 'local:'
export const LOCAL_STAGING_ID_PREFIX = 'local-staging:'

export function isLocalOnlyTranscriptId(id: string | null | undefined): boolean {
  return typeof id === 'string' && (id.startsWith(LOCAL_ID_PREFIX) || id.startsWith(LOCAL_STAGING_ID_PREFIX))
}

/** The staging id inside a local id of either form; null for a cloud id or a bare prefix. */
export function stagingIdOf(id: string | null | undefined): StagingId | null {
  if (!id || !isLocalOnlyTranscriptId(id)) return null
  return asStagingId(id.slice(id.indexOf(':') + 1)) || null
}

/** Whether two ids name one recording: one on this computer has two forms. */
export function isSameRecording(a: string | null | undefined, b: string): boolean {
  return a === b || (stagingIdOf(b) !== null && stagingIdOf(a) === stagingIdOf(b))
}

export function localIdOf(stagingId: StagingId): string {
  return LOCAL_ID_PREFIX + stagingId
}

export function localStagingIdOf(stagingId: StagingId): string {
  return LOCAL_STAGING_ID_PREFIX + stagingId
}

/** Both forms, for cached reads and rows that may be keyed by either. */
export function localIdsOf(stagingId: StagingId): [string, string] {
  return [localIdOf(stagingId), localStagingIdOf(stagingId)]
}
