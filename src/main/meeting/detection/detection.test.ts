/*
 * Follows a call from the raw lists of the operating systems to the offer to record it. The
 * parsers are fed plain text, the detector gets programs that print, fail or hang, and the service
 * gets a detector whose findings the test sets. For the offer, startMeetingDetection joins that
 * service to a fake shell, so a few looks are enough to bring up a bar or a notification. Time is
 * faked throughout, so whatever waits for a timer goes on only when the test moves the clock.
 */
import { flowOverlays } from '@bridge/namespaces/flow-overlays'
import { getBreadcrumbs } from '@main/diagnostics/breadcrumbs'
import { startNotifications } from '@main/notifications'
import { setOverlayConfig } from '@main/overlays/config'
import { startOverlays } from '@main/overlays/start'
import { setTrayRecordingFlag } from '@main/recording/is-recording'
import { setRecordingState } from '@main/recording/state'
import { setMainWindow } from '@main/window/main-window'
import type { RunOptions } from '@node/processes/run'
import { AppError } from '@shared/errors'
import type { Platform } from '@shared/launch-values'
import { MINUTE, SECOND } from '@shared/time/durations'
import type { FakePage, FakeWindow } from '@shell/fake'
import { startCall } from '@test/fixtures/call-program'
import { openTestDatabase } from '@test/fixtures/database'
import { overlayConfig } from '@test/fixtures/overlay-config'
import { installFakeShell } from '@test/fixtures/shell'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { MeetingDetector } from './detector'
import {
  type DetectedMeeting,
  macMicActivityToMeetings,
  parseBrowserMeetingTitles,
  parseMacMicActivity,
  parseMeetingProcesses,
  parseMicConsentSubkeys,
  parsePowerShellProcesses,
} from './parse'
import { MeetingDetectionService } from './service'
import { isCallStillActive, startMeetingDetection } from './start'

const ZOOM: DetectedMeeting = { platform: 'zoom', processName: 'CptHost.exe' }
const MEET: DetectedMeeting = { platform: 'meet', processName: 'browser (Meet - abc-defg-hij)' }
const WEBEX_LINE = '"ciscowebex.exe","1","Console","1","10K"'

// Vitest runs the returned function after each test, so the faked clock does not leak into the
// next one.
beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

describe('the lists of the systems', () => {
  // The texts hold more than may be found. A second Webex program adds no second meeting, a long
  // title is cut to 60 characters (13 of `Zoom Meeting ` and 47 of the rest), and a microphone
  // entry counts while its stop time is 0. A folder called `zoomer` does not make a program Zoom.
  test.each([
    { parse: parseMeetingProcesses, text: `${WEBEX_LINE}\n"atmgr.exe","2"\n"explorer.exe"`, found: 'ciscowebex.exe' },
    { parse: parseMeetingProcesses, text: 'systemd\naomhost\n"cpthost', found: 'aomhost' },
    { parse: parsePowerShellProcesses, text: 'Name\r\n----\r\nciscowebex\r\nexplorer', found: 'ciscowebex.exe' },
    {
      parse: parseBrowserMeetingTitles,
      text: `Zoom Meeting ${'x'.repeat(90)}`,
      found: `browser (Zoom Meeting ${'x'.repeat(47)})`,
    },
    {
      parse: parseMicConsentSubkeys,
      text: 'MSTeams_8wekyb3d8bbwe\t0\nC:#Zoom#bin#Zoom.exe\t133',
      found: 'mic (MSTeams_8wekyb3d8bbwe)',
    },
    { parse: parseMicConsentSubkeys, text: 'C:#Users#zoomer#notes.exe\t0\nNonPackaged\t', found: undefined },
  ])('$text', ({ parse, text, found }) => {
    // Whole lists are compared, so an additional finding fails as well as a missing one.
    expect(parse(text).map(({ processName }) => processName)).toEqual(found ? [found] : [])
  })

  // Builds the text that the macOS parser reads: a version line, then one record a line with its
  // fields parted by tabs.
  const macOutput = (...records: (string | number)[][]) =>
    ['v1', ...records.map((fields) => fields.join('\t'))].join('\n')

  test('on macOS a browser at the microphone is a call when a window says so, and we ourselves are none', () => {
    // The browser at the microphone becomes a call through the title of its window. The title in
    // Notes names a meeting too, but Notes is no browser and must not count.
    const activity = parseMacMicActivity(
      macOutput(
        ['api', 1],
        ['device', 1],
        ['input', 512, 'us.zoom.xos'],
        ['input', 77, 'com.google.Chrome.helper'],
        ['input', 78, ''],
        ['title', 300, 'Google Chrome', 'Meet - abc-defg-hij'],
        ['title', 301, 'Notes', 'Webex Meeting'],
      ),
    )
    // `unreachable` returns never, which also tells TypeScript that `activity` is not null below.
    if (!activity) expect.unreachable()
    // The input without a name is kept by the parser, though no meeting comes of it.
    expect(activity.inputs).toHaveLength(3)
    const platforms = (...own: number[]) =>
      macMicActivityToMeetings(activity, new Set(own), null).map((each) => each.platform)
    // Leaving out 77 removes the browser and with it Meet, although the window title is still
    // there; leaving out 512 removes Zoom.
    expect([platforms(), platforms(77), platforms(512)]).toEqual([['zoom', 'meet'], ['zoom'], ['meet']])
  })

  test('an older macOS only tells that the microphone is in use', () => {
    const paths = '/usr/sbin/cupsd\n/Applications/zoom.us.app/Contents/Frameworks/CptHost.app/Contents/MacOS/CptHost'
    const found = (device: string) => {
      // There are no `input` records here, so the program has to be found in the list of paths,
      // and only its last part becomes the name.
      const activity = parseMacMicActivity(macOutput(['api', 0], ['device', device]))
      return activity && macMicActivityToMeetings(activity, new Set(), paths)
    }
    expect(found('1')).toEqual([{ platform: 'zoom', processName: 'mic (CptHost)' }])
    // A microphone that is free or cannot be told gives an empty list. Null is kept for output
    // that could not be understood, as in the next line.
    expect([found('0'), found('-')]).toEqual([[], []])
    expect([parseMacMicActivity(''), parseMacMicActivity('dyld: Library not loaded')]).toEqual([null, null])
  })
})

