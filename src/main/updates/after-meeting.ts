import { MINUTE } from '@shared/time/durations'

export const UPDATE_RECHECK_AFTER_MS = 30 * MINUTE
/** Later than this the person is at something else, and an offer would come out of nowhere. */
export const POST_MEETING_DOWNLOAD_WINDOW_MS = 10 * MINUTE

interface AfterMeetingDependencies {
  getDownloadedVersion(): string | null
  isBusy(): boolean
  /** Whether a file is being transcribed here. A restart would have it begin again. */
  isTranscribingFile(): boolean
  getLastCheckAt(): number | null
  checkForUpdates(): void
  install(): boolean
  offer(version: string): void
  withdraw(): void
  now(): number
}

/** Offers a downloaded update at the one moment when a restart costs nothing: right after a meeting was saved. */
export function createUpdateAfterMeeting(outside: AfterMeetingDependencies) {
  let laterVersion: string | null = null
  let offeredVersion: string | null = null
  let checkStartedAt: number | null = null

  function tryToOffer(): void {
    const version = outside.getDownloadedVersion()
    if (!version || version === laterVersion || version === offeredVersion) return
    if (outside.isBusy() || outside.isTranscribingFile()) return
    offeredVersion = version
    checkStartedAt = null
    outside.offer(version)
  }

  return {
    onMeetingSaved(): void {
      if (outside.isBusy()) return
      const lastCheckAt = outside.getLastCheckAt()
      if (lastCheckAt === null || outside.now() - lastCheckAt > UPDATE_RECHECK_AFTER_MS) {
        checkStartedAt = outside.now()
        outside.checkForUpdates()
      }
      tryToOffer()
    },

    onUpdateDownloaded(): void {
      if (checkStartedAt === null) return
      if (outside.now() - checkStartedAt > POST_MEETING_DOWNLOAD_WINDOW_MS) checkStartedAt = null
      else tryToOffer()
    },

    onBusy(): void {
      checkStartedAt = null
      if (offeredVersion === null) return
      offeredVersion = null
      outside.withdraw()
    },

    restart(): { installed: boolean; reason?: 'busy' | 'not-downloaded' } {
      offeredVersion = null
      if (outside.isBusy()) {
        outside.withdraw()
        return { installed: false, reason: 'busy' }
      }
      return outside.install() ? { installed: true } : { installed: false, reason: 'not-downloaded' }
    },

    later(version: string): void {
      laterVersion = version
      offeredVersion = null
    },
  }
}
