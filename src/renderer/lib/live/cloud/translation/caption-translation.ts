/*
 * Holds the translation state of one session and reports later changes through `onChange`. `set`
 * marks the state as pending, posts the request and takes over what the reply says; arriving
 * frames pass through the tracker into the same state, and `apply` puts the collected text into
 * the caption lines. Two subscriptions watch for denied consent and turn translation off, trying
 * again until it is off. Call `end` to drop these subscriptions and the retry timer.
 */
import { getAIConsentState, subscribeAIConsent } from '@renderer/lib/consent'
import { onDesktopSettingChanged } from '@renderer/lib/settings'
import {
  type StreamingSessionReply,
  TRANSLATION_NOT_AVAILABLE,
  TRANSLATION_OFF,
  type TranslationToggleRequest,
} from '@shared/cloud/live'
import type { TranslationFrame } from '@shared/cloud/relay'
import { isRecord } from '@shared/json'
import { SECOND } from '@shared/time/durations'
import type { CaptionSegment } from '../../caption-feed'
import { postToSession } from '../relay/requests'
import { type TranslationDisplay, withCaptionTranslations } from './captions'
import {
  type CloudTranslationState,
  initialCloudTranslationState,
  readCloudTranslationAnswer,
  type TranslationNotice,
} from './state'
import { CloudTranslationTracker } from './tracker'

const TURN_OFF_RETRY_MS = 5 * SECOND

export type TranslationOutcome = { ok: true } | { ok: false; notice: TranslationNotice }

/** The caption translation of one streaming session. */
export class CaptionTranslation {
  #state: CloudTranslationState | null
  #hasEnded = false
  readonly #tracker = new CloudTranslationTracker()
  #turnOffRetry: ReturnType<typeof setTimeout> | undefined
  readonly #stopFollowingConsent = [
    // Written last of every decision, by this window or another.
    onDesktopSettingChanged('ai_data_sharing_consent_user', () => void this.#turnOffWhenBlocked()),
    // A block that could not be stored holds in this window.
    subscribeAIConsent(() => void this.#turnOffWhenBlocked()),
  ]

  constructor(
    { sessionId, translation, settings }: StreamingSessionReply,
    private readonly onChange: (state: CloudTranslationState) => void,
    private readonly replaceSocket: () => void,
  ) {
    const state = initialCloudTranslationState(sessionId, readCloudTranslationAnswer(translation))
    // Null stays null for a session without translation, and then `set`, `apply` and the frames
    // change nothing.
    this.#state = state && { ...state, language: settings.language }
  }

  get state(): CloudTranslationState | null {
    return this.#state
  }

  async set(on: boolean, target?: string): Promise<TranslationOutcome> {
    if (!this.#state?.available) return { ok: false, notice: 'not_available' }
    if (this.#hasEnded) return { ok: false, notice: 'failed' }
    // Turning off repeats itself without a connection, and its notice would be read out each time.
    this.#patch({ pending: true, notice: on ? null : this.#state.notice })
    const result = await postCloudTranslationToggle(this.#state.sessionId, on ? { on, target } : { on })
    // `end` may have run during the request. The reply is then dropped even if it succeeded, and
    // `onChange` is not called again.
    if (this.#hasEnded) return { ok: false, notice: 'failed' }
    if (!result.ok) {
      this.#patch({ pending: false, notice: result.notice })
      return result
    }
    // Pieces in two languages must not be joined in one turn. On a change from 'fr' to 'de' the
    // reset comes before the snapshot is read, so the state gets an empty one. Turning off and on
    // with the same target keeps the earlier lines.
    if (result.target !== this.#state.target) this.#tracker.reset()
    const { translations } = this.#tracker
    this.#patch({ pending: false, notice: null, on: result.on, target: result.target, translations })
    // Comes after the patch, so the new target is already in the state when the callback runs.
    if (result.reconnect) this.replaceSocket()
    return { ok: true }
  }

  /** The lines for the captions window. */
  apply(segments: CaptionSegment[], mode: TranslationDisplay): CaptionSegment[] {
    return this.#state?.on ? withCaptionTranslations(segments, this.#state.translations, mode) : segments
  }

  handleTranslationFrame(frame: TranslationFrame, turnOrder: number | null): void {
    // Frames are collected even while translation is off; `apply` alone decides whether they show.
    const translations = this.#state?.available && this.#tracker.push(frame, turnOrder)
    if (translations) this.#patch({ translations })
  }

  /** A reply that is still on its way changes nothing. */
  end(): void {
    this.#hasEnded = true
    for (const stop of this.#stopFollowingConsent) stop()
    clearTimeout(this.#turnOffRetry)
  }

  /** Tries again after a failed request, and after a toggle that was on its way: it may have turned translation on. */
  async #turnOffWhenBlocked(): Promise<void> {
    // A function and not a value, because the state can change during both waits below.
    const mayRun = () => !this.#hasEnded && (this.#state?.on || this.#state?.pending)
    const { status } = await getAIConsentState(true)
    if (status !== 'denied' || !mayRun()) return
    // With a toggle on its way no second request is sent; the timer below looks again once it may
    // have settled.
    if (!this.#state?.pending) await this.set(false)
    // After a successful turn-off both `on` and `pending` are false, and the loop ends here. After
    // a failed one `on` is still true, so another try follows in 5 seconds.
    if (!mayRun()) return
    // Both subscriptions can start this method for one decision. Clearing first leaves a single
    // timer, the one that `end` can stop.
    clearTimeout(this.#turnOffRetry)
    this.#turnOffRetry = setTimeout(() => void this.#turnOffWhenBlocked(), TURN_OFF_RETRY_MS)
  }

  #patch(changes: Partial<CloudTranslationState>): void {
    if (!this.#state) return
    this.#state = { ...this.#state, ...changes }
    this.onChange(this.#state)
  }
}

type TranslationToggleResult =
  { ok: true; on: boolean; target: string; reconnect: boolean } | { ok: false; notice: TranslationNotice }

/** Never rejects. */
async function postCloudTranslationToggle(
  sessionId: string,
  request: TranslationToggleRequest,
): Promise<TranslationToggleResult> {
  // A failed request and a body that is not JSON both become null and end as 'failed', so `set`
  // needs no catch.
  const reply = await postToSession(sessionId, 'translation', request).catch(() => null)
  const body: unknown = await reply?.json().catch(() => null)
  const { success, on, target, reconnect, error } = isRecord(body) ? body : ({} as Record<string, unknown>)
  if (reply?.ok && success === true && typeof on === 'boolean' && typeof target === 'string') {
    return { ok: true, on, target, reconnect: reconnect === true }
  }
  if (error === TRANSLATION_OFF) return { ok: false, notice: 'off' }
  return { ok: false, notice: error === TRANSLATION_NOT_AVAILABLE ? 'not_available' : 'failed' }
}
