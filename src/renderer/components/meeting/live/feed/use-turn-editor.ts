import { useMeetingSession } from '@renderer/meeting/session/session-store'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'

export interface TurnEdit {
  /** The turn's text, a speaker for this turn alone, or the name of its label. */
  kind: 'text' | 'override' | 'label'
  index: number
  /** The name that a name field opens with. */
  initial: string
}

/** The same object for the feed's whole life, so that it redraws no block. */
export interface TurnEditor {
  begin(kind: TurnEdit['kind'], index: number): void
  /** Null changes nothing. */
  finish(value: string | null, byKey: boolean): void
  /** Takes the turn's own speaker away. */
  revert(index: number): void
}

export interface TurnEditInput {
  turns: readonly TranscriptTurn[]
  speakerNames: Record<string, string>
  onEditTurn(index: number, text: string): void
  /** Null removes the name. */
  onSetSpeakerOverride(turnOrder: number, name: string | null): void
  onRenameSpeaker(label: string, name: string): void
}

export function findTurnElement(list: Element | null, index: number): HTMLElement | null {
  return list?.querySelector(`[data-turn-index="${index}"]`) ?? null
}

/** One edit at a time. When it ends by a key, the focus goes to its turn. */
export function useTurnEditor(input: TurnEditInput, list: RefObject<HTMLElement | null>) {
  const [edit, setEdit] = useState<TurnEdit | null>(null)
  const latest = useRef({ ...input, edit })
  useLayoutEffect(() => {
    latest.current = { ...input, edit }
  })

  const [editor] = useState<TurnEditor>(() => ({
    begin(kind, index) {
      const { turns, speakerNames } = latest.current
      const { speaker = '', speakerOverride } = turns[index] ?? {}
      setEdit({ kind, index, initial: (kind === 'label' ? speakerNames[speaker] : speakerOverride) ?? '' })
    },
    finish(value, byKey) {
      const { edit } = latest.current
      if (!edit) return
      if (value !== null) applyEdit(latest.current, edit, value)
      if (!byKey) return setEdit(null)
      flushSync(() => setEdit(null))
      findTurnElement(list.current, edit.index)?.focus()
    },
    revert(index) {
      flushSync(() => applyEdit(latest.current, { kind: 'override', index }, ''))
      findTurnElement(list.current, index)?.focus()
    },
  }))

  // What is typed later comes too late for the save.
  const isStopped = useMeetingSession(({ stoppedAt }) => stoppedAt !== null)
  return { edit: isStopped ? null : edit, editor }
}

function applyEdit(input: TurnEditInput, { kind, index }: Omit<TurnEdit, 'initial'>, value: string): void {
  const { speaker, turnOrder } = input.turns[index] ?? {}
  if (kind === 'text' && value) input.onEditTurn(index, value)
  if (kind === 'override' && turnOrder !== undefined) input.onSetSpeakerOverride(turnOrder, value || null)
  if (kind === 'label' && speaker) input.onRenameSpeaker(speaker, value)
}
