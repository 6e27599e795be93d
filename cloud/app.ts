/*
 * Builds the whole HTTP service from one store, one token service and one set of backends. A
 * request passes the checks on host, origin and body size first, then the interceptors, and only
 * then receives the store and tokens that handlers read from the context. The protected and voice
 * profile routers add a signed-in user and work that follows a change, while browser pages get
 * their own headers. One path test, `isPage`, decides who may call a path, how a missing one is
 * answered and which paths a plain port may serve.
 */
import { TLSSocket } from 'node:tls'
import { accountRoutes } from '@cloud/areas/account/routes'
import { userRouter } from '@cloud/areas/account/user-router'
import { helperRoutes } from '@cloud/areas/ai/helper-routes'
import { aiRoutes } from '@cloud/areas/ai/routes'
import { analysisRoutes } from '@cloud/areas/analysis/routes'
import { announcementRoutes } from '@cloud/areas/announcements/routes'
import { apiKeyRoutes } from '@cloud/areas/api-keys/routes'
import { avatarRoutes } from '@cloud/areas/avatars/routes'
import { CALENDAR_PROVIDER_PATH, calendarProviderPage } from '@cloud/areas/calendar/provider-page'
import { calendarRoutes } from '@cloud/areas/calendar/routes'
import { aiChatRoutes } from '@cloud/areas/chat/ai-chat-routes'
import { chatRoutes } from '@cloud/areas/chat/routes'
import { collectionPageRoutes } from '@cloud/areas/collections/pages/routes'
import { collectionRoutes } from '@cloud/areas/collections/routes'
import { connectorHelpPage, connectorRoutes } from '@cloud/areas/connector/routes'
import { correctionRoutes } from '@cloud/areas/corrections/routes'
import { downloadRoutes } from '@cloud/areas/downloads/routes'
import type { DownloadSources } from '@cloud/areas/downloads/sources'
import { eventRoutes } from '@cloud/areas/events/routes'
import { exportRoutes } from '@cloud/areas/exports/routes'
import { feedbackRoutes } from '@cloud/areas/feedback/routes'
import { finalizeRoutes } from '@cloud/areas/finalize/routes'
import { liveRoutes } from '@cloud/areas/live/routes'
import { localRecordingRoutes } from '@cloud/areas/local-recordings/routes'
import { mailboxPage } from '@cloud/areas/mail/mailbox-page'
import { mediaRoutes } from '@cloud/areas/media/routes'
import { finalizeMeetingRoutes } from '@cloud/areas/meetings/finalize-routes'
import { meetingNotesRoutes } from '@cloud/areas/meetings/notes-routes'
import { onboardingRoutes } from '@cloud/areas/onboarding/routes'
import { peopleRoutes } from '@cloud/areas/people/routes'
import { playbackRoutes } from '@cloud/areas/playback/routes'
import { preferenceRoutes } from '@cloud/areas/preferences/routes'
import { promptRoutes } from '@cloud/areas/prompts/routes'
import { publicSettingRoutes } from '@cloud/areas/public-settings/routes'
import { screenshotRoutes } from '@cloud/areas/screenshots/routes'
import { searchRoutes } from '@cloud/areas/search/routes'
import { sessionRoutes } from '@cloud/areas/sessions/routes'
import { sharingRoutes } from '@cloud/areas/sharing/routes'
import { sharedPage } from '@cloud/areas/sharing/shared-page'
import { confirmationPage } from '@cloud/areas/sign-in/pages/confirmation'
import { newPasswordPage } from '@cloud/areas/sign-in/pages/new-password'
import { providerPage } from '@cloud/areas/sign-in/pages/provider'
import { SIGN_UP_FORM_PATH, signUpPage } from '@cloud/areas/sign-in/pages/sign-up'
import { requireUser } from '@cloud/areas/sign-in/require-user'
import { signInRoutes } from '@cloud/areas/sign-in/routes'
import { speakerRoutes } from '@cloud/areas/speakers/routes'
import { speakerSuggestionRoutes } from '@cloud/areas/speakers/suggestion-routes'
import { statsRoutes } from '@cloud/areas/stats/routes'
import { STORAGE_PATH } from '@cloud/areas/storage/addresses'
import { storageRoutes } from '@cloud/areas/storage/routes'
import { storagePages } from '@cloud/areas/storage-providers/connect-page'
import { storageProviderRoutes } from '@cloud/areas/storage-providers/routes'
import { suggestionRoutes } from '@cloud/areas/suggestions/routes'
import { supportRoutes } from '@cloud/areas/support/routes'
import { syncRoutes } from '@cloud/areas/sync/routes'
import { templateRoutes } from '@cloud/areas/templates/routes'
import { repeatRoutes } from '@cloud/areas/transcription/repeat-routes'
import { transcriptionRoutes } from '@cloud/areas/transcription/routes'
import { transcriptRoutes } from '@cloud/areas/transcripts/routes'
import { translationRoutes } from '@cloud/areas/translations/routes'
import { trimRoutes } from '@cloud/areas/trims/routes'
import { updateRoutes } from '@cloud/areas/updates/routes'
import { linkImportRoutes } from '@cloud/areas/uploads/link-import'
import { originalVideoRoutes } from '@cloud/areas/uploads/original-video'
import { uploadRoutes } from '@cloud/areas/uploads/routes'
import { vocabularyRoutes } from '@cloud/areas/vocabulary/routes'
import { inPersonRoutes } from '@cloud/areas/voices/in-person-routes'
import { privacyPage } from '@cloud/areas/voices/pages/privacy'
import { voiceRequestPage } from '@cloud/areas/voices/pages/request'
import { withdrawPage } from '@cloud/areas/voices/pages/withdraw'
import { recordingVoiceRoutes } from '@cloud/areas/voices/recording-routes'
import { voiceRequestRoutes } from '@cloud/areas/voices/request-routes'
import { voiceRoutes } from '@cloud/areas/voices/routes'
import { onlyApplication, onlyOwnHost, onlyOwnPages } from '@cloud/http/callers'
import { readBody, text } from '@cloud/http/input'
import { errorResponse, invalid, notFound, Refusal } from '@cloud/http/refusal'
import { openRouter, type ServiceEnv } from '@cloud/http/router'
import type { PageAccess } from '@cloud/pages/access'
import { assetRoutes } from '@cloud/pages/assets'
import { pageHeaders, renderMissingPage } from '@cloud/pages/reply'
import { loadWords } from '@cloud/pages/words'
import { MCP_PATH } from '@shared/cloud/api-keys'
import { LOCAL_TRANSCRIPTS_PATH, RECOVER_OFFLINE_PATH } from '@shared/cloud/local-recordings'
import { LARGEST_MEETING_BODY_BYTES } from '@shared/cloud/meetings'
import { AUTH_PATH, AUTHORIZE_PATH, MAILBOX_PATH, PAGE_TICKETS_PATH } from '@shared/cloud/sign-in'
import { VOICE_PROFILES_PATH } from '@shared/cloud/voices'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import type { MiddlewareHandler } from 'hono'
import type { Backends } from './backends'

