/*
 * Words the offer to record a noticed call and puts it in a small overlay window. The caller first
 * has the text made from the platform and what is known of the event, then hands it over with two
 * callbacks. The window is drawn, shown, asked for its answer and destroyed in the background,
 * while the caller keeps a handle to close it sooner.
 */
import type { MeetingBarResolution } from '@bridge/namespaces/flow-overlays'
import { runInBackground } from '@main/background'
import { getOverlayConfig } from '@main/overlays/config'
import { createOverlayWindow } from '@main/overlays/overlay-window'
import { getShell } from '@main/shell'
import { getMainStringsLocale, mainText } from '@main/strings'
import type { Size } from '@shared/geometry'
import { fillMainString } from '@shared/main-strings'
import { directionOf } from '@shared/messages/locale'
import { DEFAULT_OVERLAY_PALETTE } from '@shared/overlays/config'
import { MEETING_PLATFORM_NAMES, type MeetingScreenPlatform } from '@shared/recordings/meeting-screen-source'

const SIZE: Size = { width: 560, height: 66 }
/**
 * For the plainer words, chosen by the same test for labels as in `describeMeeting`.
 */
const PLAIN_SIZE: Size = { width: 420, height: 60 }
const GAP_ABOVE = 8

interface MeetingBarText {
  title: string
  detail: string
  collectionColor?: string
  accept: string
  dismiss: string
}

export interface MeetingBar {
  close(): void
}

/** Without the labels of the page, which may not have loaded yet, the bar has plainer words of its own. */
export function describeMeeting(platform: MeetingScreenPlatform, known: MeetingBarResolution | null): MeetingBarText {
  const name = MEETING_PLATFORM_NAMES[platform]
  const labels = getOverlayConfig()?.labels.bar
  if (!labels) {
    return {
      title: mainText('meetingNoticedTitle', { platform: name }),
      detail: mainText('meetingNoticedDetail'),
      accept: mainText('meetingNoticedTakeNotes'),
      dismiss: mainText('meetingNoticedDismiss'),
    }
  }
  const { eventTitle, collection, recordLabel } = known ?? { eventTitle: null, collection: null }
  const fill = (label: string) =>
    fillMainString(label, { platform: name, title: eventTitle ?? '', collection: collection?.name ?? '' })
  const fromCalendar = collection ? fill(labels.fromCalendarFilesInto) : labels.fromCalendar
  // Only a null title means no event. The detail then says so, even if a collection is known.
  return {
    title: fill(eventTitle === null ? labels.titlePlatformOnly : labels.titleWithEvent),
    detail: eventTitle === null ? labels.notOnCalendar : fromCalendar,
    collectionColor: collection?.color,
    accept: recordLabel ?? labels.record,
    dismiss: labels.dismiss,
  }
}

/** A bar at the top of the main screen. `onClosed` follows however it closes. */
export function showMeetingNotificationBar(
  text: MeetingBarText,
  onAccept: () => void,
  onClosed: () => void,
): MeetingBar {
  const { workArea } = getShell().displays.primary()
  const size = getOverlayConfig()?.labels.bar ? SIZE : PLAIN_SIZE
  // On a work area 1920 wide that starts at 0, the wide bar gets x = (1920 - 560) / 2 = 680.
  const x = Math.round(workArea.x + (workArea.width - size.width) / 2)
  const bounds = { ...size, x, y: workArea.y + GAP_ABOVE }
  const window = createOverlayWindow({ content: { file: 'resources/meeting-bar.html' }, bounds })
  window.once('closed', onClosed)

  // JSON makes the argument a literal, so quotes in a title do not end the script early. Without
  // an argument it reads `bar.answer(undefined)`.
  const call = (exported: string, argument?: unknown) =>
    window.page.evaluate(`import('./meeting-bar.js').then((bar) => bar.${exported}(${JSON.stringify(argument)}))`)
  runInBackground('[MeetingNotificationBar] asking', async () => {
    const { palette = DEFAULT_OVERLAY_PALETTE, locale = getMainStringsLocale() } = getOverlayConfig() ?? {}
    try {
      // Drawn before it is shown, so that no empty bar appears.
      await call('draw', { ...text, palette, direction: directionOf(locale) })
      window.show()
      if ((await call('answer')) === 'accept' && !window.isDestroyed()) onAccept()
    } catch (error) {
      // Closing the bar may break off a pending call to its page, which is no failure.
      if (!window.isDestroyed()) throw error
    } finally {
      // Comes after `onAccept`, so what that clears is gone before `onClosed` moves on.
      window.destroy()
    }
  })
  return { close: () => window.destroy() }
}
