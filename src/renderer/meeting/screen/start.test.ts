import { getT } from '@renderer/lib/i18n'
import type { MeetingScreenAutoSource } from '@shared/recordings/meeting-screen-source'
import { SCREEN, WINDOW } from '@test/pages/fake-screen-capture'
import { expect, test } from 'vitest'
import { meetingScreenSourceWords, sourceWordsText } from './source-text'
import { decideMeetingScreenStart, type MeetingScreenStartDeps } from './start-decision'
import type { StartPick } from './start-store'
import { meetingScreenWords } from './words'

const CALL = { id: 'window:9:0', name: 'Meet - abc-defg-hij - Chromium', display_id: '' }
const MEET: MeetingScreenAutoSource = { kind: 'meeting-window', platform: 'meet', source: CALL }
const DISPLAY: MeetingScreenAutoSource = { kind: 'screen', displayNumber: 2, source: SCREEN }

interface Given {
  isOff?: boolean
  selected?: typeof WINDOW
  auto?: MeetingScreenAutoSource | null | Error
  answer?: StartPick
  /** While the person was asked. */
  picks?: typeof WINDOW
  isUnattended?: boolean
}

test.each<[Given, object]>([
  [{ isOff: true, selected: WINDOW }, { kind: 'off' }],
  [
    { selected: WINDOW, auto: new Error('not asked') },
    { kind: 'source', source: WINDOW },
  ],
  [{ auto: MEET }, { kind: 'source', source: { ...CALL, thumbnail: '' } }],
  [
    { auto: new Error('no display'), isUnattended: true },
    { kind: 'without-video', reason: 'unattended' },
  ],
  [
    { auto: null, answer: 'without-video' },
    { kind: 'without-video', reason: 'chosen' },
  ],
  [
    { auto: null, answer: 'picked', picks: WINDOW },
    { kind: 'source', source: WINDOW },
  ],
  [{ auto: null, answer: 'picked' }, { kind: 'cancel' }],
  [{ auto: null, answer: 'cancel', picks: WINDOW }, { kind: 'cancel' }],
])('a meeting with %o starts with %o', async (given, start) => {
  let { selected = null } = given as { selected?: typeof WINDOW | null }
  const deps: MeetingScreenStartDeps = {
    enabled: () => !given.isOff,
    selected: () => selected,
    async resolveAuto() {
      if (given.auto instanceof Error) throw given.auto
      return given.auto ?? null
    },
    async askBeforeStart() {
      selected = given.picks ?? null
      return given.answer ?? 'cancel'
    },
  }
  expect(await decideMeetingScreenStart({ isUnattended: given.isUnattended }, deps)).toEqual(start)
})

test.each([
  [null, null, 'Choose a screen or a window'],
  [null, DISPLAY, 'Entire screen (Display 2)'],
  [CALL, MEET, 'Google Meet window'],
  [WINDOW, MEET, 'Budget 2027'],
])('%o beside the automatic %o reads "%s"', (selected, auto, text) => {
  expect(sourceWordsText(getT(meetingScreenWords).t, meetingScreenSourceWords(selected, auto))).toBe(text)
})
