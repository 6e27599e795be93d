/*
 * Finds text in an open transcript, marks the matches and steps through them, and where
 * corrections are allowed replaces one match or all of them. `find` and the laid out lines give
 * `matches`; `position` picks the current one, and `useMatchHighlights` marks them in the page and
 * shows the current line. Every replacement goes through `apply`, which calls `correctWords`,
 * reports through `tellReplaced` or `problem`, and then calls `onApplied`. Until the recording has
 * been read again, `corrected` adjusts the count after a single replacement.
 */
import { addTermAndTell } from '@renderer/components/transcript/dictionary/add-term'
import { dictionaryWords } from '@renderer/components/transcript/dictionary/words'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { isFocusLost } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { getT, type MessageKey, useT } from '@renderer/lib/i18n'
import { isEnter, isEscape } from '@renderer/lib/keys'
import { notify } from '@renderer/lib/notify'
import { showLine, whenTranscriptDrawn } from '@renderer/lib/reader/follow-along'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { layOutTranscript, type TranscriptLayout } from '@renderer/lib/reader/transcript-lines'
import { type CorrectedWords, correctWords } from '@renderer/lib/reader/word-corrections'
import { OccurrenceGoneError } from '@renderer/lib/transcript/corrections'
import { answerLearnedTerm, refreshLocalDictionaryCopy } from '@renderer/lib/vocabulary/account-vocabulary'
import { firstIndex } from '@shared/binary-search'
import { errorCode } from '@shared/errors'
import { countMatchesIn, countTranscriptMatches } from '@shared/text/transcript-find'
import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { lineId } from '../use-follow-along'
import { useFindBar } from './find-bar-store'
import { findInLines, type LineMatch, rangeOf } from './find-in-lines'
import { findWords } from './words'

interface FindReplaceBarProps {
  recording: OpenRecording
  /** Without it the bar only finds. */
  canCorrect: boolean
  /** The transcript's lines as they are counted where the text is. */
  texts: string[]
  summaryText: string
  onApplied(): void
}

