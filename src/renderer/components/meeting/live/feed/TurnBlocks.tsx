import { cn } from '@renderer/components/ui/cn'
import { tidyLiveTail } from '@renderer/lib/live/tidy-text'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { groupTurnsIntoBlocks } from '@renderer/meeting/state/turn-blocks'
import { resolveSpeakerName } from '@renderer/meeting/state/turn-names'
import { usePersonColours } from '../use-person-colours'
import { BLOCK_CLASSES, TEXT_CLASSES, TRANSLATION_SEP, TurnBlock } from './TurnBlock'
import { placeTentativeText, TENTATIVE_TEXT_CLASS, type TentativeText } from './tentative'
import type { CaptionTranslationControl } from './use-cloud-caption-translation'
import type { TurnEdit, TurnEditor } from './use-turn-editor'

interface TurnBlocksProps extends TentativeText {
  turns: readonly TranscriptTurn[]
  speakerNames: Record<string, string>
  translation?: CaptionTranslationControl | null
  edit: TurnEdit | null
  editor: TurnEditor
}

/** Hands each block values that stay the same while the block does. */
export function TurnBlocks({ edit, editor, ...props }: TurnBlocksProps) {
  const { turns, speakerNames, partialText, translation } = props
  const colourOf = usePersonColours(turns, speakerNames)
  const { rows, tailIndex } = placeTentativeText(turns, props, edit?.kind === 'text' ? edit.index : null)
  const blocks = groupTurnsIntoBlocks(rows, {
    isolateIdx: edit?.kind === 'override' ? edit.index : null,
    provisional: rows === turns ? null : { idx: turns.length, turnOrder: props.provisionalTurnOrder },
  })
  const labels = new Set(turns.flatMap(({ speaker }) => speaker || []))
  const names = new Map([...labels].map((label) => [label, resolveSpeakerName(label, speakerNames)]))
  const translations = translation?.state.on ? translation.state.translations : null

  return (
    <>
      {blocks.map(({ key, indexes }) => {
        const [firstIndex = 0] = indexes
        const own = rows.slice(firstIndex, firstIndex + indexes.length)
        const { speaker = '', speakerOverride } = own[0] ?? {}
        const name = speakerOverride || names.get(speaker) || ''
        return (
          <TurnBlock
            key={key}
            turns={own}
            firstIndex={firstIndex}
            name={name}
            colour={name && colourOf({ speaker, speakerOverride })}
            translations={
              translations ? own.map(({ turnOrder = -1 }) => translations[turnOrder] ?? '').join(TRANSLATION_SEP) : ''
            }
            hidesSpokenText={translations !== null && translation?.display === 'replace'}
            tail={
              tailIndex !== null && indexes.includes(tailIndex) ? { index: tailIndex, text: partialText } : undefined
            }
            provisional={firstIndex < turns.length ? undefined : labels.size > 0 ? 'with-speaker' : 'plain'}
            edit={edit && indexes.includes(edit.index) ? edit : undefined}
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
