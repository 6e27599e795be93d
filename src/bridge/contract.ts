/*
 * Gathers the operations of the namespaces into one tree, which `createDesktopAPI` walks to build
 * the object that a page calls. A branch is a plain object, a leaf describes one operation, and
 * the path to a leaf is the path on `desktopAPI`, so renaming a key here changes what pages call.
 * `meeting`, `notes`, `recording` and `transcript` are each spread together from several objects;
 * if two of them held the same key, the later one would silently win. `platform` sends no message:
 * it is read from the launch values that the page already has.
 */
import { app } from './namespaces/app'
import { audio } from './namespaces/audio'
import { auth } from './namespaces/auth'
import { blueprints } from './namespaces/blueprints'
import { cache } from './namespaces/cache'
import { calendar } from './namespaces/calendar'
import { clip } from './namespaces/clip'
import { diagnostics } from './namespaces/diagnostics'
import { engine } from './namespaces/engine'
import { file } from './namespaces/file'
import { find } from './namespaces/find'
import { flowOverlays } from './namespaces/flow-overlays'
import { liveCaptions } from './namespaces/live-captions'
import { liveDiscard } from './namespaces/live-discard'
import { localChat } from './namespaces/local-chat'
import { localCollections } from './namespaces/local-collections'
import { mainStrings } from './namespaces/main-strings'
import { meeting, meetingRecovery, meetingScreenshots } from './namespaces/meeting'
import { meetingChat } from './namespaces/meeting-chat'
import { meetingSessions } from './namespaces/meeting-sessions'
import { nativeSystemAudio } from './namespaces/native-system-audio'
import { nav } from './namespaces/nav'
import { network } from './namespaces/network'
import { notes } from './namespaces/notes'
import { panelClose, panelFocus } from './namespaces/notes-panel'
import { notifications } from './namespaces/notifications'
import { offline } from './namespaces/offline'
import { postProcessing } from './namespaces/post-processing'
import { powerMonitor } from './namespaces/power-monitor'
import { promptCache } from './namespaces/prompt-cache'
import { recorder } from './namespaces/recorder'
import { recording, savedRecordings } from './namespaces/recording'
import { reload } from './namespaces/reload'
import { saveQueue } from './namespaces/save-queue'
import { screenshotText } from './namespaces/screenshot-text'
import { settings } from './namespaces/settings'
import { smartPause } from './namespaces/smart-pause'
import { syncScope } from './namespaces/sync-scope'
import { system } from './namespaces/system'
import { cloudCopy, transcript, transcriptToggles, turnsBackup } from './namespaces/transcript'
import { tray } from './namespaces/tray'
import { update } from './namespaces/update'
import { uploadQueue } from './namespaces/upload-queue'
import { appWindow } from './namespaces/window'
import { ytdlp } from './namespaces/ytdlp'
import { local, type PageSide } from './operations'

/** Everything that a page can ask of the main process, and everything that it can hear from it. */
export const contract = {
  platform: local((page) => page.launchValues.platform),
  app,
  audio,
  auth,
  blueprints,
  cache,
  calendar,
  clip,
  diagnostics,
  engine,
  file,
  find,
  flowOverlays,
  liveCaptions,
  liveDiscard,
  localChat,
  localCollections,
  mainStrings,
  meeting: { ...meeting, ...meetingRecovery, ...meetingScreenshots, ...panelClose },
  meetingChat,
  meetingSessions,
  nativeSystemAudio,
  nav,
  network,
  notes: { ...notes, ...panelFocus },
  notifications,
  offline,
  postProcessing,
  powerMonitor,
  promptCache,
  recorder,
  recording: { ...recording, ...savedRecordings },
  reload,
  saveQueue,
  screenshotText,
  settings,
  smartPause,
  syncScope,
  system,
  transcript: { ...transcript, ...transcriptToggles, ...turnsBackup, ...cloudCopy },
  tray,
  update,
  uploadQueue,
  window: appWindow,
  ytdlp,
}

/**
 * Derived from the value above, so an operation that joins the contract appears in the page's
 * types without a second declaration, and a changed signature reaches its callers at compile time.
 * The builder assembles its result from untyped entries and casts it to this type, so the compiler
 * does not compare the two. Their agreement rests on the builder handling each kind of operation
 * as `PageSide` describes it.
 */
export type DesktopAPI = PageSide<typeof contract>
