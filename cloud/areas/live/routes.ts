import { userRouter } from '@cloud/areas/account/user-router'
import type { LanguageModel } from '@cloud/areas/ai/language-model'
import type { Speech } from '@cloud/areas/speech/recognizer'
import { readBody, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import type { ApiErrorBody } from '@shared/cloud/errors'
import {
  type HeartbeatReply,
  LANGUAGE_NOT_LIVE,
  type LiveExtrasReply,
  type LiveLanguagesReply,
  type LiveReadinessReply,
  type StreamingSessionReply,
  TRANSLATION_NOT_AVAILABLE,
  type TranslationToggleReply,
} from '@shared/cloud/live'
import { AUTO_LANGUAGE, findLiveLanguage, LIVE_LANGUAGES, normalizeLiveLanguageCode } from '@shared/text/live-languages'
import * as z from 'zod'
import { type LiveRelay, RELAY_PATH } from './relay/relay'
import {
  discardStreamingSession,
  insertStreamingSession,
  requireStreamingSession,
  setCollections,
  setTranslation,
} from './streaming-sessions'

const target = z.string().refine((code) => findLiveLanguage(code))

const newSession = {
  attendeeKeyterms: z.array(z.string()).default([]),
  language: text(100).default(AUTO_LANGUAGE.code),
  projectIds: z.array(text(100, 1)).default([]),
  calendarEventId: text(2000).nullable().default(null),
  calendarSeriesId: text(2000).nullable().default(null),
  // A saved target that is no longer offered must not keep a recording from starting.
  translation: z.object({ target }).catch({ target: 'en' }),
}

/** Some callers compare `error` itself with the code. */
const labelled = (code: string, message: string): ApiErrorBody => ({ error: code, code, message })

export function liveRoutes(relay: LiveRelay, speech: Speech, translator: Pick<LanguageModel, 'isAvailable'>) {
  return userRouter()
    .get('/streaming/languages', (c) => c.json<LiveLanguagesReply>({ version: 1, languages: LIVE_LANGUAGES }))

    .get('/streaming/live-extras', (c) => c.json<LiveExtrasReply>({ languages: [] }))

    .get('/streaming/readiness', (c) => c.json<LiveReadinessReply>({ isReady: whyNotLive(speech, null) === null }))

    .post('/streaming/session', async (c) => {
      const { store, user, authSessionId } = c.var
      const { attendeeKeyterms: keyterms, translation, ...choices } = await readBody(c, newSession)
      const code = normalizeLiveLanguageCode(choices.language) ?? choices.language
      const language = code === AUTO_LANGUAGE.code ? null : code
      const problem = whyNotLive(speech, language)
      if (problem) return c.json(labelled(LANGUAGE_NOT_LIVE, problem), 409)

      const session = { ...choices, language, authSessionId, translationTarget: translation.target }
      const { id, relayKey } = insertStreamingSession(store, user.id, session)
      return c.json<StreamingSessionReply>({
        sessionId: id,
        relayUrl: `${new URL(c.req.url).origin.replace(/^http/, 'ws')}${RELAY_PATH}?key=${relayKey}`,
        settings: { language: code, speechModel: 'standard', keyterms },
        translation: translator.isAvailable
          ? { available: true, target: translation.target, on: false }
          : { available: false, reason: 'no_model' },
      })
    })

    .post('/streaming/session/:id/heartbeat', (c) => {
      const { id } = requireStreamingSession(c.var.store, c.var.user.id, c.req.param('id'))
      return c.json<HeartbeatReply>({ success: true, streamStale: relay.isStale(id) })
    })

    .on('POST', DIAGNOSTIC_PATHS, (c) => {
      requireStreamingSession(c.var.store, c.var.user.id, c.req.param('id') ?? '')
      return c.json({ success: true })
    })

    .post('/streaming/session/:id/relay-retire', async (c) => {
      const { token } = await readBody(c, { token: text(128, 1) })
      relay.retire(requireStreamingSession(c.var.store, c.var.user.id, c.req.param('id')).id, token)
      return c.json({ success: true })
    })

    .post('/streaming/session/:id/translation', async (c) => {
      const { store, user } = c.var
      const request = await readBody(c, { on: z.boolean(), target: target.optional() })
      const session = requireStreamingSession(store, user.id, c.req.param('id'))
      if (request.on && !translator.isAvailable) {
        return c.json(labelled(TRANSLATION_NOT_AVAILABLE, 'Download a language model in Settings, Local Mode.'), 409)
      }
      // The relay reads the setting for each turn, so the page keeps its socket.
      const translation = { on: request.on, target: request.target ?? session.translation.target }
      setTranslation(store, user.id, session.id, translation)
      return c.json<TranslationToggleReply>({ success: true, ...translation })
    })

    .post('/streaming/session/:id/collections', async (c) => {
      const { store, user } = c.var
      const { projectId, on } = await readBody(c, { projectId: text(100, 1), on: z.boolean() })
      const { id, projectIds } = requireStreamingSession(store, user.id, c.req.param('id'))
      const others = projectIds.filter((other) => other !== projectId)
      setCollections(store, user.id, id, on ? [...others, projectId] : others)
      return c.json({ success: true })
    })

    .post('/streaming/session/:id/discard', (c) => {
      const id = c.req.param('id')
      if (!discardStreamingSession(c.var.store, c.var.user.id, id)) throw notFound('Streaming session')
      relay.discard(id)
      return c.json({ success: true })
    })
}

/** They tell a service's support why a recording failed. This one has no support, and keeps nothing of them. */
const DIAGNOSTIC_PATHS = ['state-heartbeat', 'pcm-beacon', 'pause-event'].map(
  (name) => `/streaming/session/:id/${name}`,
)

function whyNotLive(speech: Speech, language: string | null): string | null {
  if (language && (findLiveLanguage(language)?.live ?? 'none') === 'none') {
    return 'This language is not available live. Record it, and it is transcribed afterwards.'
  }
  try {
    speech.nameFor(language)
    return null
  } catch (error) {
    if (error instanceof Refusal) return error.message
    throw error
  }
}
