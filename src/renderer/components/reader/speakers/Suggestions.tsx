import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT, withElementAfter } from '@renderer/lib/i18n'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import type { AutoNamedSpeaker, SpeakerSuggestion } from '@shared/cloud/speakers'
import { personNameKey } from '@shared/speakers/colours'
import { sameSpeakerLabel } from '@shared/speakers/labels'
import { Check, Sparkles, X } from 'lucide-react'
import { Link } from 'react-router'
import type { SpeakerSuggestionsView } from './use-speaker-suggestions'
import type { ReaderSpeaker } from './who-spoke'
import { suggestionWords } from './words'

const CONFIDENCE_KEY = {
  high: 'v2ReaderSuggestConfidenceHigh',
  medium: 'v2ReaderSuggestConfidenceMedium',
  low: 'v2ReaderSuggestConfidenceLow',
} as const

/** A guessed name, which looks like a guess until the person agrees. */
export function SuggestionChip({ suggestion, view }: { suggestion: SpeakerSuggestion; view: SpeakerSuggestionsView }) {
  const { t } = useT(suggestionWords)
  const { name, confidence } = suggestion
  // What is suggested by a voice alone has no words of its own.
  const reason = suggestion.reason || t('v2ReaderVoiceMatches', { name })
  const [accept, isAccepting] = useBusyAction(() => view.accept(suggestion))
  return (
    <div
      title={reason}
      className="flex items-center gap-2 rounded-control border border-ailine border-dashed ps-2.5 text-aitx"
    >
      <Sparkles aria-hidden className="size-3.5 shrink-0" />
      <span className="wrap-anywhere me-auto min-w-0 py-1">{t('v2ReaderSuggestLooksLike', { name })}</span>
      <span className="flex">
        <IconButton
          size="sm"
          loading={isAccepting}
          label={t('v2ReaderSuggestAccept', { name, reason, confidence: t(CONFIDENCE_KEY[confidence]) })}
          onClick={() => void accept()}
        >
          <Check />
        </IconButton>
        <IconButton
          size="sm"
          label={t('v2ReaderSuggestDismissLabel', { name })}
          onClick={() => void view.dismiss(suggestion)}
        >
          <X />
        </IconButton>
      </span>
    </div>
  )
}

export function SuggestNames({ view: { ask, isAsking, outcome } }: { view: SpeakerSuggestionsView }) {
  const { t } = useT(suggestionWords)
  return (
    <>
      <Button variant="ai" size="sm" loading={isAsking} onClick={() => void ask()}>
        <Sparkles />
        {t('v2ReaderSuggestNames')}
      </Button>
      <p role="status" className="basis-full text-small text-tx2 empty:hidden">
        {outcome &&
          withElementAfter(
            outcome.text,
            outcome.lacksModel && (
              <Button variant="link" size="sm" asChild>
                <Link to={LOCAL_MODE_SETTINGS}>{t('readerSuggestSettings')}</Link>
              </Button>
            ),
          )}
      </p>
    </>
  )
}

interface AutoNamedNoteProps {
  named: AutoNamedSpeaker
  onNotMe(named: AutoNamedSpeaker): Promise<void>
}

/** The service has recognised the voice. */
export function AutoNamedNote({ named, onNotMe }: AutoNamedNoteProps) {
  const { t } = useT(suggestionWords)
  const [undo, isUndoing] = useBusyAction(() => onNotMe(named))
  const { name, kind = 'self' } = named
  const isOwner = kind === 'self'
  return (
    <p className="flex flex-wrap items-center gap-x-2 text-small text-tx2">
      {isOwner ? t('v2ReaderNamedFromVoice') : t('v2ReaderVoiceMatches', { name })}
      <Button
        variant="link"
        size="sm"
        disabled={isUndoing}
        aria-label={t(isOwner ? 'v2ReaderNotMeLabel' : 'v2ReaderSuggestDismissLabel', { name })}
        onClick={() => void undo()}
      >
        {t(isOwner ? 'v2ReaderNotMe' : 'v2ReaderSuggestNotThem')}
      </Button>
    </p>
  )
}

export function autoNamedForRow(
  autoNamed: readonly AutoNamedSpeaker[],
  { label, name }: Pick<ReaderSpeaker, 'label' | 'name'>,
): AutoNamedSpeaker | undefined {
  if (!name) return undefined
  return autoNamed.find(
    (each) => sameSpeakerLabel(each.label, label) && personNameKey(each.name) === personNameKey(name),
  )
}
