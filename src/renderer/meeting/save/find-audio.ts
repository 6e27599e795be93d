import { desktop, isUnserved } from '@renderer/lib/desktop'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { getBackupAudio, getBackupAudioBySessionId } from '@renderer/lib/recovery/backups/find'
import { captureAudioRecoveryFault } from '@renderer/lib/reports/recording'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { recoveryKeyOf, type SavePipelineInput } from './input'
import { LOG_TAG } from './log'

export interface FoundAudio {
  blob: Blob
  layer: 'input' | 'recorder' | 'explicit_backup_id' | 'idb_session_scan' | 'disk_wav_probe'
}

/** Asks one place after the other. One that cannot be read is a fault, never proof that there is no sound. */
export async function findAudio(
  input: SavePipelineInput,
  backupId: string | null,
): Promise<{ audio: FoundAudio | null; hasFault: boolean }> {
  const key = recoveryKeyOf(input)
  const layers: [FoundAudio['layer'], () => Promise<Blob | null | undefined>][] = [
    ['input', async () => input.audioBlob],
    // The retry of an old save must not stop the meeting that is being recorded now.
    ['recorder', async () => (recordingManager.getSessionId() === key ? recordingManager.stopAndGetBlob() : null)],
    ['explicit_backup_id', async () => (backupId ? getBackupAudio(backupId) : null)],
    ['idb_session_scan', async () => (await getBackupAudioBySessionId(key, getCurrentUserId()))?.blob],
    ['disk_wav_probe', () => readWav(key)],
  ]
  let hasFault = false
  for (const [layer, read] of layers) {
    try {
      const blob = await read()
      if (holdsSound(blob)) return { audio: { blob, layer }, hasFault }
    } catch (error) {
      hasFault = true
      const kind = isUnserved(error) ? 'unavailable' : 'threw'
      console.warn(`${LOG_TAG} backup layer ${layer} ${kind}:`, error)
      captureAudioRecoveryFault(`backup layer ${layer} ${kind}`, 'backup-lookup', { layer, kind, sessionId: key })
    }
  }
  return { audio: null, hasFault }
}

/** A recorder that failed hands over an empty file, which must not win over a whole backup. */
export function holdsSound(blob: Blob | null | undefined): blob is Blob {
  return Boolean(blob && blob.size > (blob.type === 'audio/wav' ? WAV_HEADER_BYTES : 0))
}

export async function readWav(sessionId: string): Promise<Blob | null> {
  const bytes = await desktop.audio.recoverForSession(sessionId)
  return bytes && new Blob([bytes], { type: 'audio/wav' })
}