/**
 * The general limit, 16 MiB or 16,777,216 bytes, for a path that none of the patterns below picks
 * out.
 */
const MAX_BODY_BYTES = 16 * 1024 * 1024
/**
 * Anchored at both ends, so neighbours keep the general limit: `transcripts/42/notes` and
 * `transcripts/42/notes/save-with-claims` match, `transcripts/42/notes/other` does not.
 */
const MEETING_BODY_PATH =
  /^\/api\/v1\/protected\/(meetings\/finalizeMeetingNotes|transcripts\/[^/]+\/notes(\/save-with-claims)?)$/
/**
 * Compared as whole paths, not as prefixes. They share the limit of the meeting bodies.
 */
const LOCAL_RECORDING_PATHS = [RECOVER_OFFLINE_PATH, LOCAL_TRANSCRIPTS_PATH]
/** A picture of a large screen, as a data URL. */
const LARGEST_SCREENSHOT_BODY_BYTES = 64 * 1024 * 1024
/**
 * Exactly one segment may follow `media/`. Base64 turns three bytes into four characters, so a
 * body of 64 MiB has room for a picture of about 48 MiB.
 */
const SCREENSHOT_BODY_PATH = /^\/api\/v1\/protected\/screenshot\/media\/[^/]+$/

/** Every path of the service. `interceptors` see each request from an allowed caller. */
export function createApp(
  { store, tokens }: ServiceEnv['Variables'],
  interceptors: MiddlewareHandler<ServiceEnv>[],
  updateFeedFolder: string,
  downloads: DownloadSources,
  pageAccess: PageAccess,
  backends: Backends,
) {
  // Hono runs handlers in the order of registration, so the checks must stand before every route.
  // The pages stay last: their router sets `pageHeaders` for all paths below `/`, and a route that
  // has already answered never gets that far.
  return openRouter()
    .onError(errorResponse)
    .notFound((c) => (isPage(c.req.path) ? renderMissingPage(c) : errorResponse(notFound('Path'), c)))
    .use(onlyOwnHost, checkOrigin, limitBodies, forbidCaching, loadWords, ...interceptors)
    .use((c, next) => {
      // This runs after the interceptors, so an interceptor cannot yet read `store` or `tokens` on
      // the way in. Every route below can, because all of them are registered later.
      c.set('store', store)
      c.set('tokens', tokens)
      return next()
    })
    .get('/api/v1', (c) => c.json({ name: 'Quorvel', status: 'ok' }))
    .route('/api/v1/updates', updateRoutes(updateFeedFolder))
    .route('/', downloadRoutes(downloads))
    .route(STORAGE_PATH, storageRoutes(backends.storage))
    .route('/api/v1/protected', protectedRoutes(backends))
    .route(VOICE_PROFILES_PATH, voiceProfileRoutes(backends))
    .post(PAGE_TICKETS_PATH, async (c) => {
      // Registered here without `requireUser`: the caller shows a secret in the body instead of a
      // user's token. The tickets come from the same `pageAccess` object whose middleware stands
      // before some of the pages in `pages`.
      const { secret } = await readBody(c, { secret: text(256) })
      return c.json({ ticket: pageAccess.createTicket(secret) })
    })
    .route(AUTH_PATH, signInRoutes)
    .route('/', connectorRoutes)
    .route('/', pages(pageAccess, backends))
}

