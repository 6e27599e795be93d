/*
 * Builds the message that gives the speech model its keyterms and sends it over an open relay
 * socket. Sending is best effort: success and failure each leave a breadcrumb, and a failed send
 * does not throw.
 */
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { StreamingSessionReply } from '@shared/cloud/live'
import type { PageFrame } from '@shared/cloud/relay'
import { errorMessage } from '@shared/errors'
import type { RelaySocket } from '../relay/relay-socket'

const IN_BAND_KEYTERMS_MAX_TERMS = 100
const IN_BAND_KEYTERMS_MAX_CHARS = 50

type Settings = Pick<StreamingSessionReply['settings'], 'speechModel' | 'keyterms'>

/** Only the high-accuracy model takes keyterms. Terms that are too long are left out, and so are the last of too many. */
export function inBandKeytermsFrame({ speechModel, keyterms }: Settings) {
  if (speechModel !== 'high-accuracy') return null
  // Filtering comes before the cut, so long terms take no places: of 120 terms with 30 too long,
  // 90 are sent.
  const terms = keyterms.filter((term) => term.length <= IN_BAND_KEYTERMS_MAX_CHARS)
  return {
    type: 'UpdateConfiguration',
    keyterms_prompt: terms.slice(0, IN_BAND_KEYTERMS_MAX_TERMS),
  } satisfies PageFrame
}

export function sendInBandKeyterms(socket: RelaySocket | null, settings: Settings): void {
  const frame = inBandKeytermsFrame(settings)
  // Null means another model. An empty list of terms still makes a frame and is sent.
  if (!frame || !socket) return
  try {
    socket.send(JSON.stringify(frame))
    recordingBreadcrumb('live_keyterms_sent', {
      count: frame.keyterms_prompt.length,
      speechModel: settings.speechModel,
    })
  } catch (error) {
    recordingBreadcrumb('live_keyterms_send_failed', { error: errorMessage(error) }, 'warning')
  }
}
