import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { explainError } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { useTranscript } from '@renderer/lib/library/detail'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { bareSpeakerLabel, isPlaceholderName } from '@shared/speakers/labels'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { inboxWords } from './words'

/** Enough to know what the recording is about. */
const PREVIEW_LINES = 8

/** What the pane shows: the row that has the focus, with the words of its buttons that can be pressed. */
interface SuggestionSelection {
  transcriptId: string
  title: string
  accept: string | null
  reject: string | null
}

interface Selected {
  selection: SuggestionSelection | null
  /** As if its key had been pressed in the row. */
  answer(which: 'accept' | 'reject'): void
}

/** Follows the focus through the rows of the inbox, and what changes inside the one that has it. */
export function useSuggestionSelection(list: RefObject<HTMLElement | null>, isOn: boolean): Selected {
  const [selection, setSelection] = useState<SuggestionSelection | null>(null)
  const row = useRef<HTMLElement | null>(null)

  useEffect(() => {
    const element = list.current
    if (!isOn || !element) return
    const read = () => {
      if (!row.current?.isConnected) return
      const next = readTriageRow(row.current)
      // Drawing the same again touches the fields of the row, which would be read as a change for ever.
      setSelection((shown) => (isSame(shown, next) ? shown : next))
    }
    const changes = new MutationObserver(read)
    const follow = ({ target }: FocusEvent) => {
      const focused = (target as HTMLElement).closest<HTMLElement>('[data-triage-row]')
      if (!focused || focused === row.current) return
      row.current = focused
      changes.disconnect()
      changes.observe(focused, { attributes: true, characterData: true, childList: true, subtree: true })
      read()
    }
    element.addEventListener('focusin', follow)
    return () => {
      element.removeEventListener('focusin', follow)
      changes.disconnect()
      row.current = null
      setSelection(null)
    }
  }, [list, isOn])

  return {
    selection,
    answer: (which) => row.current?.querySelector<HTMLElement>(`[data-triage=${which}]`)?.click(),
  }
}

function isSame(a: SuggestionSelection | null, b: SuggestionSelection | null): boolean {
  if (!a || !b) return a === b
  return a.transcriptId === b.transcriptId && a.title === b.title && a.accept === b.accept && a.reject === b.reject
}

function readTriageRow(row: HTMLElement): SuggestionSelection | null {
  const links = '[data-triage=open]'
  const link = row.querySelector(links) ?? row.closest('[data-triage-group]')?.querySelector(links)
  const transcriptId = link?.getAttribute('data-preview-transcript')
  if (!transcriptId) return null
  const labelOf = (which: string) =>
    row.querySelector<HTMLButtonElement>(`[data-triage=${which}]:enabled`)?.textContent?.trim() || null
  // Beside it, the link has the day.
  const title = link?.querySelector('bdi')?.textContent ?? ''
  return { transcriptId, title, accept: labelOf('accept'), reject: labelOf('reject') }
}

export function SuggestionPreview({ selection: { selection, answer } }: { selection: Selected }) {
  const { t } = useT(inboxWords)
  return (
    <aside
      aria-label={t('v2LibraryPreviewLabel')}
      className="mb-5 flex w-95 shrink-0 flex-col gap-4 overflow-y-auto rounded-card bg-card p-6 inset-ring inset-ring-line"
    >
      {selection ? (
        <>
          <Body key={selection.transcriptId} {...selection} />
          <footer className="mt-auto flex gap-2 empty:hidden">
            {selection.accept && (
              <Button variant="main" onClick={() => answer('accept')}>
                {selection.accept}
              </Button>
            )}
            {selection.reject && (
              <Button variant="ghost" onClick={() => answer('reject')}>
                {selection.reject}
              </Button>
            )}
          </footer>
        </>
      ) : (
        <EmptyState accent title={t('v2InboxPreviewEmpty')} className="m-auto" />
      )}
    </aside>
  )
}

function Body({ transcriptId, title }: Pick<SuggestionSelection, 'transcriptId' | 'title'>) {
  const { data, error, isPending } = useTranscript(transcriptId)
  return (
    <>
      <h2 className="wrap-anywhere font-strong text-lead">
        <bdi>{title}</bdi>
      </h2>
      {isPending && <Skeleton className="w-4/5" />}
      {error && !data && (
        <p role="alert" className="text-tx2">
          {explainError(error)}
        </p>
      )}
      <ol className="flex flex-col gap-3 text-read">
        {previewLines(data).map(({ speaker, text }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change their order
          <li key={index} className="wrap-anywhere">
            {speaker && <bdi className="block font-strong text-small text-tx2">{speaker}</bdi>}
            {text}
          </li>
        ))}
      </ol>
    </>
  )
}

type Previewed = Pick<TranscriptDetail, 'segments' | 'speakers' | 'fullText'>

/** How the recording begins. */
export function previewLines(
  detail: Previewed | undefined,
  most = PREVIEW_LINES,
): { speaker?: string; text: string }[] {
  if (!detail) return []
  const names = new Map(
    (detail.speakers ?? [])
      .filter(({ label, displayName }) => displayName?.trim() && !isPlaceholderName(displayName, label))
      .map(({ label, displayName }) => [bareSpeakerLabel(label).toLowerCase(), displayName?.trim()]),
  )
  const spoken = (detail.segments ?? []).filter(({ text }) => text?.trim()).slice(0, most)
  const lines = spoken.map(({ speaker, text }) => {
    const letter = speaker ? bareSpeakerLabel(speaker) : ''
    return { speaker: names.get(letter.toLowerCase()) ?? (letter || undefined), text: text.trim() }
  })
  if (lines.length > 0) return lines
  const texts = (detail.fullText ?? '').split(/\n+/).map((text) => text.trim())
  return texts
    .filter(Boolean)
    .slice(0, most)
    .map((text) => ({ text }))
}
