import { BLOCK_CLASSES, TEXT_CLASSES } from '@renderer/components/meeting/live/feed/TurnBlock'
import { placeTentativeText, TENTATIVE_TEXT_CLASS } from '@renderer/components/meeting/live/feed/tentative'
import { turnTime } from '@renderer/components/meeting/live/feed/turn-text'
import { useFollowLatest } from '@renderer/components/meeting/live/feed/use-follow-latest'
import { VoicesStrip } from '@renderer/components/meeting/live/header/SpeakerStrip'
import { usePersonColours } from '@renderer/components/meeting/live/use-person-colours'
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { showLiveText, tidyLiveTail } from '@renderer/lib/live/tidy-text'
import { previewSpeakerNames, previewTurns } from '@renderer/lib/screen/preview/lines'
import { useScreenLivePreview } from '@renderer/lib/screen/preview/live-preview'
import { groupTurnsIntoBlocks } from '@renderer/meeting/state/turn-blocks'
import { resolveTurnDisplayName } from '@renderer/meeting/state/turn-names'
import { separatorBetween } from '@shared/text/transcript-find'
import { useMemo } from 'react'
import { screenTabWords } from './words'

/** The words so far, as a meeting shows them, to read only: they are replaced by the transcript of the whole file. */
export function LivePreviewLines() {
  const { t } = useT(screenTabWords)
  const preview = useScreenLivePreview()
  const turns = useMemo(() => previewTurns(preview.segments), [preview.segments])
  const names = useMemo(() => previewSpeakerNames(preview, {}, t('screenLiveYou')), [preview, t])
  const colourOf = usePersonColours(turns, names)
  const { scroller, onScroll } = useFollowLatest(false)
  const { partialTranscript: partialText } = preview
  const { rows, tailIndex } = placeTentativeText(
    turns,
    {
      partialText,
      partialTailTurnId: preview.partialTailTurnId,
      partialTailTurnOrder: preview.partialTailTurnOrder,
      provisionalLineId: preview.partialLineId,
      provisionalStartMs: preview.partialStartMs,
    },
    null,
  )
  const tail = (before: string) => (
    <span className={TENTATIVE_TEXT_CLASS}>
      {separatorBetween(before, partialText)}
      {tidyLiveTail(before, partialText)}
    </span>
  )

  return (
    <>
      <VoicesStrip turns={turns} speakerNames={names} />
      <section
        ref={scroller}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and nothing in it takes the focus
        tabIndex={0}
        aria-label={t('screenLiveTitle')}
        onScroll={onScroll}
        className="max-h-80 min-h-24 overflow-y-auto [--time-width:3.25rem]"
      >
        <div>
          {rows.length === 0 && !partialText.trim() && <p className="py-2 text-tx2">{t('screenLiveListening')}</p>}
          {groupTurnsIntoBlocks(rows).map(({ key, indexes }) => {
            const first = rows[indexes[0] ?? 0]
            if (!first) return null
            const name = resolveTurnDisplayName(first, names)
            return (
              <div key={key} className={BLOCK_CLASSES}>
                <span className={cn('text-end text-small text-tx3 tabular-nums', name ? 'leading-5' : 'leading-6.5')}>
                  {turnTime(first)}
                </span>
                {name && (
                  <span className="flex min-w-0 font-strong" style={{ color: colourOf(first) }}>
                    <bdi className="truncate">{name}</bdi>
                  </span>
                )}
                <p dir="auto" className={cn(TEXT_CLASSES, 'justify-self-start')}>
                  {indexes.map((index) => {
                    const text = showLiveText(rows[index]?.text ?? '')
                    return (
                      <span key={index}>
                        {text}
                        {index === tailIndex && tail(text)}{' '}
                      </span>
                    )
                  })}
                </p>
              </div>
            )
          })}
          {tailIndex === null && partialText.trim() && (
            <div className={BLOCK_CLASSES}>
              <p dir="auto" className={cn(TEXT_CLASSES, 'justify-self-start')}>
                {tail('')}
              </p>
            </div>
          )}
        </div>
      </section>
    </>
  )
}
