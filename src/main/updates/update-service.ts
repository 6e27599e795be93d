import { type UpdateCheckResult, update } from '@bridge/namespaces/update'
import { runInBackground } from '@main/background'
import type { Stop } from '@main/lifecycle'
import { getNotesPanelWindow } from '@main/overlays/notes-panel'
import { relaunch } from '@main/quit'
import { getFinalizingState, isBusy, onRecordingActivityChanged } from '@main/recording/is-recording'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import { broadcast, safeSend } from '@main/window/push'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { HOUR, SECOND } from '@shared/time/durations'
import type { ShellWindow } from '@shell/api'
import * as z from 'zod'
import { createUpdateAfterMeeting } from './after-meeting'
import { announceUpdates } from './announce'
import { showUpdateWaitsDialog } from './dialogs'
import type { OtherCopyGuard } from './other-copy'
import type { Updater } from './updater'

const log = createLogger('AutoUpdater')

const FIRST_CHECK_MS = 15 * SECOND
const CHECK_INTERVAL_MS = 4 * HOUR

/** Decides when the updater checks and when it installs: at quit or on request, and never during a meeting. */
export class UpdateService {
  readonly #afterMeeting = createUpdateAfterMeeting({
    getDownloadedVersion: () => this.downloadedVersion,
    getLastCheckAt: () => this.updater.lastCheckAt,
    checkForUpdates: () => void this.#checkInBackground(),
    install: () => this.installAndRestart(),
    offer: (version) => safeSend(updateOfferWindow(), update.onOfferAfterMeeting, { version }),
    withdraw: () => broadcast(update.onOfferAfterMeetingWithdrawn),
    isBusy,
    isTranscribingFile: () => this.isTranscribingFile(),
    now: Date.now,
  })

  constructor(
    private readonly updater: Updater,
    private readonly otherCopy: OtherCopyGuard,
    private readonly isTranscribingFile: () => boolean,
  ) {}

  get downloadedVersion(): string | null {
    return this.updater.downloadedVersion
  }

  /** The returned stop installs a downloaded update. */
  start(): Stop {
    announceUpdates(this.updater)
    this.updater.on('downloaded', this.#afterMeeting.onUpdateDownloaded)
    serve(update, {
      getState: () => ({ supported: true, downloadedVersion: this.downloadedVersion }),
      check: () => this.checkManually(),
      install: () => this.#installForPage(),
      restartAfterMeeting: this.#afterMeeting.restart,
      laterAfterMeeting: { args: [z.string()], run: (_, version) => this.#afterMeeting.later(version) },
    })

    const stopFollowing = this.#followMeetings()
    const check = () => void this.#checkInBackground()
    const timers = [setTimeout(check, FIRST_CHECK_MS).unref(), setInterval(check, CHECK_INTERVAL_MS).unref()]
    return () => {
      stopFollowing()
      timers.forEach(clearTimeout)
      if (!this.otherCopy.hasRefused) this.updater.install()
    }
  }

  async checkManually(): Promise<UpdateCheckResult> {
    if (await this.otherCopy.updateBlockedByOtherCopy({ fromTray: true })) {
      return { updateAvailable: false, error: mainText('updateOtherCopyMessage'), otherCopy: true }
    }
    try {
      const version = await this.updater.check()
      return version ? { updateAvailable: version !== getShell().app.version, version } : { updateAvailable: false }
    } catch (error) {
      log.warn('Manual check failed:', errorMessage(error))
      return { updateAvailable: false, error: errorMessage(error) }
    }
  }

  /** True when the application now quits into the new version. */
  installAndRestart(): boolean {
    if (isBusy() || !this.updater.install()) return false
    // The page that asked gets its reply first.
    setImmediate(() => relaunch())
    return true
  }

  /** The pages' Restart buttons are there during a meeting too, and must not seem dead. */
  #installForPage(): boolean {
    if (isBusy() && this.downloadedVersion) runInBackground('[AutoUpdater] The notice to wait', showUpdateWaitsDialog)
    return this.installAndRestart()
  }

  /** A meeting needs the network and the disk for itself. Its end brings the check that was left out. */
  async #checkInBackground(): Promise<void> {
    if (isBusy() || (await this.otherCopy.updateBlockedByOtherCopy({ fromTray: false }))) return
    await this.updater.check().catch((error: unknown) => {
      log.warn('Background check failed:', errorMessage(error))
    })
  }

  #followMeetings(): () => void {
    let wasSaving = false
    return onRecordingActivityChanged(() => {
      if (isBusy()) this.#afterMeeting.onBusy()
      else if (wasSaving) this.#afterMeeting.onMeetingSaved()
      wasSaving = getFinalizingState().active
    })
  }
}

/** Where the person is most likely to look after a meeting. */
function updateOfferWindow(): ShellWindow | null {
  const main = getMainWindow()
  const panel = getNotesPanelWindow()
  const focused = getShell().windows.focused()
  if (focused && (focused === main || focused === panel)) return focused
  return panel?.isVisible() ? panel : main
}
