/*
 * Shows the running transcript and carries out what a person does with a turn. Events on the
 * scroller come back from `useTurnEvents` with the index of a turn: a pick adds it to the notes,
 * an edit opens the turn editor, and the menu offers both along with copying and the dictionary.
 * These parts affect each other: the follow hook is told whether a menu is open, and an open edit
 * hides the button that leads to the newest words.
 */
import { AddToDictionaryDialog } from '@renderer/components/transcript/dictionary/AddToDictionaryDialog'
import { dictionaryWords } from '@renderer/components/transcript/dictionary/words'
import { Button } from '@renderer/components/ui/Button'
import { ContextMenu } from '@renderer/components/ui/ContextMenu'
import { cn } from '@renderer/components/ui/cn'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import type { Point } from '@shared/geometry'
import { isUntranscribedMarker } from '@shared/recordings/untranscribed-marker'
import { segmentWords } from '@shared/text/unspaced'
import { ArrowDown, BookPlus, Copy, NotebookPen, Pencil, UserRound } from 'lucide-react'
import { memo, useState } from 'react'
import { TranslationBar } from './TranslationBar'
import { TurnBlocks } from './TurnBlocks'
import type { TentativeText } from './tentative'
import { turnClipboardText } from './turn-text'
import type { CaptionTranslationControl } from './use-cloud-caption-translation'
import { useFollowLatest } from './use-follow-latest'
import { findTurnElement, type TurnEditInput, useTurnEditor } from './use-turn-editor'
import { useTurnEvents } from './use-turn-events'
import { feedWords } from './words'

interface LiveTranscriptFeedProps extends TentativeText, TurnEditInput {
  translation?: CaptionTranslationControl | null
  /** False while the recording starts or is paused: nobody must believe that they are being heard. */
  isListening?: boolean
  /** The person wants this turn in the notes. */
  onTurnClick(turn: TranscriptTurn): void
}

