/*
 * Settles, before a meeting starts, whether its screen is recorded and from which source. The
 * checks run in a fixed order, and the first that gives an answer ends the search: the switch, the
 * person's pick, an automatic pick, then a question. Everything is read through injected
 * functions, which by default reach the page's stores and the desktop bridge.
 */
import { desktop } from '@renderer/lib/desktop'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import type { MeetingScreenAutoSource } from '@shared/recordings/meeting-screen-source'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { type StartPick, useMeetingScreenStore } from './start-store'

export type MeetingScreenStart =
  | { kind: 'off' }
  | { kind: 'source'; source: ScreenCaptureSource }
  | { kind: 'without-video'; reason: 'unattended' | 'chosen' }
  | { kind: 'cancel' }

export interface MeetingScreenStartDeps {
  enabled(): boolean
  /** What the person has picked. */
  selected(): ScreenCaptureSource | null
  resolveAuto(): Promise<MeetingScreenAutoSource | null>
  askBeforeStart(): Promise<StartPick>
}

const PAGE_DEPS: MeetingScreenStartDeps = {
  enabled: () => useMeetingScreenStore.getState().enabled,
  selected: () => useScreenRecordingStore.getState().selectedSource,
  resolveAuto: () => desktop.recorder.resolveMeetingSource(),
  askBeforeStart: () => useMeetingScreenStore.getState().askBeforeStart(),
}

/** Whoever wants the screen recorded gets no meeting without it, unless they say so or nobody is there to ask. */
export async function decideMeetingScreenStart(
  { isUnattended = false } = {},
  deps: MeetingScreenStartDeps = PAGE_DEPS,
): Promise<MeetingScreenStart> {
  if (!deps.enabled()) return { kind: 'off' }
  const selected = deps.selected()
  if (selected) return { kind: 'source', source: selected }

  // A failed lookup counts as finding nothing, so the start goes on to the question instead of
  // throwing.
  const auto = await deps.resolveAuto().catch((error: unknown) => {
    console.warn('[MeetingScreen] no screen source could be picked automatically:', error)
    return null
  })
  if (auto) return { kind: 'source', source: { ...auto.source, thumbnail: '' } }
  if (isUnattended) return { kind: 'without-video', reason: 'unattended' }

  const answer = await deps.askBeforeStart()
  if (answer === 'without-video') return { kind: 'without-video', reason: 'chosen' }
  // Read again, since the selection was null before the question. An answer of `picked` with
  // nothing selected cancels the start.
  const picked = answer === 'picked' ? deps.selected() : null
  return picked ? { kind: 'source', source: picked } : { kind: 'cancel' }
}