/**
 * Hands each area only the backends that it names, so an area that needs another one must get it
 * here. All routers are mounted at `/`, which means that their paths share one namespace and an
 * earlier router wins when two match.
 */
function protectedRoutes({
  languageModel,
  storage,
  speech,
  relay,
  transcriptions,
  pace,
  canFindSpeakers,
  translations,
  finalizer,
  audioPreparer,
  joinMeetingSound,
  importLink,
  indexChanges,
  cleanUpDeleted,
  voices,
  storageStandIn,
}: Backends) {
  // `requireUser` goes first, so a stranger is turned away before anything else happens. What the
  // two `afterChanges` do comes after the handler and therefore in reverse: `indexChanges` runs
  // first, then `cleanUpDeleted`, and the reply waits for both.
  return userRouter()
    .use(requireUser, refuseLocalIds, afterChanges(cleanUpDeleted), afterChanges(indexChanges))
    .route('/', accountRoutes)
    .route('/', aiRoutes(languageModel))
    .route('/', helperRoutes(languageModel))
    .route('/', analysisRoutes(languageModel))
    .route('/', announcementRoutes(speech))
    .route('/', apiKeyRoutes)
    .route('/', avatarRoutes(storage))
    .route('/', aiChatRoutes(languageModel))
    .route('/', calendarRoutes(languageModel))
    .route('/', chatRoutes(languageModel))
    .route('/', collectionRoutes)
    .route('/', correctionRoutes)
    .route('/', eventRoutes)
    .route('/', exportRoutes(storage))
    .route('/', feedbackRoutes)
    .route('/', finalizeRoutes(storage, finalizer, relay))
    .route('/', liveRoutes(relay, speech, languageModel))
    .route('/', localRecordingRoutes)
    .route('/', mediaRoutes(storage, audioPreparer.findCutSound))
    .route('/', finalizeMeetingRoutes(storage, finalizer))
    .route('/', meetingNotesRoutes(languageModel, transcriptions))
    .route('/', onboardingRoutes)
    .route('/', playbackRoutes(audioPreparer))
    .route('/', preferenceRoutes)
    .route('/', promptRoutes(languageModel))
    .route('/', publicSettingRoutes)
    .route('/', screenshotRoutes(storage))
    .route('/', searchRoutes)
    .route('/', sessionRoutes)
    .route('/', sharingRoutes)
    .route('/', peopleRoutes)
    .route('/', speakerRoutes)
    .route(
      '/',
      speakerSuggestionRoutes(languageModel, (id) => voices.recordings.isRecognising(id)),
    )
    .route('/', statsRoutes)
    .route('/', storageProviderRoutes(storageStandIn, { storage, speech, queue: transcriptions }))
    .route('/', suggestionRoutes)
    .route('/', collectionPageRoutes)
    .route('/', supportRoutes(storage))
    .route('/', syncRoutes)
    .route('/', templateRoutes)
    .route('/', transcriptionRoutes(storage, speech, transcriptions))
    .route('/', repeatRoutes({ storage, speech, transcriptions, pace, canFindSpeakers }))
    .route('/', transcriptRoutes)
    .route('/', translationRoutes(languageModel, translations))
    .route('/', trimRoutes)
    .route('/', uploadRoutes(storage, transcriptions, joinMeetingSound))
    .route('/', originalVideoRoutes(storage))
    .route('/', linkImportRoutes(importLink))
    .route('/', vocabularyRoutes)
}

