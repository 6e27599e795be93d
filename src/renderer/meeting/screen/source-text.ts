/*
 * Turns the picked or automatically found screen source into the text shown for it. One pure
 * function reduces the two candidates to a tagged description, a second translates it, and the
 * hooks feed both from the stores, so the text follows their changes. The hooks for the next
 * meeting take the pick from the recording store, while the one for a running meeting takes the
 * source from the live store; both compare it with the same automatic pick.
 */
import { useT } from '@renderer/lib/i18n'
import type { Translator } from '@renderer/lib/i18n/translator'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import type { MeetingScreenAutoSource, MeetingScreenPlatform } from '@shared/recordings/meeting-screen-source'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { useMeetingScreenLive } from './live-store'
import { useMeetingScreenStore } from './start-store'
import { meetingScreenWords } from './words'

const PLATFORM_NAMES: Record<MeetingScreenPlatform, string> = {
  zoom: 'Zoom',
  teams: 'Microsoft Teams',
  webex: 'Webex',
  slack: 'Slack',
  discord: 'Discord',
  meet: 'Google Meet',
}

type MeetingScreenSourceWords =
  | { kind: 'meeting-window'; app: string }
  | { kind: 'screen'; displayNumber: number }
  | { kind: 'named'; name: string }
  | { kind: 'none' }

type Named = Pick<ScreenCaptureSource, 'id' | 'name'>

/** The automatic pick reads the same when the person has picked it too. */
export function meetingScreenSourceWords(
  selected: Named | null,
  auto: MeetingScreenAutoSource | null,
): MeetingScreenSourceWords {
  // With no automatic pick the right side is undefined, so whatever was selected is shown by its
  // own name.
  if (selected && selected.id !== auto?.source.id) return { kind: 'named', name: selected.name }
  if (!auto) return { kind: 'none' }
  return auto.kind === 'screen'
    ? { kind: 'screen', displayNumber: auto.displayNumber }
    : { kind: 'meeting-window', app: PLATFORM_NAMES[auto.platform] }
}

export function sourceWordsText(
  t: Translator<typeof meetingScreenWords>['t'],
  words: MeetingScreenSourceWords,
): string {
  switch (words.kind) {
    case 'meeting-window':
      return t('meetingScreenMeetingWindow', { app: words.app })
    case 'screen':
      return t('meetingScreenEntireScreen', { n: words.displayNumber })
    case 'named':
      return words.name
    case 'none':
      return t('meetingScreenChooseSource')
  }
}

/** What the next meeting records, or null while that is still to be chosen. */
export function useNextScreenText(): string | null {
  const { t } = useT(meetingScreenWords)
  const words = useSourceWords(useScreenRecordingStore((recording) => recording.selectedSource))
  // Null instead of the prompt, so that the chip can show the prompt bare and not wrapped as if it
  // were the name of a source.
  return words.kind === 'none' ? null : sourceWordsText(t, words)
}

/** "Screen: Google Meet window". */
export function useMeetingScreenChipText(): string {
  const { t } = useT(meetingScreenWords)
  const source = useNextScreenText()
  return source ? t('meetingScreenSourceChip', { source }) : t('meetingScreenChooseSource')
}

/** What the running meeting records. */
export function useRecordedScreenText(): string {
  const { t } = useT(meetingScreenWords)
  // The live store holds null until a first video has started; the text then falls back to the
  // automatic pick, or to the prompt.
  return sourceWordsText(t, useSourceWords(useMeetingScreenLive((screen) => screen.source)))
}

function useSourceWords(selected: Named | null): MeetingScreenSourceWords {
  return meetingScreenSourceWords(
    selected,
    useMeetingScreenStore((screen) => screen.auto),
  )
}
