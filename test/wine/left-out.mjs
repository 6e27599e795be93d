/** The journeys that can't run under Wine, and why: a whole file, or tests of it by their names. */

const SCREEN = 'It works with the windows of a Linux desktop.'
const PROCESSES = 'It pauses or kills processes of the application, which Linux does not list as its children here.'
const PROGRAMS = 'It puts a shell script in the place of a program.'
const COMPUTER_SOUND = 'Windows gives the sound of the computer in another way, which Wine lacks.'

/** @type {Record<string, string | Record<string, string>>} */
export const LEFT_OUT = {
  'app/desktop.test.ts': SCREEN,
  'app/main-process.test.ts': {
    'a data folder that cannot be written is named': 'Wine lets everybody write everywhere.',
    'the cloud service comes back when it dies': PROCESSES,
    'the window is back, signed in, and knows that its recording was cut': PROCESSES,
    'without a tray, closing minimises the window': SCREEN,
  },
  'app/npm-start.test.ts': 'It tests the set-up of Linux.',
  'engine/install.test.ts': 'The engine for Windows comes from the internet.',
  'language-model/jobs.test.ts': { 'also after its worker was killed': PROCESSES },
  'live/local-session.test.ts': PROCESSES,
  'live/speakers.test.ts': { 'a killed worker costs no word': PROCESSES },
  'meeting/full-disk.test.ts':
    'It limits the files of the process that it has started, and here another one writes them.',
  'meeting/screen-video.test.ts': SCREEN,
  'meeting/small-windows.test.ts': SCREEN,
  'people/forget-voice.test.ts': SCREEN,
  'recording/capture.test.ts': SCREEN,
  'recording/capture-graph.test.ts': COMPUTER_SOUND,
  'recording/on-device.test.ts': PROGRAMS,
  'recording/page-crash.test.ts': SCREEN,
  'recording/recover.test.ts': 'Its last step writes a path of Linux into the database. All before it works.',
  'screen/record.test.ts': SCREEN,
  'screen/recorder.test.ts': SCREEN,
  'screen/survival.test.ts': SCREEN,
  'settings/local-mode.test.ts': { 'an engine that no longer starts is never called ready': PROGRAMS },
  'sign-in/damaged-service.test.ts': { 'the data folder is made private': 'Windows has no such permissions.' },
  'sign-in/first-run.test.ts': { 'on a desktop: an account': SCREEN },
  'sign-in/session.test.ts': { 'a refusal while offline is bridged by the grace': 'It needs the keyring of Linux.' },
  'transcribe/accuracy.test.ts': {
    'a conversation with a quiet voice': 'Windows allows no quotes in the name of a file.',
  },
  'transcribe/cloud.test.ts': {
    'a link is downloaded here, and its upload goes on': PROGRAMS,
    'a link that is cancelled late leaves nothing here': PROGRAMS,
    'a link that this computer cannot download is imported': PROGRAMS,
  },
  'transcribe/hub.test.ts': { 'a link becomes a transcript': PROGRAMS },
  'transcribe/job-faults.test.ts': PROCESSES,
  'transcribe/jobs.test.ts': 'Windows allows no quotes in the name of a file.',
  'transcribe/media-bridge.test.ts': PROGRAMS,
  'updates/updates.test.ts': 'It installs a copy that was packed for Linux.',
}
