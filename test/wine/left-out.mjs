/** The journeys that can't run under Wine, and why: a whole file, or tests of it by their names. */

const SCREEN = 'It works with the windows of a Linux desktop.'
const PROGRAMS = 'It puts a shell script in the place of a program.'
const ENGINE = 'The engine for Windows comes from the internet.'
const RECOGNIZER = 'The recognizer that needs no download is for Linux.'
const COMPUTER_SOUND = 'Windows gives the sound of the computer in another way, which Wine lacks.'

/** @type {Record<string, string | Record<string, string>>} */
export const LEFT_OUT = {
  'app/desktop.test.ts': SCREEN,
  'app/main-process.test.ts': {
    'a data folder that cannot be written is named': 'Wine lets everybody write everywhere.',
    'without a tray, closing minimises the window': SCREEN,
  },
  'app/npm-start.test.ts': 'It tests the set-up of Linux.',
  'engine/install.test.ts': ENGINE,
  'live/local-session.test.ts': { 'the engine dies, and then dies at every start': PROGRAMS },
  'live/speakers.test.ts': { 'in a cloud meeting, a voice that is known here': COMPUTER_SOUND },
  'meeting/full-disk.test.ts':
    'It limits the files of the process that it has started, and here another one writes them.',
  'meeting/screen-video.test.ts': SCREEN,
  'meeting/small-windows.test.ts': SCREEN,
  'meeting/start.test.ts': {
    'a newcomer who has downloaded nothing': RECOGNIZER,
    'a newcomer sets up this computer': ENGINE,
  },
  'people/forget-voice.test.ts': SCREEN,
  'recording/capture.test.ts': SCREEN,
  'recording/capture-graph.test.ts': COMPUTER_SOUND,
  'recording/cloud-recording.test.ts': { 'a recording with a pause is transcribed live': COMPUTER_SOUND },
  'recording/on-device.test.ts': PROGRAMS,
  'recording/page-crash.test.ts': SCREEN,
  'recording/relay.test.ts': { 'a first recording gets words': RECOGNIZER },
  'screen/record.test.ts': SCREEN,
  'screen/recorder.test.ts': SCREEN,
  'screen/survival.test.ts': SCREEN,
  'settings/local-mode.test.ts': ENGINE,
  'sign-in/damaged-service.test.ts': { 'the data folder is made private': 'Windows has no such permissions.' },
  'sign-in/first-run.test.ts': { 'on a desktop: an account': SCREEN },
  'sign-in/session.test.ts': { 'a refusal while offline is bridged by the grace': 'It needs the keyring of Linux.' },
  'transcribe/accuracy.test.ts': {
    'a conversation with a quiet voice': 'Windows allows no quotes in the name of a file.',
  },
  'transcribe/cloud.test.ts': { 'a link is downloaded here': PROGRAMS },
  'transcribe/hub.test.ts': { 'a link becomes a transcript': PROGRAMS },
  'transcribe/jobs.test.ts': 'Windows allows no quotes in the name of a file.',
  'transcribe/media-bridge.test.ts': PROGRAMS,
  'upload/upload.test.ts': { 'own service transcribes at once': RECOGNIZER },
  'updates/updates.test.ts': 'It installs a copy that was packed for Linux.',
}
