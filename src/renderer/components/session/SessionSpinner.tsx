import { Spinner } from '@renderer/components/ui/Spinner'
import { commonWords, useT } from '@renderer/lib/i18n'

/** Shows nothing at first: reading the stored session takes a few milliseconds. */
export function SessionSpinner() {
  const { t } = useT(commonWords)
  return (
    <div role="status" aria-label={t('loading')} className="grid h-full flex-1 animate-placeholder place-items-center">
      <Spinner className="size-5.5 text-tx3" />
    </div>
  )
}