export function FindReplaceBar({ recording, canCorrect, texts, summaryText, onApplied }: FindReplaceBarProps) {
  const { t } = useT(findWords)
  const { pick, close } = useFindBar()
  // `pick` only fills the first state of the search text, the position and the summary box. Later
  // changes of it do not overwrite what was typed.
  const [find, setFind] = useState(pick?.text ?? '')
  const [replace, setReplace] = useState('')
  const [position, setPosition] = useState(pick?.occurrence ?? 0)
  const [isInSummary, setInSummary] = useState(pick?.fromSummary ?? false)
  /** The question keeps its number while it fades out. */
  const [removal, setRemoval] = useState({ isAsked: false, count: 0 })
  const [problem, setProblem] = useState<MessageKey<typeof findWords> | null>(null)

  const layout = layOutTranscript(recording.detail)
  const matches = useMemo(() => findInLines(layout, find), [layout, find])
  // Tied to the recording object and the search text it was counted for. When either is another
  // one, `added` is 0 and the fresh `matches` count alone.
  const [corrected, setCorrected] = useState({ recording, find, added: 0 })
  // The page shows the old text until it has read the recording again, which may be the same text after an Undo.
  const added = corrected.recording === recording && corrected.find === find ? corrected.added : 0
  const total = matches.length + added
  // `position` may run past the end, and the remainder brings it round: after the last of 3
  // matches, position 3 becomes 0. With no match it is -1, and `matches[-1]` is undefined, so
  // nothing is marked as current.
  const current = total > 0 ? position % total : -1
  const inSummary = canCorrect ? countMatchesIn(summaryText, find) : 0
  const countOfLines = useMemo(() => (canCorrect ? countTranscriptMatches(texts, find) : 0), [canCorrect, texts, find])
  useMatchHighlights(layout, matches, matches[current])

  // Adding `total` keeps the remainder from going negative: from match 0 of 3 a step of -1 gives
  // (0 - 1 + 3) % 3 = 2, the last one.
  const step = (by: number) => total > 0 && setPosition((current + by + total) % total)

  // With `occurrence` one match is replaced, without it all of them. The summary is touched only
  // in the second case, if its box is ticked and it has matches.
  const [apply, isBusy] = useBusyAction(async (occurrence?: number) => {
    setProblem(null)
    try {
      const summary = occurrence === undefined && isInSummary && inSummary > 0
      const place = occurrence === undefined ? {} : { occurrence, matches: total }
      tellReplaced(await correctWords(recording, { find, replace, ...place, summary }))
      if (occurrence !== undefined) {
        // The new words may hold the old ones, as "Jon Smith" does.
        const kept = countMatchesIn(replace, find)
        // Goes on after the new words. Replacing match 0 of 3 by words without the old ones gives
        // kept 0: position stays 0 and `added` falls to -1, so 2 are counted. If the new words
        // hold the old ones once, position becomes 1 and the count stays 3.
        setPosition(occurrence + kept)
        setCorrected({ recording, find, added: added + kept - 1 })
      }
    } catch (error) {
      console.warn('[find-replace] not replaced:', error)
      if (error instanceof OccurrenceGoneError) setProblem('readerReplaceGone')
      else if (errorCode(error) === 'BUSY') setProblem('readerReplaceBusy')
      else setProblem(recording.onlyHere ? 'readerReplaceNotStored' : 'readerReplaceFailed')
    }
    // Runs after a failed attempt too, since the errors are caught above.
    onApplied()
  })

  const findField = useRef<HTMLInputElement>(null)
  const isDone = matches.length + inSummary === 0
  useEffect(() => {
    // The button that replaced the last match would keep the focus from the keyboard.
    if (isDone && !isBusy && (isFocusLost() || document.activeElement?.matches(':disabled'))) findField.current?.focus()
  }, [isDone, isBusy])

  function replaceAll() {
    // An empty replacement deletes the matches, so the question comes first. Its number includes
    // the summary only when the box is ticked, as `apply` does.
    if (replace) void apply()
    else setRemoval({ isAsked: true, count: matches.length + (isInSummary ? inSummary : 0) })
  }

  function onKeyDown(event: KeyboardEvent) {
    // The Escape that closes the question comes here too.
    if (!isEscape(event.nativeEvent) || !event.currentTarget.contains(event.target as Node)) return
    event.stopPropagation()
    close()
  }

  // One match can only be named where both count alike.
  const canReplaceOne = total > 0 && matches.length === countOfLines
  const count = { position: current + 1, count: total }
  return (
    <search
      data-find-replace-bar
      aria-label={t(canCorrect ? 'readerFindMenu' : 'readerFindMenuReadOnly')}
      onKeyDown={onKeyDown}
      className="flex flex-wrap items-center gap-x-4 gap-y-2 border-line border-b px-gutter py-2.5"
    >
      <div className="flex min-w-64 flex-1 items-center gap-1">
        <Input
          ref={findField}
          autoFocus={!pick}
          dir="auto"
          value={find}
          aria-label={t('readerFind')}
          placeholder={t('readerFind')}
          onChange={({ target }) => {
            setFind(target.value)
            setPosition(0)
          }}
          onKeyDown={(event) => isEnter(event.nativeEvent) && step(event.shiftKey ? -1 : 1)}
        />
        <output className="min-w-20 shrink-0 px-1 text-center text-small text-tx2 tabular-nums">
          {find.trim() && (total > 0 ? t('readerFindCount', count) : t('readerFindNone'))}
        </output>
        <IconButton size="sm" label={t('readerFindPrevious')} disabled={!matches.length} onClick={() => step(-1)}>
          <ChevronUp />
        </IconButton>
        <IconButton size="sm" label={t('readerFindNext')} disabled={!matches.length} onClick={() => step(1)}>
          <ChevronDown />
        </IconButton>
      </div>
      {canCorrect && (
        <div className="flex min-w-72 flex-1 items-center gap-2">
          <Input
            autoFocus={Boolean(pick)}
            dir="auto"
            value={replace}
            aria-label={t('readerReplaceWith')}
            placeholder={t('readerReplaceWith')}
            onChange={({ target }) => setReplace(target.value)}
            onKeyDown={(event) => isEnter(event.nativeEvent) && replace && canReplaceOne && void apply(current)}
          />
          <Button disabled={!canReplaceOne || isBusy} onClick={() => apply(current)}>
            {t('readerReplaceOne')}
          </Button>
          <Button loading={isBusy} disabled={isDone} onClick={replaceAll}>
            {t('readerReplaceAll')}
          </Button>
        </div>
      )}
      <IconButton size="sm" label={t('readerFindClose')} shortcut="Esc" onClick={close}>
        <X />
      </IconButton>
      {inSummary > 0 && (
        // biome-ignore lint/a11y/noLabelWithoutControl: the box is a button, which a label may hold
        <label className="flex basis-full items-center gap-2.5">
          <Checkbox checked={isInSummary} onCheckedChange={(isChecked) => setInSummary(isChecked === true)} />
          {t('readerReplaceSummary', { count: inSummary })}
        </label>
      )}
      {problem && (
        <p role="alert" className="basis-full text-bad">
          {t(problem)}
        </p>
      )}
      <ConfirmDialog
        open={removal.isAsked}
        onOpenChange={(isAsked) => setRemoval({ ...removal, isAsked })}
        variant="destructive"
        title={t('readerRemoveAllTitle', { count: removal.count })}
        description={t('readerRemoveAllBody')}
        confirmText={t('v2ReaderLangRemoveConfirm')}
        onConfirm={() => apply()}
        onCloseAutoFocus={(event) => {
          // With nothing left to replace, the button that opened the question is disabled and
          // cannot take the focus back, so the find field gets it.
          if (!isDone) return
          event.preventDefault()
          findField.current?.focus()
        }}
      />
    </search>
  )
}

