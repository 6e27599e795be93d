import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { CircleHelp, PenLine, SquareCheck, X } from 'lucide-react'
import { HelperProblemText } from '../HelperProblemText'
import { assistWords } from '../words'
import type { Suggestions } from './use-suggestions'

const KINDS = {
  note: { Icon: PenLine, name: 'meetingSuggestionNote' },
  question: { Icon: CircleHelp, name: 'meetingSuggestionQuestion' },
  action: { Icon: SquareCheck, name: 'meetingSuggestionAction' },
} as const

export function SuggestionList({ suggestions: { list, problem, accept, dismiss } }: { suggestions: Suggestions }) {
  const { t } = useT(assistWords)
  return (
    <section aria-label={t('meetingSuggestions')} aria-live="polite">
      {(list.length > 0 || problem) && (
        <div className="mt-1.5 flex items-start gap-1 rounded-row bg-aibg p-1">
          <div className="min-w-0 flex-1 text-small">
            {problem && (
              <p className="px-2 py-1 text-tx2">
                <HelperProblemText problem={problem} />
              </p>
            )}
            {list.map((suggestion) => {
              const { Icon, name } = KINDS[suggestion.kind]
              return (
                <button
                  key={`${suggestion.label}\n${suggestion.text}`}
                  type="button"
                  title={`${t('meetingSuggestionAdd')}\n${suggestion.text}`}
                  className="flex w-full gap-2 rounded-chip px-2 py-1 text-start hover:bg-hover"
                  onClick={() => accept(suggestion)}
                >
                  <Icon role="img" aria-label={t(name)} className="mt-0.75 size-3.5 text-aitx" />
                  <span dir="auto" className="wrap-anywhere line-clamp-2 text-tx2">
                    <span className="me-1 font-label text-tx">{suggestion.label}</span> {suggestion.text}
                  </span>
                </button>
              )
            })}
          </div>
          <IconButton size="sm" label={t('meetingSuggestionsDismiss')} onClick={dismiss}>
            <X className="size-3.5" />
          </IconButton>
        </div>
      )}
    </section>
  )
}