describe('looking', () => {
  /** Plays the programs of Windows: a text is printed, an error is how the program fails, `hang` runs until its time limit. */
  function detectorOn(platform: Platform, programs: Record<string, string | Error | 'hang'>) {
    const started: string[] = []
    // An object, so that a test can pause a detector that already exists.
    const state = { isPaused: false }
    const run = async (command: string, _: string[], { timeoutMs }: RunOptions) => {
      started.push(command)
      // Looked up at each start, so a test can change how a program behaves between two looks. A
      // program that is not listed prints nothing.
      const output = programs[command] ?? ''
      if (output === 'hang') {
        // Waits on the faked clock for as long as the detector allows, so the look ends only when
        // the test moves the time on.
        await new Promise((resolve) => setTimeout(resolve, timeoutMs ?? 0))
        throw new AppError('TIMEOUT', 'late')
      }
      if (output instanceof Error) throw output
      return { exitCode: 0, stdout: output, stderr: '' }
    }
    // The same array is handed out at each look; tests empty or extend it in place.
    const titles = ['Inbox', 'Meet - abc-defg-hij - Google Chrome']
    const otherPrograms = {
      listTitles: async () => titles,
      // Zoom has stopped using the microphone and Teams has not, so the Windows looks below find
      // `teams` even when no program is started.
      listMicrophoneUsers: async () => [
        { program: 'C:#Zoom#bin#Zoom.exe', stoppedAt: 133n },
        { program: 'MSTeams_8wekyb3d8bbwe', stoppedAt: 0n },
      ],
    }
    const detector = new MeetingDetector({ platform, run, otherPrograms, isPaused: () => state.isPaused })
    const look = async () => (await detector.detectRunningMeetingApps()).map((meeting) => meeting.platform)
    return { detector, look, started, state, titles, programs }
  }

  test('finds a program in the list of the kernel', async () => {
    const detector = new MeetingDetector({
      platform: 'linux',
      readProcessNames: () => 'bash\ncpthost\n',
      isPaused: () => false,
    })
    expect(await detector.detectRunningMeetingApps()).toEqual([{ platform: 'zoom', processName: 'cpthost' }])
    // This part looks at the programs really running on the machine. The started one may take a
    // moment to appear, hence the polling.
    startCall()
    const real = new MeetingDetector({ platform: 'linux', isPaused: () => false })
    await expect
      .poll(() => real.detectRunningMeetingApps())
      .toContainEqual({ platform: 'zoom', processName: 'cpthost' })
  })

  test('on Windows starts one program every ten seconds, and none during heavy work', async () => {
    const { detector, look, started, state, titles } = detectorOn('win32', { tasklist: WEBEX_LINE })
    // Nine looks at the seconds 0 to 8 lie within ten seconds of the first start, so they share
    // its list.
    for (let second = 0; second < 9; second++) {
      expect(await look()).toEqual(['webex', 'meet', 'teams'])
      vi.advanceTimersByTime(SECOND)
    }
    // The ten seconds are long over at the next look, but the pause forbids a new start, so the
    // old list has to serve.
    state.isPaused = true
    vi.advanceTimersByTime(MINUTE)
    expect(await look()).toEqual(['webex', 'meet', 'teams'])
    // The windows and the microphone tell the end of a call without a program.
    titles.length = 0
    vi.advanceTimersByTime(MINUTE)
    // Meet was known from its window and goes with it; Webex was known from a program and stays.
    // The detector is not blind, since windows and microphone can still be read.
    expect([await look(), detector.isBlind()]).toEqual([['webex', 'teams'], false])
    // Webex now shows a window too. When that window disappears, its call is over, although the
    // old list of programs still names it.
    titles.push('Webex Meeting')
    vi.advanceTimersByTime(MINUTE)
    expect(await look()).toEqual(['webex', 'teams'])
    titles.length = 0
    vi.advanceTimersByTime(MINUTE)
    expect(await look()).toEqual(['teams'])
    // Four paused minutes have gone by without a second start.
    expect(started).toEqual(['tasklist'])
  })

  test('goes on with PowerShell where tasklist fails, and never again tries one that is missing', async () => {
    const missing = new AppError('ENOENT', 'spawn tasklist ENOENT')
    const { look, started } = detectorOn('win32', { tasklist: missing, 'powershell.exe': 'ciscowebex' })
    expect(await look()).toEqual(['webex', 'meet', 'teams'])
    // More than ten seconds, so that the second look starts a program again instead of using the
    // first list.
    vi.advanceTimersByTime(11 * SECOND)
    expect(await look()).toEqual(['webex', 'meet', 'teams'])
    expect(started.filter((command) => command === 'tasklist')).toHaveLength(1)
    const left = getBreadcrumbs().filter(({ category }) => category === 'process_monitor')
    // Matching an array also compares its length: the missing program leaves exactly one
    // breadcrumb, although there were two looks.
    expect(left).toMatchObject([{ data: { command: 'tasklist', args: '/FO CSV /NH', errorCode: 'ENOENT' } }])
  })

  test('repeats what it found for one look after a failure, and a program that hangs holds it up for ten seconds', async () => {
    const { look, programs } = detectorOn('win32', { tasklist: WEBEX_LINE })
    await look()
    // The first look has succeeded by now, so there is a finding to repeat when both programs
    // hang.
    Object.assign(programs, { tasklist: 'hang', 'powershell.exe': 'hang' })
    vi.advanceTimersByTime(11 * SECOND)
    // Not awaited yet: the look cannot end before the clock is moved, and awaiting it here would
    // block the test.
    const late = look()
    // Ten seconds have to be enough for the whole look, though both programs hang.
    await vi.advanceTimersByTimeAsync(10 * SECOND)
    expect(await late).toEqual(['webex', 'meet', 'teams'])
    vi.advanceTimersByTime(SECOND)
    const next = look()
    await vi.advanceTimersByTimeAsync(10 * SECOND)
    // The second failure in a row no longer repeats Webex. Meet and Teams come from the window and
    // the microphone, which still answer.
    expect(await next).toEqual(['meet', 'teams'])
  })
})

