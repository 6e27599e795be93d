/** Writes screenshots, marks and turns into the notes, each with its time and what was being said. */

import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { isMeetingLive, useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { momentNodes, quoteAt, quoteLine, takeUnwrittenMarks } from '@renderer/meeting/state/moments'
import { resolveTurnDisplayName } from '@renderer/meeting/state/turn-names'
import { screenshotTitle } from '@shared/notes/pictures'
import { type Milliseconds, type Seconds, toMilliseconds } from '@shared/time/durations'

/** After Stop it is a plain picture. `askedAt`: see `insertAtCursor`. */
export function insertScreenshot(
  editor: NotesEditorHandle | null,
  src: string,
  time: Seconds,
  askedAt?: Milliseconds,
): void {
  if (!editor) return
  const image = { src, title: screenshotTitle(time) }
  const atMs = toMilliseconds(time)
  if (isMeetingLive()) editor.insertAtCursor(momentNodes(atMs, quoteAt(atMs), image), askedAt)
  else editor.insertImage(image, { askedAt })
}

/** All of its words, where the quote of a moment is cut short. */
export function insertTurn(editor: NotesEditorHandle | null, turn: TranscriptTurn): void {
  const speaker = resolveTurnDisplayName(turn, useMeetingStore.getState().speakerNames)
  editor?.insertAtEnd(momentNodes(turn.startMs, quoteLine(speaker, turn.text)))
  editor?.scrollToEnd()
}

/** Marks that were set while the editor was not there go to the end of the notes, in one step and only once. */
export function writeMarksKeptOffPage(editor: NotesEditorHandle): void {
  if (!editor.isDestroyed) editor.insertAtEnd(takeUnwrittenMarks())
}
