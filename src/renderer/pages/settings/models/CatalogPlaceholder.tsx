/*
 * Fills the place of the model catalogue with a grey block, or with the reason and a button to try
 * again once reading the list has failed.
 */
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useModelManifest } from '@renderer/lib/local-mode/manifest'
import { modelWords } from './words'

/** Stands where the catalogue will, while it is being read or when it could not be. */
export function CatalogPlaceholder() {
  const { t } = useT(modelWords)
  const common = useT(commonWords)
  const { error, refresh } = useModelManifest({ enabled: false })
  // No error counts as still reading, so the parent has to take this away when the list arrives.
  if (!error) return <Skeleton className="h-32 rounded-card" />
  return (
    <Card role="alert">
      <EmptyState
        title={t('localListFailed')}
        description={`${error} ${t('localListFailedBody')}`}
        action={<Button onClick={refresh}>{common.t('tryAgain')}</Button>}
      />
    </Card>
  )
}