/**
 * A service whose detector returns what the test puts into `state`. Looks are made by calling
 * pollOnce, so their number is exact and does not depend on an interval.
 */
function watchedService() {
  const state = { found: [] as DetectedMeeting[], isBlind: false }
  const service = new MeetingDetectionService({
    detectRunningMeetingApps: async () => state.found,
    isBlind: () => state.isBlind,
  })
  const announced: string[] = []
  service.on('meeting-detected', ({ platform }) => announced.push(platform))
  /** So many looks find these calls. */
  async function see(times: number, ...found: DetectedMeeting[]) {
    // Without calls in the arguments this is an empty list, so `see(3)` means three looks that
    // find nothing.
    state.found = found
    for (let look = 0; look < times; look++) await service.pollOnce()
  }
  return { service, state, announced, see }
}

test('a call is announced once, at the second look, and again only after three looks without it', async () => {
  const { service, state, announced, see } = watchedService()
  const changed = vi.fn()
  service.on('active-changed', changed)
  await see(1, ZOOM)
  expect(service.getActiveMeetings()).toEqual([])
  // Neither blind looks nor repeated findings count as the second look, however many there are;
  // otherwise one real sighting could announce a call.
  state.isBlind = true
  await see(5, ZOOM)
  state.isBlind = false
  await see(5, { ...ZOOM, isRepeated: true })
  expect(announced).toEqual([])
  await see(50, ZOOM)
  // Two looks without the call are one too few to end it, and the sighting after them starts the
  // count again. So the call is neither announced nor reported as changed a second time.
  await see(2)
  expect(service.getActiveMeetings()).toEqual([ZOOM])
  await see(1, ZOOM)
  expect([announced, changed.mock.calls.length]).toEqual([['zoom'], 1])
  await see(3)
  expect([service.getActiveMeetings(), changed.mock.calls.length]).toEqual([[], 2])
  // After three empty looks Zoom is a new call, so it is announced again, together with Meet.
  await see(2, ZOOM, MEET)
  expect(announced).toEqual(['zoom', 'zoom', 'meet'])
})