/** Also what the correction means for the dictionary. */
function tellReplaced({ replacements, summaryReplacements, glossary, undo }: CorrectedWords): void {
  // `getT` and not the `useT` hook, because this runs after an await, outside rendering.
  const { t } = getT(findWords)
  const title = t('readerReplaced', { count: replacements + summaryReplacements })
  const term = glossary?.term ?? ''
  if (glossary?.action === 'added') {
    void refreshLocalDictionaryCopy().catch((error) => console.warn('[find-replace] dictionary copy:', error))
    const body = t('readerLearned', { term, count: glossary.corrections })
    const takeOut = { label: t('readerLearnedUndo'), onClick: () => takeBack(term) }
    notify('success', title, { body, action: takeOut, cancel: undo })
  } else if (glossary) {
    const label = getT(dictionaryWords).t('v2DictAdd')
    const body = t('readerNewTerm', { term })
    notify('success', title, { body, action: { label, onClick: () => void addTermAndTell(term) }, cancel: undo })
  } else {
    notify(replacements + summaryReplacements > 0 ? 'success' : 'info', title, { action: undo })
  }
}

/**
 * Asks to withdraw only the learned term; the notice carries `undo` separately. A failure gets a
 * notice of its own.
 */
async function takeBack(term: string): Promise<void> {
  try {
    await answerLearnedTerm(term, 'undo')
  } catch (error) {
    console.warn('[find-replace] learned term not taken back:', error)
    notify('error', getT(findWords).t('readerLearnedUndoFailed', { term }))
  }
}

/**
 * Names in `CSS.highlights`, which the whole document shares. A stylesheet can reach these marks
 * only through `::highlight()` with the same name.
 */
const ALL_MATCHES = 'reader-find'
const CURRENT_MATCH = 'reader-find-current'

/**
 * Marks the matches, without an element for any of them, and keeps the current one in view. Only the parts of the text
 * that the browser draws get marks: with thousands of them, every change of the page would take long to paint.
 */
function useMatchHighlights(layout: TranscriptLayout, matches: LineMatch[], current: LineMatch | undefined) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed text is drawn anew, and its ranges are gone
  useEffect(() => {
    let frame = 0
    const mark = () => {
      // Setting a name again replaces its earlier highlight, so no old ranges have to be removed.
      // A match without a range in the page falls out through the empty array.
      CSS.highlights.set(ALL_MATCHES, new Highlight(...drawnMatches(matches).flatMap((match) => rangeOf(match) ?? [])))
    }
    // Scrolling can bring several parts into view at once; cancelling the waiting frame turns
    // their events into one pass over the matches.
    const markSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(mark)
    }
    const cancel = whenTranscriptDrawn(document, mark)
    document.addEventListener('contentvisibilityautostatechange', markSoon)
    return () => {
      cancel()
      cancelAnimationFrame(frame)
      document.removeEventListener('contentvisibilityautostatechange', markSoon)
    }
  }, [layout, matches])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same
  useEffect(() => {
    if (!current) return
    return whenTranscriptDrawn(document, () => {
      const range = rangeOf(current)
      const highlight = new Highlight(...(range ? [range] : []))
      // Above the 0 that a highlight has by default, so the current match is painted over the mark
      // for all matches.
      highlight.priority = 1
      CSS.highlights.set(CURRENT_MATCH, highlight)
      const line = document.getElementById(lineId(current.line.index))
      if (line) showLine(line)
    })
  }, [layout, current])

  const isMarked = current !== undefined
  // The effect above returns early when there is no current match and leaves the last mark
  // standing, so it is removed here. Depending on the boolean keeps this from running at each
  // step.
  useEffect(() => {
    if (!isMarked) CSS.highlights.delete(CURRENT_MATCH)
  }, [isMarked])
  useEffect(
    () => () => {
      CSS.highlights.delete(ALL_MATCHES)
      CSS.highlights.delete(CURRENT_MATCH)
    },
    [],
  )
}

function drawnMatches(matches: LineMatch[]): LineMatch[] {
  const parts = [...document.querySelectorAll<HTMLElement>('[data-reader-part]')]
  const firstMatches = parts.map(({ dataset }) =>
    firstIndex(matches, ({ line }) => line.index >= Number(dataset.readerPart)),
  )
  // The first child is asked, not the part: when the browser skips a part, it is the content
  // inside that is not drawn.
  return parts.flatMap((part, index) =>
    part.firstElementChild?.checkVisibility({ contentVisibilityAuto: true })
      ? matches.slice(firstMatches[index], firstMatches[index + 1])
      : [],
  )
}
