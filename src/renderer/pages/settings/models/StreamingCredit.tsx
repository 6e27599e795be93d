import { cn } from '@renderer/components/ui/cn'
import { useT, withElementAfter } from '@renderer/lib/i18n'
import { modelWords } from './words'

const MODELS_PAGE = 'https://huggingface.co/Banafo/Kroko-ASR'

/** Their licence asks for it wherever the models are offered. */
export function StreamingCredit({ className }: { className?: string }) {
  const { t } = useT(modelWords)
  return (
    <p className={cn('text-small text-tx3', className)}>
      {withElementAfter(
        t('localStreamingCredit'),
        <a
          href={MODELS_PAGE}
          target="_blank"
          rel="noreferrer"
          className="rounded-mark text-acctx underline-offset-3 hover:underline"
        >
          {t('localStreamingLink')}
        </a>,
      )}
    </p>
  )
}
