import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { showLiveText, tidyLiveTail } from '@renderer/lib/live/tidy-text'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { turnRowKey } from '@renderer/meeting/state/turn-blocks'
import { separatorBetween } from '@shared/text/transcript-find'
import { Fragment, memo } from 'react'
import { shallow } from 'zustand/shallow'
import { InlineField } from './InlineField'
import { TENTATIVE_TEXT_CLASS } from './tentative'
import { turnTime } from './turn-text'
import type { TurnEdit, TurnEditor } from './use-turn-editor'
import { feedWords } from './words'

/** Joins the translations of a block's turns into one value, which compares cheaply. */
export const TRANSLATION_SEP = '\u001f'

/** The time stands in a margin of its own. */
export const BLOCK_CLASSES = 'grid grid-cols-[var(--time-width)_minmax(0,1fr)] gap-x-4.5 py-2.25'
export const TEXT_CLASSES = 'wrap-anywhere col-start-2 max-w-195 text-read'

const TURN_CLASSES = [
  'cursor-pointer scroll-my-12 rounded-mark box-decoration-clone py-0.5 outline-offset-0 transition-[background-color] duration-200',
  'hover:bg-hover data-highlight:bg-accline',
].join(' ')

export interface TurnBlockProps {
  turns: readonly TranscriptTurn[]
  /** The position of its first turn in the transcript. */
  firstIndex: number
  /** Empty when the speaker is not known. */
  name: string
  colour: string
  translations: string
  hidesSpokenText: boolean
  /** The tentative words, when they end one of its turns. */
  tail?: { index: number; text: string }
  /** Its one row has no committed turn yet. `with-speaker` keeps room for the name that will come. */
  provisional?: 'plain' | 'with-speaker'
  edit?: TurnEdit
  editor: TurnEditor
}

/** One speaker's consecutive turns. The feed handles their clicks and keys, by `data-turn-index`. */
export const TurnBlock = memo(function TurnBlock(props: TurnBlockProps) {
  const { turns, firstIndex, name, provisional, edit, hidesSpokenText } = props
  const [first] = turns
  if (!first) return null
  const translations = props.translations.split(TRANSLATION_SEP)
  const hasSpeaker = name !== '' || edit?.kind === 'override'
  const hasHeader = hasSpeaker || provisional === 'with-speaker'
  return (
    <div data-block={provisional ? undefined : firstIndex} data-size={turns.length} className={BLOCK_CLASSES}>
      <span
        data-block-header
        className={cn('text-end text-small text-tx3 tabular-nums', hasHeader ? 'leading-5' : 'leading-6.5')}
      >
        {turnTime(first)}
      </span>
      {hasSpeaker && <Speaker {...props} turn={first} />}
      {provisional === 'with-speaker' && <span data-provisional-speaker-slot aria-hidden className="invisible h-5" />}
      <p
        data-block-text
        dir="auto"
        className={cn(TEXT_CLASSES, 'justify-self-start', edit?.kind === 'text' && 'w-full')}
      >
        {turns.map((turn, offset) => (
          <Fragment key={turnRowKey(turn, firstIndex + offset)}>
            {offset > 0 && ' '}
            <Turn
              {...props}
              turn={turn}
              index={firstIndex + offset}
              replacement={hidesSpokenText ? translations[offset] : undefined}
            />
          </Fragment>
        ))}
      </p>
      {!hidesSpokenText && translations.some(Boolean) && (
        <p data-translation dir="auto" className={cn(TEXT_CLASSES, 'text-aitx')}>
          {translations.filter(Boolean).join(' ')}
        </p>
      )}
    </div>
  )
}, hasSameTurnsAndProps)

/** `turns` is a fresh slice at every draw. */
export function hasSameTurnsAndProps<Props extends Pick<TurnBlockProps, 'turns'>>(
  { turns, ...before }: Props,
  { turns: nextTurns, ...after }: Props,
): boolean {
  return (
    shallow(before, after) &&
    turns.length === nextTurns.length &&
    turns.every((turn, index) => turn === nextTurns[index])
  )
}

type PartProps = TurnBlockProps & { turn: TranscriptTurn }

function Speaker({ turn, firstIndex: index, name, colour, edit, editor }: PartProps) {
  const { t } = useT(feedWords)
  const { speakerOverride } = turn
  if (edit && edit.kind !== 'text') {
    return (
      <InlineField
        kind="name"
        label={t(edit.kind === 'override' ? 'liveFeedTurnOnly' : 'liveFeedName')}
        initial={edit.initial}
        onDone={editor.finish}
      />
    )
  }
  return (
    <div data-block-header className="flex min-w-0 items-center" style={{ color: colour }}>
      <button
        type="button"
        title={t('liveFeedRename', { name })}
        className="flex min-w-0 rounded-mark font-strong underline-offset-3 hover:underline"
        onClick={() => editor.begin(speakerOverride ? 'override' : 'label', index)}
      >
        <bdi className="truncate">{name}</bdi>
      </button>
      {speakerOverride && (
        <button
          type="button"
          data-override-dot
          aria-label={t('liveFeedRevert')}
          title={t('liveFeedRevert')}
          className="-my-1 grid size-7 shrink-0 place-items-center rounded-chip hover:bg-hover"
          onClick={() => editor.revert(index)}
        >
          <span className="size-1.5 rounded-round bg-current" />
        </button>
      )}
    </div>
  )
}

function Turn(props: PartProps & { index: number; replacement?: string }) {
  const { turn, index, name, replacement, tail, provisional, edit, editor } = props
  const { t } = useT(feedWords)
  if (edit?.kind === 'text' && edit.index === index) {
    return (
      <span data-utterance data-turn-index={index}>
        <InlineField kind="text" label={t('liveFeedEditText')} initial={turn.text} onDone={editor.finish} />
      </span>
    )
  }

  // What the person typed is shown as they typed it.
  const text = replacement || (turn.recognizedText === undefined ? showLiveText(turn.text) : turn.text)
  const time = turnTime(turn)
  const asButton = !provisional && {
    role: 'button',
    tabIndex: 0,
    title: time,
    'aria-label': `${name && `${name}, `}${time}: ${text}`,
    'data-turn-index': index,
    className: TURN_CLASSES,
  }
  return (
    <span data-utterance {...asButton}>
      {text}
      {tail?.index === index && (
        <span data-partial-tail className={TENTATIVE_TEXT_CLASS}>
          {separatorBetween(text, tail.text)}
          {tidyLiveTail(text, tail.text)}
        </span>
      )}
    </span>
  )
}