/** The running transcript. It fills a flex column, and a new word redraws only its own block. */
export const LiveTranscriptFeed = memo(function LiveTranscriptFeed(props: LiveTranscriptFeedProps) {
  const { turns, speakerNames, translation, isListening = true, onTurnClick } = props
  const { t } = useT(feedWords)
  const dictionary = useT(dictionaryWords)
  // Holds the turn's index and not the turn, so the menu acts on the text of the latest render.
  // `heard` is read when the menu opens, because the selection may be gone by the time an item is
  // clicked.
  const [menu, setMenu] = useState<{ index: number; x: number; y: number; heard: string } | null>(null)
  // The words handed to the dictionary dialog, or null while it is closed. Kept apart from `menu`,
  // so the dialog stays when the menu closes.
  const [misheard, setMisheard] = useState<string | null>(null)
  const { scroller, ...follow } = useFollowLatest(menu !== null)
  const { edit, editor } = useTurnEditor(props, scroller)
  // A pick is checked against `turns` first, so an index with no turn behind it does nothing.
  const events = useTurnEvents({
    onPick: (index) => turns[index] && addToNotes(turns[index]),
    onEdit: (index) => editor.begin('text', index),
    onMenu: (menu) => setMenu({ ...menu, heard: heardAt(menu) }),
  })
  // Partial text alone counts as content: with no turns and the partial text "Hello" the blocks
  // are drawn, while blanks alone leave the empty state.
  const isEmpty = turns.length === 0 && props.partialText.trim() === ''

  /** A stretch whose words are still to come has nothing to add. */
  function addToNotes(turn: TranscriptTurn) {
    // Both ways into the notes, the pick and the menu item, pass through this check.
    if (!isUntranscribedMarker(turn.text)) onTurnClick(turn)
  }

  function menuItems(turn: TranscriptTurn, index: number) {
    // A refused clipboard write ends here: it is logged and told to the person, so no rejection is
    // left unhandled.
    const copy = () =>
      navigator.clipboard.writeText(turnClipboardText(turn, speakerNames)).catch((error: unknown) => {
        console.warn('[Meeting] copy failed:', error)
        notify('error', t('liveFeedCopyFailed'))
      })
    return [
      { label: t('liveFeedAddToNotes'), icon: NotebookPen, shortcut: 'Enter', onClick: () => addToNotes(turn) },
      { label: t('liveFeedEditText'), icon: Pencil, shortcut: 'F2', onClick: () => editor.begin('text', index) },
      {
        label: t('liveFeedEditSpeaker'),
        icon: UserRound,
        disabled: turn.turnOrder === undefined,
        // Without a `turnOrder` the item is disabled. An order of 0 still counts, since the test
        // is for undefined.
        onClick: () => editor.begin('override', index),
      },
      { label: t('liveFeedCopy'), icon: Copy, onClick: copy },
      {
        label: dictionary.t('v2DictAdd'),
        icon: BookPlus,
        disabled: !menu?.heard,
        // This closure keeps the `menu` of its own render, so the word is still at hand even if
        // closing the menu has set the state to null.
        onClick: () => setMisheard(menu?.heard ?? null),
      },
    ]
  }

  // Empty when the menu is closed or its index no longer has a turn; in both cases no menu is
  // drawn.
  const menuTurn = menu && turns[menu.index]
  return (
    <div className="relative flex min-h-0 flex-1 flex-col [--time-width:3.25rem]">
      <div className="flex shrink-0 flex-wrap items-center gap-x-3 gap-y-1 @2xl:ps-[calc(var(--time-width)+--spacing(4.5))]">
        <span className="me-auto text-note text-tx3 tabular-nums @max-2xl:sr-only">
          {turns.length > 0 && t('liveFeedCount', { count: turns.length })}
        </span>
        {translation && <TranslationBar control={translation} />}
      </div>
      {/* A mask on the text would do the same, and take ten times as long to draw at every change. */}
      {follow.isScrolled && (
        <div className="relative z-1">
          <div className="pointer-events-none absolute inset-x-0 top-0 h-11 bg-linear-to-b from-bg to-transparent" />
        </div>
      )}
      <section
        ref={scroller}
        tabIndex={-1}
        aria-label={t('liveFeedLabel')}
        className="relative min-h-0 flex-1 overflow-y-auto pe-1 outline-none [scrollbar-gutter:stable]"
        onScroll={follow.onScroll}
        {...events}
      >
        <div className={cn(isEmpty && 'grid h-full place-items-center')}>
          {isEmpty ? (
            <EmptyState
              role={isListening ? 'status' : undefined}
              accent={isListening}
              className="py-0"
              title={t(isListening ? 'liveFeedListening' : 'liveFeedNoWords')}
              description={t('liveFeedListeningHint')}
            />
          ) : (
            <TurnBlocks {...props} edit={edit} editor={editor} />
          )}
        </div>
      </section>
      {/* It would lie over the words that somebody corrects. */}
      {!follow.isFollowing && !edit && (
        <Button
          size="sm"
          className="absolute bottom-2 self-center rounded-round bg-pop shadow-pop hover:bg-pop"
          onClick={follow.scrollToLatest}
        >
          <ArrowDown className="size-3.5" />
          {t('liveFeedLatest')}
        </Button>
      )}
      {menu && menuTurn && (
        <ContextMenu
          x={menu.x}
          y={menu.y}
          label={t('liveFeedTurnMenu')}
          items={menuItems(menuTurn, menu.index)}
          onClose={() => {
            setMenu(null)
            // Gives the focus back to the turn, so that the keyboard carries on from there, and
            // `preventScroll` leaves the transcript where it stood. If no element is found for the
            // index, nothing is focused.
            findTurnElement(scroller.current, menu.index)?.focus({ preventScroll: true })
          }}
        />
      )}
      {misheard && <AddToDictionaryDialog heard={misheard} onClose={() => setMisheard(null)} />}
    </div>
  )
})

/** The selected words, else the word at this place in the window. Empty where there is none. */
function heardAt({ x, y }: Point): string {
  // A selection wins wherever the pointer is. Runs of whitespace become one space, so "new" and
  // "word" on two lines give "new word". A selection of blanks alone comes out empty and falls
  // through to the word at the point.
  const selected = getSelection()?.toString().replace(/\s+/g, ' ').trim()
  if (selected) return selected
  const caret = document.caretPositionFromPoint(x, y)
  // Only a text node can hold the word. Over an element, or where there is no caret, the search
  // runs on an empty text.
  const text = caret?.offsetNode instanceof Text ? caret.offsetNode.data : ''
  const word = segmentWords(text).containing(caret?.offset)
  // A segment may also be a space or a punctuation mark. In "red, blue" a place inside "red" gives
  // "red", while the comma gives an empty string, which disables the dictionary item.
  return word?.isWordLike ? word.segment : ''
}