describe('the offer', () => {
  // Puts the watched service behind the real offer: what `see` finds leads to windows and
  // notifications of the fake shell. The main window is set before the detection starts.
  function setUp() {
    const shell = installFakeShell()
    openTestDatabase()
    const main = shell.openWindow()
    setMainWindow(main)
    const stopOverlays = startOverlays()
    const watched = watchedService()
    const { stop } = startMeetingDetection({ activity: { isMeetingDetectionPollPaused: () => false } }, watched.service)
    // The overlay configuration and both recording states live outside the test and would
    // otherwise change what the next one offers.
    onTestFinished(async () => {
      await stop?.()
      await stopOverlays()
      setOverlayConfig({ enabled: false })
      setTrayRecordingFlag(false)
      setRecordingState({ kind: 'none' })
    })
    const bars = () => shell.windows.all().filter(({ options }) => options.overlay)
    /** Presses a button of the bar that is shown. */
    async function press(bar: FakeWindow | undefined, button: 'accept' | 'dismiss') {
      // Without a waiting page nothing happens. A second press calls the same resolver again,
      // which has no effect on a promise already settled.
      answers.get(bar?.page as FakePage)?.(button)
      // Moving the clock by nothing still lets waiting promises and timers that are due run, so
      // the effects of the press can be checked afterwards.
      await vi.advanceTimersByTimeAsync(0)
    }
    const answers = new Map<FakePage, (button: string) => void>()
    // Registered after the main window was opened, so only later windows get this answer. The
    // expression that asks for an answer stays pending until `press`; others get undefined at
    // once.
    shell.windows.on('created', ({ page }) => {
      const fake = page as FakePage
      fake.answerEvaluate = (expression) =>
        expression.includes('answer') ? new Promise((resolve) => answers.set(fake, resolve)) : undefined
    })
    return { shell, main, bars, press, ...watched }
  }

  test('names the event of a call as text, and its button opens the start of the recording once', async () => {
    const { main, bars, press, see } = setUp()
    setOverlayConfig(
      overlayConfig({ bar: { titleWithEvent: '{title} on {platform}', fromCalendarFilesInto: 'Into {collection}' } }),
    )
    // Markup in the title of an event must arrive as text and must not be carried out by the bar's
    // page.
    const eventTitle = '<meta http-equiv=refresh content="0;url=quorvel://record">'
    await see(2, ZOOM)
    // The main page is asked which event belongs to the call, and its reply has to carry the same
    // `requestId`.
    const [[question]] = main.page.pushed(flowOverlays.onResolveMeetingBar.channel) as [[{ requestId: number }]]
    const resolution = { eventTitle, collection: { name: 'Bridges', color: '#60a5fa' } }
    await main.page.call(flowOverlays.meetingBarResolved.channel, question.requestId, resolution)
    await vi.advanceTimersByTimeAsync(0)

    const [bar] = bars()
    const [drawing = ''] = bar?.page.evaluated ?? []
    // The title has to appear as a quoted string in the script, with the text of the template
    // around it.
    expect(drawing).toContain(JSON.stringify(`${eventTitle} on Zoom`))
    expect(drawing).toContain('Into Bridges')
    expect(bar?.options).toMatchObject({ bounds: { x: 680, y: 8 } })
    expect(bar?.page.hasBridge).toBe(false)
    await press(bar, 'accept')
    // The second press must not open the recording page again.
    await press(bar, 'accept')
    expect(main.page.pushed('navigate:to')).toEqual([['/record?tab=meeting&bar=1']])
    expect(bars()).toEqual([])
  })

  test('of two calls at once, the second is offered only after the first was dismissed', async () => {
    const { main, bars, press, see } = setUp()
    await see(2, ZOOM, MEET)
    await vi.advanceTimersByTimeAsync(0)
    const [zoom, ...others] = bars()
    // Both calls were announced in the same look, yet only one bar is open.
    expect([zoom?.page.evaluated[0]?.includes('Zoom'), others]).toEqual([true, []])
    await press(zoom, 'dismiss')
    const [meet] = bars()
    expect(meet?.page.evaluated[0]).toContain('Google Meet has started')
    await press(meet, 'dismiss')
    expect([bars(), main.page.pushed('navigate:to')]).toEqual([[], []])
    // Ends both calls, so that the next two looks announce them afresh.
    await see(3)
    await see(2, ZOOM, MEET)
    await vi.advanceTimersByTimeAsync(0)
    // Accepting differs from dismissing: the offer for the second call does not follow.
    await press(bars()[0], 'accept')
    expect(bars()).toEqual([])
  })

  test.each([
    { name: 'its call ends', act: ({ see }: ReturnType<typeof setUp>) => see(3) },
    { name: 'a recording starts', act: async () => setTrayRecordingFlag(true) },
    { name: 'nobody answers, though the program goes on', act: async () => void vi.advanceTimersByTime(2 * MINUTE) },
  ])('goes when $name', async ({ act }) => {
    const setting = setUp()
    await setting.see(2, ZOOM)
    await vi.advanceTimersByTimeAsync(0)
    // The bar has to be there first, or its absence at the end would prove nothing.
    expect(setting.bars()).toHaveLength(1)
    await act(setting)
    expect(setting.bars()).toEqual([])
  })

  // With `bar=1` the page starts recording by itself; without it the click only opens the page.
  // That part may be sent only while the call is known to go on.
  test.each([
    { name: 'during the call starts its recording', act: () => {}, opened: '/record?tab=meeting&bar=1' },
    {
      name: 'after the call records nothing by itself',
      // Three looks without the call end it, but the notification can still be clicked.
      act: ({ see }: ReturnType<typeof setUp>) => see(3),
      opened: '/record?tab=meeting',
    },
    {
      name: 'after a sleep records nothing by itself',
      // No look has missed the call here. Waking up alone is enough to make its state doubtful.
      act: ({ shell }: ReturnType<typeof setUp>) => shell.power.emit('resume'),
      opened: '/record?tab=meeting',
    },
  ])('is a notification where no window floats, and a click on it $name', async ({ act, opened }) => {
    const setting = setUp()
    const { shell, main, see } = setting
    // Without floating windows the same offer is shown as a notification.
    shell.setSupported('overlays', false)
    startNotifications()
    setOverlayConfig(overlayConfig())
    await see(2, ZOOM)
    await vi.advanceTimersByTimeAsync(MINUTE)
    await act(setting)
    shell.notifications.shown[0]?.onClick?.()
    expect(main.page.pushed('navigate:to')).toEqual([[opened]])
  })

  test('is made neither during a recording nor for a program that the person has switched off', async () => {
    const { shell, bars, see } = setUp()
    openTestDatabase().exec("INSERT INTO desktop_settings (key, value, updated_at) VALUES ('detect_meet', 'false', 0)")
    // Nothing is being recorded yet, so the switch alone has to hold Meet back. Zoom is not
    // switched off and comes only after the recording flag, so there the recording holds it back.
    await see(2, MEET)
    setTrayRecordingFlag(true)
    await see(2, MEET, ZOOM)
    await vi.advanceTimersByTimeAsync(0)
    expect([bars(), shell.notifications.shown]).toEqual([[], []])
  })

  test('a meeting goes on until every call that was noticed during it has ended', async () => {
    const { main, see } = setUp()
    await see(2, MEET)
    // Meet is over before the recording starts, so no call has been noticed during the meeting so
    // far. That must count as still active, or such a meeting would seem finished at once.
    await see(3)
    setRecordingState({ kind: 'meeting' }, main.page)
    expect(isCallStillActive()).toBe(true)
    await see(2, ZOOM, MEET)
    // Zoom has ended, but Meet was noticed during the same meeting and keeps it going.
    await see(3, MEET)
    expect(isCallStillActive()).toBe(true)
    await see(3)
    expect(isCallStillActive()).toBe(false)
    // Eight looks were made during the recording, and the page has to receive its hints
    // repeatedly, not just once at the start.
    expect(main.page.pushed('recorder:meeting-source-hint').length).toBeGreaterThan(3)
  })
})
