import { update } from '@bridge/namespaces/update'
import { runInBackground } from '@main/background'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import { createLogger } from '@node/log'
import { showOtherCopyDialog } from './dialogs'
import type { BundleVerdict } from './installed-bundle'

const log = createLogger('AutoUpdater')

export const UPDATE_OTHER_COPY_CODE = 'UPDATE_OTHER_COPY'

/** Keeps a copy that is known to be another's from updating. One that cannot be identified may update. */
export class OtherCopyGuard {
  hasRefused = false
  #wasDialogShown = false

  constructor(private readonly checkBundle: () => Promise<BundleVerdict>) {}

  /** A check that the person asked for shows its own dialog. */
  async updateBlockedByOtherCopy({ fromTray }: { fromTray: boolean }): Promise<boolean> {
    const verdict = await this.checkBundle().catch((error: unknown) => {
      log.warn('Installed bundle check failed (update allowed):', error)
    })
    if (verdict?.kind === 'unknown') {
      log.warn(`Installed bundle not identified (update allowed): ${verdict.reason}`)
    }
    if (verdict?.kind !== 'other-copy') return false

    const { bundlePath, identifier, teamId, masReceipt } = verdict
    log.warn(
      `Update skipped: ${bundlePath} is another copy (identifier ${identifier ?? '?'}, team ${teamId ?? '?'}, App Store receipt ${masReceipt})`,
    )
    this.hasRefused = true
    const message = mainText('updateOtherCopyMessage')
    safeSend(getMainWindow(), update.onError, { message, code: UPDATE_OTHER_COPY_CODE })
    if (!fromTray && !this.#wasDialogShown) {
      this.#wasDialogShown = true
      runInBackground('[AutoUpdater] The notice of another copy', showOtherCopyDialog)
    }
    return true
  }
}
