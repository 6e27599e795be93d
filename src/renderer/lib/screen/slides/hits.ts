import type { SlideHit } from '@bridge/namespaces/screenshot-text'
import { recordingHref, screenEditorHref } from '@renderer/lib/navigation/open-recording'
import { clockText } from '@shared/time/clock'

/** The reader at that slide, or the editor of a screen recording that is only on this computer. */
export function slideHitHref({ target, atSeconds, screenshotId }: SlideHit): string {
  if (target.kind === 'session') return screenEditorHref(target.sessionId)
  const place = new URLSearchParams({ tab: 'screenshots', ...(screenshotId && { shot: screenshotId }) })
  return `${recordingHref(target.transcriptId, atSeconds)}&${place}`
}

/** For each recording in the cloud, a line about its first hit. `onSlideAt` words where that is. */
export function slideLinesByRecording(
  hits: readonly SlideHit[],
  onSlideAt: (clock: string) => string,
): Map<string, string> {
  const lines = new Map<string, string>()
  for (const { target, atSeconds, excerpt } of hits) {
    if (target.kind !== 'cloud' || lines.has(target.transcriptId)) continue
    lines.set(target.transcriptId, `${onSlideAt(clockText(atSeconds))}: ${excerpt}`)
  }
  return lines
}
