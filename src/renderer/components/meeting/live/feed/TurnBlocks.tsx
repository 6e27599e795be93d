import { cn } from '@renderer/components/ui/cn'
import type { Translations } from '@renderer/lib/live/cloud/translation/captions'
import { tidyLiveTail } from '@renderer/lib/live/tidy-text'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { groupTurnsIntoBlocks } from '@renderer/meeting/state/turn-blocks'
import { resolveTurnDisplayName } from '@renderer/meeting/state/turn-names'
import { memo } from 'react'
import { usePersonColours } from '../use-person-colours'
import {
  BLOCK_CLASSES,
  hasSameTurnsAndProps,
  TEXT_CLASSES,
  TRANSLATION_SEP,
  TurnBlock,
  type TurnBlockProps,
} from './TurnBlock'
import { placeTentativeText, TENTATIVE_TEXT_CLASS, type TentativeText } from './tentative'
import type { CaptionTranslationControl } from './use-cloud-caption-translation'
import type { TurnEdit, TurnEditor } from './use-turn-editor'

/** React and the browser pass over a section that has not changed in one step, however long the meeting is. */
const TURNS_PER_SECTION = 40

interface TurnBlocksProps extends TentativeText {
  turns: readonly TranscriptTurn[]
  speakerNames: Record<string, string>
  translation?: CaptionTranslationControl | null
  edit: TurnEdit | null
  editor: TurnEditor
}

export function TurnBlocks({ edit, editor, ...props }: TurnBlocksProps) {
  const { turns, speakerNames, partialText, translation } = props
  const colourOf = usePersonColours(turns, speakerNames)
  const { rows, tailIndex } = placeTentativeText(turns, props, edit?.kind === 'text' ? edit.index : null)
  const starts = findSectionStarts(rows, edit)
  const translations = translation?.state.on ? translation.state.translations : null
  const provisional = turns.some(({ speaker }) => speaker) ? 'with-speaker' : 'plain'

  return (
    <>
      {starts.map((start, position) => {
        const end = starts[position + 1] ?? rows.length
        const holds = (index: number | null) => index !== null && index >= start && index < end
        return (
          <Section
            key={Math.floor(start / TURNS_PER_SECTION)}
            turns={rows.slice(start, end)}
            firstIndex={start}
            speakerNames={speakerNames}
            colourOf={colourOf}
            translations={translations}
            hidesSpokenText={translations !== null && translation?.display === 'replace'}
            tail={tailIndex !== null && holds(tailIndex) ? { index: tailIndex, text: partialText } : undefined}
            provisional={holds(turns.length) ? provisional : undefined}
            edit={edit && holds(edit.index) ? edit : undefined}
            editor={editor}
          />
        )
      })}
      {tailIndex === null && partialText.trim() !== '' && (
        <div className={BLOCK_CLASSES}>
          <p data-partial dir="auto" className={cn(TEXT_CLASSES, 'justify-self-start', TENTATIVE_TEXT_CLASS)}>
            {tidyLiveTail('', partialText)}
          </p>
        </div>
      )}
    </>
  )
}

/** A section begins where a block does. */
function findSectionStarts(rows: readonly TranscriptTurn[], edit: TurnEdit | null): number[] {
  const starts: number[] = []
  for (const { indexes } of groupTurnsIntoBlocks(rows, { isolateIdx: edit?.kind === 'override' ? edit.index : null })) {
    const [first = 0] = indexes
    if (first >= starts.length * TURNS_PER_SECTION) starts.push(first)
  }
  return starts
}

/** `provisional` is about its last row. */
interface SectionProps extends Omit<TurnBlockProps, 'name' | 'colour' | 'translations'> {
  speakerNames: Record<string, string>
  colourOf(turn: TranscriptTurn): string
  translations: Translations | null
}

/** Hands each block values that stay the same while the block does. */
const Section = memo(function Section({
  turns,
  firstIndex,
  speakerNames,
  colourOf,
  translations,
  tail,
  provisional,
  edit,
  ...same
}: SectionProps) {
  const blocks = groupTurnsIntoBlocks(turns, { isolateIdx: edit?.kind === 'override' ? edit.index - firstIndex : null })
  return (
    <div className="pe-1 contain-content">
      {blocks.map(({ key, indexes }) => {
        const [offset = 0] = indexes
        const own = turns.slice(offset, offset + indexes.length)
        const name = own[0] ? resolveTurnDisplayName(own[0], speakerNames) : ''
        const holds = (index: number) => indexes.includes(index - firstIndex)
        return (
          <TurnBlock
            {...same}
            key={key}
            turns={own}
            firstIndex={firstIndex + offset}
            name={name}
            colour={own[0] && name ? colourOf(own[0]) : ''}
            translations={own.map(({ turnOrder = -1 }) => translations?.[turnOrder] ?? '').join(TRANSLATION_SEP)}
            tail={tail && holds(tail.index) ? tail : undefined}
            provisional={offset === turns.length - 1 ? provisional : undefined}
            edit={edit && holds(edit.index) ? edit : undefined}
          />
        )
      })}
    </div>
  )
}, hasSameTurnsAndProps)
