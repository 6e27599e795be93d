import type { PersistReply } from '@bridge/namespaces/offline/streaming'
import { formatDate } from '@renderer/lib/dates'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { asStagingId } from '@shared/ids'
import { localIdOf } from '@shared/recordings/ids'
import { LOG_TAG } from './log-tag'
import { type OfflineRecordingManager, offlineRecordingManager } from './manager'
import type { LocalStopResult } from './recording'
import { deviceRecordingWords } from './words'

const REASONS = {
  EMPTY_AUDIO: 'recordLocalEmpty',
  NO_SEGMENTS: 'recordLocalNoWords',
  NO_USER: 'recordLocalSignedOut',
} as const

/** The button and the shortcut may both ask for the same stop. */
const saves = new WeakMap<LocalStopResult, Promise<string | null>>()

function shouldCleanupCompletedWavAfterPersist({ ok, enqueued, hasAudio }: PersistReply): boolean {
  return ok && enqueued && hasAudio
}

/**
 * The one way to stop a Live recording on this computer; a meeting is saved by its own pipeline. Returns the
 * recording's id in the library, or null when it is not there. Never rejects: a failure is told in a toast.
 */
export async function stopLocalLive(
  title?: string,
  manager: Pick<OfflineRecordingManager, 'stop'> = offlineRecordingManager,
): Promise<string | null> {
  try {
    const result = await manager.stop()
    if (!result) return null
    const saving = saves.get(result) ?? save(result, title?.trim() || defaultTitle())
    saves.set(result, saving)
    return await saving
  } catch (error) {
    console.error(`${LOG_TAG} stop failed:`, error)
    const { t } = getT(deviceRecordingWords)
    notify('error', t('recordLocalNotSaved'), { body: t('recordLocalStopFailed') })
    return null
  }
}

async function save(result: LocalStopResult, title: string): Promise<string | null> {
  const { sessionId } = result
  const reply = await persist(result, title).catch(logFailure(`${LOG_TAG} could not save the recording:`))
  if (reply?.ok && !reply.code) {
    if (shouldCleanupCompletedWavAfterPersist(reply)) {
      await desktop.audio
        .cleanupCompletedWav(sessionId)
        .catch(logFailure(`${LOG_TAG} could not delete the WAV backup:`))
    }
    return localIdOf(asStagingId(sessionId))
  }

  const { t } = getT(deviceRecordingWords)
  if (reply?.code && reply.code !== 'WRITE_FAILED') {
    notify('warning', t('recordLocalNotSaved'), { body: t(REASONS[reply.code]) })
  } else {
    // On a full disk the backup may be cut short too, and the only whole copy is the one in this page.
    notify('error', t('recordLocalNotSaved'), {
      body: t('recordLocalSaveFailed'),
      duration: Number.POSITIVE_INFINITY,
      action: { label: t('recordLocalSaveAgain'), onClick: () => void save(result, title) },
    })
  }
  return null
}

async function persist(
  { audioBlob, durationSec, ...recording }: LocalStopResult,
  title: string,
): Promise<PersistReply> {
  return desktop.offline.streaming.persist({
    ...recording,
    ...(audioBlob
      ? { audioBytes: new Uint8Array(await audioBlob.arrayBuffer()), audioMimeType: audioBlob.type }
      : { useWavBackup: true }),
    durationSeconds: durationSec,
    surface: 'live-record',
    title,
  })
}

function defaultTitle(): string {
  const { t, locale } = getT(deviceRecordingWords)
  return t('recordLocalDefaultTitle', { date: formatDate(Date.now(), 'full', locale) })
}
