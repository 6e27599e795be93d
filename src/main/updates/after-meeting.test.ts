import { MINUTE } from '@shared/time/durations'
import { expect, test } from 'vitest'
import { createUpdateAfterMeeting, POST_MEETING_DOWNLOAD_WINDOW_MS, UPDATE_RECHECK_AFTER_MS } from './after-meeting'

function setUp() {
  const world = {
    now: 0,
    downloaded: null as string | null,
    lastCheckAt: null as number | null,
    isTranscribingFile: false,
  }
  const seen: string[] = []
  const controller = createUpdateAfterMeeting({
    getDownloadedVersion: () => world.downloaded,
    getLastCheckAt: () => world.lastCheckAt,
    checkForUpdates() {
      world.lastCheckAt = world.now
      seen.push('check')
    },
    isBusy: () => false,
    isTranscribingFile: () => world.isTranscribingFile,
    install: () => world.downloaded !== null,
    offer: (version) => seen.push(`offer ${version}`),
    withdraw: () => seen.push('withdraw'),
    now: () => world.now,
  })
  const download = (version: string, afterMs = MINUTE) => {
    world.now += afterMs
    world.downloaded = version
    controller.onUpdateDownloaded()
  }
  return { world, seen, controller, download }
}

test.each<[string, (setup: ReturnType<typeof setUp>) => unknown, string[]]>([
  ['soon after it', ({ download }) => download('2.0.0'), ['check', 'offer 2.0.0']],
  ['long after it', ({ download }) => download('2.0.0', POST_MEETING_DOWNLOAD_WINDOW_MS + 1), ['check']],
  [
    'while a file is transcribed',
    ({ world, download }) => {
      world.isTranscribingFile = true
      download('2.0.0')
    },
    ['check'],
  ],
  ['after the next one began', ({ controller, download }) => [controller.onBusy(), download('2.0.0')], ['check']],
])('a meeting ends, and a download comes %s', (_when, then, expected) => {
  const setup = setUp()
  setup.controller.onMeetingSaved()
  then(setup)
  expect(setup.seen).toEqual(expected)
})

test('an offer comes only at the end of a meeting, goes with the next, and stays away after "Later"', () => {
  const { world, seen, controller, download } = setUp()
  world.lastCheckAt = 0
  download('2.0.0')
  expect(seen).toEqual([])

  controller.onMeetingSaved()
  controller.onMeetingSaved()
  controller.onBusy()
  controller.onMeetingSaved()
  expect(seen.splice(0)).toEqual(['offer 2.0.0', 'withdraw', 'offer 2.0.0'])

  controller.later('2.0.0')
  world.now += UPDATE_RECHECK_AFTER_MS
  controller.onMeetingSaved()
  download('2.0.1')
  expect(seen).toEqual(['check', 'offer 2.0.1'])
})