/**
 * The same guards as for the protected routes, but without `indexChanges`: a change of a voice
 * profile waits for the clean-up alone. It has a router of its own because it is mounted at its
 * own path.
 */
function voiceProfileRoutes({ voices, cleanUpDeleted }: Backends) {
  return userRouter()
    .use(requireUser, refuseLocalIds, afterChanges(cleanUpDeleted))
    .route('/', inPersonRoutes(voices))
    .route('/', voiceRequestRoutes)
    .route('/', recordingVoiceRoutes(voices))
    .route('/', voiceRoutes(voices))
}

/**
 * `pageHeaders` covers all pages, but the access middleware only the four paths listed, for every
 * method, so that sending a form is covered like opening it. It must be registered before the
 * pages, since a page that answers does not pass the request on. The other pages, such as the
 * shared or the privacy page, open without it.
 */
function pages(access: PageAccess, { voices, cleanUpDeleted, storageStandIn }: Backends) {
  return openRouter()
    .use(pageHeaders)
    .on('ALL', [SIGN_UP_FORM_PATH, AUTHORIZE_PATH, MAILBOX_PATH, CALENDAR_PROVIDER_PATH], access.middleware)
    .route('/', assetRoutes)
    .route('/', signUpPage)
    .route('/', confirmationPage)
    .route('/', newPasswordPage)
    .route('/', providerPage)
    .route('/', calendarProviderPage)
    .route('/', connectorHelpPage)
    .route('/', mailboxPage)
    .route('/', sharedPage)
    .route('/', privacyPage)
    .route('/', withdrawPage(cleanUpDeleted))
    .route('/', voiceRequestPage(voices))
    .route('/', storagePages(storageStandIn))
}

