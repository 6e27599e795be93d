import { desktop, isUnserved, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { usePushedValue, useSubscription } from '@renderer/lib/use-subscription'
import { captionWords } from './words'

const TOAST = 'live-captions'

/** Whether there are captions to show, and whether their window is open. */
export function useLiveCaptions() {
  const { onState, getState } = desktop.liveCaptions
  const state = usePushedValue(onState, getState, '[LiveCaptions] state read failed:')
  useSubscription(desktop.liveCaptions.onFailed, () => tell('liveCaptionsBroke'))

  return { available: false, open: false, ...state, toggle: toggleLiveCaptions }
}

/** For a recording that was begun for its captions. */
export async function openLiveCaptions(): Promise<void> {
  const state = await desktop.liveCaptions.getState().catch(logFailure('[LiveCaptions] state read failed:'))
  if (state && !state.open) await toggleLiveCaptions()
}

async function toggleLiveCaptions(): Promise<void> {
  try {
    const reply = await desktop.liveCaptions.toggle()
    if (!reply.ok) tell(reply.reason === 'not-live' ? 'liveCaptionsNotLive' : 'liveCaptionsFailed')
  } catch (error) {
    if (isUnserved(error)) return
    console.warn('[LiveCaptions] toggle failed:', error)
    tell('liveCaptionsFailed')
  }
}

function tell(message: keyof typeof captionWords.messages): void {
  notify('warning', getT(captionWords).t(message), { id: TOAST })
}
