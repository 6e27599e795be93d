/*
 * Checks which platform a window title is taken for, if any, with titles of calls, of idle meeting
 * programs and of other pages and programs.
 */
import { expect, test } from 'vitest'
import { meetingPlatformOfTitle } from './meeting-screen-source'

// The last title holds 3, 4 and 3 letters like a Meet code, but no "Meet" before them.
test.each([
  ['Meet - abc-defg-hij - Google Chrome', 'meet'],
  ['Meet – abc-defg-hij — Mozilla Firefox', 'meet'],
  ['meet.google.com/abc-defg-hij', 'meet'],
  ['Zoom Meeting', 'zoom'],
  ['(Meeting) | Microsoft Teams - Chrome', 'teams'],
  ['YouTube campaign (Meeting) | Microsoft Teams', 'teams'],
  ['Webex Meeting - Weekly', 'webex'],
  ['Microsoft Teams - Google Chrome', null],
  ['Chat | Weekly meeting | Microsoft Teams', null],
  ['Activity | Microsoft Teams', null],
  ['teams.microsoft.com - Google Chrome', null],
  ['Zoom Workplace', null],
  ['How to host a Zoom Meeting - YouTube', null],
  ['our-next-job.txt - Notepad', null],
])('"%s" is %s', (title, platform) => {
  expect(meetingPlatformOfTitle(title)).toBe(platform)
})