/** Pages are for the person's browser; everything else is for the application. */
function isPage(path: string): boolean {
  // `AUTHORIZE_PATH` is asked first and so counts as a page wherever it lies, even below `/auth/`.
  // The pattern needs the slash after the word: `/api/v1` belongs to the application, `/apiary`
  // would be a page.
  return path === AUTHORIZE_PATH || !(path === MCP_PATH || /^\/(api|auth)\//.test(path))
}

/** Where there is an https port, the API is served there alone: anybody can take over a plain port that falls free. */
export const onlyPagesOverHttp: MiddlewareHandler<ServiceEnv> = (c, next) => {
  // Reads the socket that Hono's Node server puts into `c.env`, so it works only behind that
  // server. The refusal is the same as for an unknown path of the API, and a page passes on either
  // port.
  if (!isPage(c.req.path) && !(c.env.incoming.socket instanceof TLSSocket)) throw notFound('Path')
  return next()
}

/**
 * Chosen anew for each request with the same test as the reply for a missing path, so both agree
 * on what is a page.
 */
const checkOrigin: MiddlewareHandler = (c, next) => (isPage(c.req.path) ? onlyOwnPages : onlyApplication)(c, next)

/** A body in chunks names no length, and could go on until the memory is full. */
const limitBodies: MiddlewareHandler = (c, next) => {
  // Has to come before the comparison of lengths, which says nothing about a body in chunks.
  if (c.req.header('Transfer-Encoding')) throw new Refusal(411, 'LENGTH_REQUIRED', 'The request must name its length')
  // Only the header is read, so a large body is refused before any of it is taken in. Without the
  // header the number is `NaN`, which is never larger than a limit, and a plain GET passes. A body
  // of exactly the limit passes too.
  if (Number(c.req.header('Content-Length')) > largestBodyOf(c.req.path)) {
    throw new Refusal(413, 'TOO_LARGE', 'The request is too large')
  }
  return next()
}

/**
 * The meeting and recording paths are tested first, then the screenshots.
 * `/api/v1/protected/transcripts/42/notes` gets the meeting limit,
 * `/api/v1/protected/screenshot/media/42` gets 64 MiB, and `/api/v1/protected/events` falls
 * through to 16 MiB.
 */
function largestBodyOf(path: string): number {
  if (MEETING_BODY_PATH.test(path) || LOCAL_RECORDING_PATHS.includes(path)) return LARGEST_MEETING_BODY_BYTES
  return SCREENSHOT_BODY_PATH.test(path) ? LARGEST_SCREENSHOT_BODY_BYTES : MAX_BODY_BYTES
}

/** Else a browser keeps tokens and transcripts on its disk, also after the sign-out. A route may say otherwise. */
const forbidCaching: MiddlewareHandler = (c, next) => {
  // Set before the handler runs. After it, this line would overwrite the value that a route has
  // chosen for itself.
  c.header('Cache-Control', 'no-store')
  return next()
}

/** Such an id in a request is a fault of the client. A 404 would hide it, and would read as "deleted". */
const refuseLocalIds: MiddlewareHandler = (c, next) => {
  // A client may send the colon of an id encoded, in either case, so `x%3A7` and `x%3a7` both
  // become `x:7` before the test.
  const segments = c.req.path.replaceAll(/%3a/gi, ':').split('/')
  // Looks at each segment of the path, so the id is found wherever a route expects it, and no
  // route has to test for itself.
  if (segments.some(isLocalOnlyTranscriptId)) throw invalid('This recording is kept on a computer, not in the cloud')
  return next()
}

/** The reply waits for `work`: when a delete is confirmed, the sound is off the disk. */
function afterChanges(work: () => void | Promise<void>): MiddlewareHandler {
  // `work` is fixed when the routes are built and gets no argument, so it must find out for itself
  // what has changed.
  return async (c, next) => {
    // The handler must be done first, or `work` would run before the change is in the store.
    await next()
    // Any method but GET counts as a change, whether or not something was altered, so `work` must
    // cope with having nothing to do. Reading never waits for it.
    if (c.req.method !== 'GET') await work()
  }
}
